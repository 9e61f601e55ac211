import { textOr, writeText } from '../lib/store/key-value';
import { studioKeys } from '../lib/store/stored-keys';
import { partMissing } from '../lib/text';
import { openCard } from '../lib/ui/card';
import { byId, el } from '../lib/ui/dom';

const refused =
  'Dieser Browser lässt die Tintenkate nichts speichern, deshalb öffnet sie kein Buch. Erlaube für diese Adresse Cookies und ' +
  'Website-Daten und lade die Seite neu.';
const onlyHere =
  'Deine Bücher liegen nur in diesem Browser. Löschst du dessen Website-Daten, sind sie weg; im privaten Fenster gehen sie mit dem ' +
  'Fenster. Sichere sie als Projektdatei.';
const otherAddress = (address: string) =>
  `Diese Bücher liegen unter der Adresse „localhost“. Die Tintenkate öffnet sich sonst unter ${address} und sieht sie dort nicht. ` +
  'Sichere sie als Projektdatei und spiele sie dort ein.';

const noticeId = 'tintenkateBrowserNotice';
const told = studioKeys.browserNotice.name;

/** Shows a card with one sentence; resolves when it was read. */
const tell = (title: string, message: string, button: string) =>
  new Promise<void>(resolve => {
    const read = el('button', { type: 'button', class: 'tk-primary', 'data-close': true }, button);
    openCard({
      id: noticeId,
      title,
      content: [el('p', { class: 'tk-message' }, message)],
      actions: [read],
      onClose: resolve,
    });
  });

/** Tells the author that this browser refuses its stores. Does not resolve: without them there is nothing to start. */
export async function tellRefusal(): Promise<void> {
  await tell('Hier kann nichts gespeichert werden', refused, 'Neu laden');
  location.reload();
  return new Promise(() => {});
}

/**
 * Only the service for ordinary browsers has a port. Its pages keep their books at one address, and tell once that they lie in the
 * browser alone. Resolves when the studio may start.
 */
export async function settleInBrowser(): Promise<void> {
  if (!location.port || window.tintenkateLifecycle) return;
  addEventListener('vite:preloadError', () => {
    if (!byId(noticeId)) void tell('Bitte neu laden', partMissing, 'Verstanden');
  });
  const address = `http://127.0.0.1:${location.port}/`;
  if (location.hostname === 'localhost') {
    if (localStorage.getItem(studioKeys.works.name) !== null) return tell('Zwei Adressen', otherAddress(address), 'Verstanden');
    location.replace(address);
    return new Promise(() => {});
  }
  if (textOr(told, '')) return;
  await tell('Wo deine Bücher liegen', onlyHere, 'Verstanden');
  writeText(told, '1');
}
