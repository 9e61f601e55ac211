/** A model doesn't say how far it is. The bar follows a schedule of its own and waits at 93 %. */
import { Debounce } from '../../lib/async/clock';
import { byId, hide, setText, show } from '../../lib/ui/dom';

const WAITS_AT = 93;

const steps = [
  [0, 'Lese Romanidee & Vorgaben…'],
  [18, '1. Analysiere Tonalität, Epoche & Stil-Chamäleon…'],
  [42, "2. Verfasse Szene mit Sinnes-Fokus (Show, don't tell)…"],
  [68, '3. Formuliere lebendige Dialoge & Charakter-Subtext…'],
  [86, '4. Schärfe Dramaturgie & Satzmelodie nach…'],
] as const;

const box = () => byId('novelAiStatus')!;
const hiding = new Debounce(() => hide(box()));
let progressInterval: ReturnType<typeof setInterval> | undefined;

function draw(percent: number, detail: string = steps.findLast(([from]) => percent >= from)![1]) {
  byId('novelAiProgressBar')!.style.width = `${percent}%`;
  setText('novelAiProgressPercent', `${percent} %`);
  setText('novelAiStatusDetail', detail);
}

function setRunning(isRunning: boolean) {
  clearInterval(progressInterval);
  for (const button of document.querySelectorAll<HTMLButtonElement>('.novel-action')) button.disabled = isRunning;
}

export function startProgress(status: string) {
  hiding.cancel();
  setRunning(true);
  box().classList.remove('is-bad');
  show(box());
  setText('novelAiStatusText', status);
  let percent = 6;
  draw(percent);
  box().scrollIntoView({ block: 'nearest' });
  progressInterval = setInterval(() => {
    percent = Math.min(WAITS_AT, percent + 1 + Math.floor(Math.random() * 4));
    draw(percent);
    if (percent === WAITS_AT) clearInterval(progressInterval);
  }, 320);
}

export function finishProgress(message: string) {
  setRunning(false);
  draw(100, message);
  hiding.start(1200);
}

/** The box stays, with the bar where it stopped. */
export function failProgress(message: string) {
  setRunning(false);
  box().classList.add('is-bad');
  setText('novelAiStatusDetail', `❌ ${message}`);
}
