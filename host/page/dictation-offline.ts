import { endsWithWindow } from '../../lib/long-work';
import { reasonOf } from '../../lib/text';
import { nativeConfirm } from '../../lib/ui/native-box';
import type { DesktopDictation } from '../published';
import { buildPanelUi, storedModel } from './dictation-box';
import { dictationNotice, type SpokenAt, spokenHere, writeDictated } from './dictation-output';
import { joinSentence } from './joined-sentence';
import { openMicrophone } from './microphone';
import { Segmenter } from './segments';

const LISTENING = '🎙️ Ich höre zu …';
const CANCELLED = 'Abgebrochen.';

/** By the name of the browser's error. */
const microphoneFailures: Record<string, string> = {
  NotAllowedError: 'Mikrofonzugriff verweigert. Bitte erlaube der App den Mikrofonzugriff (Betriebssystem-Datenschutzeinstellungen).',
  NotFoundError: 'Es wurde kein Mikrofon gefunden. Bitte prüfe deine Audiogeräte.',
  NotReadableError: 'Das Mikrofon lässt sich nicht öffnen. Vielleicht benutzt es gerade ein anderes Programm.',
};

const downloadQuestion = (label: string) =>
  `Für das Offline-Diktat wird einmalig ein Spracherkennungs-Modell geladen (${label}), beim ersten Mal dazu die Sprachengine (ca. 170 MB).\n\n` +
  'Dafür wird jetzt Internet benötigt. Danach funktioniert das Diktat vollständig offline.\n\nJetzt herunterladen?';

interface OfflineDictation {
  /** Switches it on and off, or cancels a start. */
  toggle(): void;
  /** Ends the recording; resolves when everything spoken has been written down. */
  finish(): Promise<void>;
}

/** Dictation on this machine: the page listens, the host recognises. */
export function offlineDictation(host: DesktopDictation): OfflineDictation {
  const box = buildPanelUi(refreshCacheHint);
  let starting: { cancelled: boolean } | null = null;
  /** Ends the recording that is running. */
  let endRecording: (() => Promise<void>) | null = null;
  /** Segments that are not answered yet, and a recording that is still handing over its last one. */
  let outstanding = 0;
  let failedBefore = false;
  let allAnswered = () => {};
  let hasEnded = () => {};

  async function refreshCacheHint() {
    const status = await host.status(storedModel()).catch(() => null);
    if (!status || starting || endRecording || outstanding) return;
    box.say(
      status.cached
        ? '✓ Modell lokal vorhanden – bereit für Offline-Diktat.'
        : 'Modell noch nicht geladen (wird beim ersten Start einmalig heruntergeladen).',
    );
  }

  function fail(message: string) {
    box.say(`❌ ${message}`);
    void dictationNotice(message);
  }

  /** When nothing is under way any more the status line says so, unless it holds an error that the author has yet to read. */
  async function whileOutstanding(work: () => Promise<void>) {
    if (!outstanding++) hasEnded = endsWithWindow(() => 'Die letzten diktierten Sätze werden noch erkannt.');
    await work();
    if (--outstanding) return;
    hasEnded();
    allAnswered();
    if (box.showsError()) return;
    if (endRecording) box.say(LISTENING);
    else await refreshCacheHint();
  }

  /** The beginning of a sentence that was cut; a promise, because a short segment may be recognised before a long one. */
  let begun: Promise<string> = Promise.resolve('');

  async function recognise(samples: Float32Array): Promise<string> {
    const answer = await host.transcribe(samples, storedModel());
    if (!answer.ok) throw new Error(answer.error || 'Unbekannter Fehler bei der Spracherkennung.');
    return answer.text;
  }

  async function sendSegment(samples: Float32Array, goesOn: boolean, place: SpokenAt) {
    if (endRecording) box.say('✍️ Erkenne Sprache …');
    const recognised = recognise(samples);
    const before = begun;
    const whole = Promise.all([before, recognised.catch(() => '')]).then(([start, end]) => joinSentence(start, end));
    begun = goesOn ? whole : Promise.resolve('');
    const written = goesOn ? null : writeDictated(whole, place);
    try {
      await recognised;
      failedBefore = false;
      await written;
    } catch (error) {
      console.error('[Diktat]', error);
      box.say(`❌ ${reasonOf(error)}`);
      // Who dictates with the box closed must not go on talking to nobody.
      if (!failedBefore && !box.isInSight()) void dictationNotice(reasonOf(error));
      failedBefore = true;
    }
  }

  async function record(): Promise<() => Promise<void>> {
    // Words belong to the place that was open when they began.
    let place = spokenHere();
    const segmenter = new Segmenter((samples, goesOn) => void whileOutstanding(() => sendSegment(samples, goesOn, place)));
    const close = await openMicrophone({
      hear(block) {
        if (!segmenter.inSpeech) place = spokenHere();
        segmenter.hear(block);
      },
      lost() {
        stop();
        fail('Die Verbindung zum Mikrofon ist abgerissen. Bitte prüfe deine Audiogeräte.');
      },
    });
    return () => close().then(() => segmenter.flushSegment());
  }

  /** False when the author doesn't want the download. */
  async function provideModel(attempt: { cancelled: boolean }): Promise<boolean> {
    const { cached, label, model } = await host.status(storedModel());
    if (attempt.cancelled || !(cached || (await nativeConfirm(downloadQuestion(label || model)))) || attempt.cancelled) return false;
    box.say('⏳ Lade Spracherkennung …');
    const answer = await host.prepare(model);
    if (!answer.ok) throw new Error(answer.error || 'Das Sprachmodell konnte nicht geladen werden.');
    return true;
  }

  async function start() {
    const attempt = (starting = { cancelled: false });
    let failure = '';
    box.setUi(true);
    // The microphone is not open yet.
    box.say('⏳ Diktat startet …');
    try {
      if ((await provideModel(attempt)) && !attempt.cancelled) {
        const end = await record();
        if (attempt.cancelled) await end();
        else endRecording = end;
      }
    } catch (error) {
      console.error('[Diktat] Start fehlgeschlagen:', error);
      failure = microphoneFailures[(error as Error).name] ?? reasonOf(error);
    }
    // Called off, and perhaps begun anew since.
    if (starting !== attempt) return;
    starting = null;
    failedBefore = false;
    box.setUi(!!endRecording);
    if (failure) fail(failure);
    else if (endRecording) box.say(LISTENING);
    else await refreshCacheHint();
  }

  function stop() {
    const end = endRecording;
    if (!end) return;
    endRecording = null;
    box.setUi(false);
    box.say('✍️ Erkenne letzten Satz …');
    void whileOutstanding(end);
  }

  /** A download that the host has begun goes on. */
  function cancel(attempt: { cancelled: boolean }) {
    attempt.cancelled = true;
    starting = null;
    box.setUi(false);
    box.say(CANCELLED);
  }

  host.onProgress(({ message }) => message && box.say(`⏳ ${message}`));
  // Not at "beforeunload": that comes also when the author then decides to go on writing.
  addEventListener('pagehide', stop);
  box.setUi(false);
  void refreshCacheHint();

  return {
    toggle() {
      if (starting) cancel(starting);
      else if (endRecording) stop();
      else void start();
    },
    async finish() {
      stop();
      if (outstanding) await new Promise<void>(resolve => (allAnswered = resolve));
    },
  };
}
