import { Debounce } from '../lib/async/clock';
import { openCard } from '../lib/ui/card';
import { el } from '../lib/ui/dom';

const name = 'tintenkate.fenster';

const elsewhere =
  'Die Tintenkate ist schon in einem anderen Fenster geöffnet. Damit sich beide nicht gegenseitig Text überschreiben, kannst du nur ' +
  'in einem schreiben. Wenn du hier weitermachst, wird dort vorher gespeichert.';
const refused = 'Im anderen Fenster konnte der Text noch nicht gespeichert werden. Bitte sieh dort nach, bevor du hier weitermachst.';

/**
 * Resolves when no other window works with the same stores: two of them would write over each other's books. While there is one,
 * the author is asked whether to go on here. `letGo` is called when another window wants to take over; it saves, and answers
 * whether nothing is left that could be lost. Rejects when the browser forbids its stores.
 */
export async function becomeOnlyWindow(letGo: () => Promise<boolean>): Promise<void> {
  // Only pages of this machine have them.
  if (!navigator.locks) return;
  const channel = new BroadcastChannel(name);
  let leaveQuestion = () => {};
  const ask = setTimeout(() => {
    leaveQuestion = question(channel);
  }, 500);
  // The lock ends with the page, however that ends.
  await new Promise<void>((resolve, reject) => {
    navigator.locks
      .request(name, () => {
        resolve();
        return new Promise(() => {});
      })
      .catch(reject);
  }).finally(() => clearTimeout(ask));
  leaveQuestion();
  channel.onmessage = async ({ data }) => {
    if (data !== 'take over') return;
    if (await letGo()) location.reload();
    else channel.postMessage('refused');
  };
}

function question(channel: BroadcastChannel): () => void {
  const message = el('p', { class: 'tk-message' }, elsewhere);
  const refuse = () => {
    message.textContent = refused;
  };
  // The other window may itself wait for its author, and then it answers nothing.
  const silence = new Debounce(refuse);
  const takeOver = () => {
    channel.postMessage('take over');
    silence.start(4000);
  };
  const goOn = el('button', { type: 'button', class: 'tk-primary', onclick: takeOver }, 'Hier weiterschreiben');
  const close = openCard({
    id: 'tintenkateOtherWindow',
    title: 'In einem anderen Fenster geöffnet',
    label: 'Anderes Fenster',
    content: [message],
    actions: [goOn],
    insists: true,
  });
  channel.onmessage = ({ data }) => {
    if (data === 'refused') refuse();
  };
  return () => {
    silence.cancel();
    close();
  };
}
