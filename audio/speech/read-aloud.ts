import { liveEditor } from '../../core/editor/published';
import { byId, el, fill } from '../../lib/ui/dom';
import { nativeAlert } from '../../lib/ui/native-box';
import { prepareChunks } from './chunks';
import { Reader, type ReadingState } from './reader';
import { voiceList } from './voices';

const NO_VOICE =
  'Auf diesem Rechner wurde keine Stimme gefunden. Installiere eine deutsche Stimme in den Einstellungen deines Systems (unter Linux: speech-dispatcher und espeak-ng) und starte die Tintenkate neu.';
const NOTHING_HEARD = 'Mit dieser Stimme ließ sich der Text nicht vorlesen. Bitte wähle eine andere.';

/** Voices come late, on some systems without an event, or never. Milliseconds. */
const LOOK_AGAIN = [200, 250, 1000];
const GIVE_UP = 6000;

const labels: Record<ReadingState, { play: string; pause: string }> = {
  idle: { play: '▶ Vorlesen', pause: '⏸ Pause' },
  playing: { play: '🔊 Läuft …', pause: '⏸ Pause' },
  paused: { play: '▶ Fortsetzen', pause: '⏸ Pausiert' },
};

const button = (id: string) => byId<HTMLButtonElement>(id)!;
const voiceSelect = () => byId<HTMLSelectElement>('ttsVoiceSelect')!;
const speedSelect = () => byId<HTMLSelectElement>('ttsSpeedSelect')!;

let voices: SpeechSynthesisVoice[] = [];
let reader: Reader | null = null;

function note(text: string) {
  const line = byId('ttsNote')!;
  line.textContent = text;
  line.hidden = !text;
}

function updateAudioControls(state: ReadingState) {
  const [play, pause] = [button('ttsPlayBtn'), button('ttsPauseBtn')];
  const hadFocus = play.parentElement!.contains(document.activeElement);
  play.textContent = labels[state].play;
  play.disabled = state === 'playing';
  play.classList.toggle('active-play', state === 'playing');
  pause.textContent = labels[state].pause;
  pause.disabled = state !== 'playing';
  button('ttsStopBtn').disabled = state === 'idle';
  // The button that was just pressed is disabled now; the space bar goes on pausing and resuming.
  if (hadFocus) (state === 'playing' ? pause : play).focus({ preventScroll: true });
}

/** An online voice would send the manuscript away. */
const localVoices = () => speechSynthesis.getVoices().filter(({ localService }) => localService);

function loadVoices() {
  const reported = localVoices();
  if (!reported.length) return;
  if (!voices.length) note('');
  voices = reported;
  const { options, chosen } = voiceList(voices, voiceSelect().value);
  fill(voiceSelect(), ...options.map(({ value, label }) => el('option', { value }, label)));
  voiceSelect().value = chosen;
}

function watchVoices() {
  speechSynthesis.addEventListener('voiceschanged', loadVoices);
  loadVoices();
  for (const delay of LOOK_AGAIN) setTimeout(() => voices.length || loadVoices(), delay);
  setTimeout(() => voices.length || note(NO_VOICE), GIVE_UP);
}

function getSelectedVoice(): SpeechSynthesisVoice | undefined {
  const chosen = voiceSelect().value;
  return voices.find(({ name }) => name === chosen);
}

function utterance(text: string): SpeechSynthesisUtterance {
  const spoken = new SpeechSynthesisUtterance(text);
  const voice = getSelectedVoice();
  if (voice) spoken.voice = voice;
  spoken.lang = voice?.lang || 'de-DE';
  spoken.rate = Math.min(1.5, Math.max(0.7, Number(speedSelect().value) || 1));
  return spoken;
}

/** The selection, wherever it lies, else what the sheet holds: in chapter mode that is the open section. */
function getSelectedOrFullText(): string {
  // biome-ignore lint/performance/useDomNodeTextContent: only the rendered text has lines between its paragraphs
  const plainSheet = () => (window.editors?.() ?? []).map(editor => editor.innerText).join('\n\n');
  return getSelection()?.toString().trim() || (liveEditor()?.getText() ?? plainSheet());
}

async function playAudio() {
  if (!reader) return nativeAlert('Sprachausgabe wird vom Browser nicht unterstützt.');
  if (reader.state !== 'idle') return reader.resume();
  const chunks = prepareChunks(getSelectedOrFullText());
  if (!chunks.length) return nativeAlert('Kein Text zum Vorlesen vorhanden.');
  loadVoices();
  // Some browsers take the text all the same, and never say that nobody speaks it.
  note(voices.length ? '' : NO_VOICE);
  if (voices.length) reader.start(chunks);
}

/** The first box of the audio panel: reads the text aloud with the system's voices. */
export function installReadAloud() {
  button('ttsPlayBtn').addEventListener('click', playAudio);
  updateAudioControls('idle');
  if (!('speechSynthesis' in window)) return;

  // Waking the system's speech service takes its time, so that waits until the author opens the panel.
  const inSight = new IntersectionObserver(entries => {
    if (!entries.some(entry => entry.isIntersecting)) return;
    inSight.disconnect();
    watchVoices();
  });
  inSight.observe(byId('audioSidePanel')!);

  const own = (reader = new Reader({
    speech: speechSynthesis,
    utterance,
    changed: updateAudioControls,
    stayedSilent: () => note(voices.length ? NOTHING_HEARD : NO_VOICE),
  }));
  button('ttsPauseBtn').addEventListener('click', () => own.pause());
  button('ttsStopBtn').addEventListener('click', () => own.stop());
  for (const select of [voiceSelect(), speedSelect()]) select.addEventListener('change', () => own.restartCurrentChunk());
  addEventListener('pagehide', () => own.state === 'idle' || own.stop());
}
