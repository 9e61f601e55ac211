/*
 * Switches the browser's speech recognition on and off and writes each recognised passage into the
 * text. One variable holds the active recognition, and setDictationUiState() changes it together
 * with the display. Every start makes a new object whose handlers check whether they still belong
 * to the active one before they switch the display off.
 */
import { nativeAlert } from '../../lib/ui/native-box';
import { showDictating, spokenHere, writeDictated } from './dictation-output';

/** What is used of the browser's speech recognition. */
interface Recognition {
  lang: string;
  continuous: boolean;
  interimResults: boolean;
  onresult: ((event: { results: ArrayLike<ArrayLike<{ transcript: string }>> }) => void) | null;
  onerror: ((event: { error: string }) => void) | null;
  onend: (() => void) | null;
  start(): void;
  stop(): void;
}

const explanations: Record<string, string> = {
  'not-allowed':
    'Der Zugriff aufs Mikrofon wurde verweigert. Bitte erlaube der Seite den Mikrofonzugriff (Schloss-/Kamera-Symbol in der Adressleiste) und versuche es erneut.',
  'service-not-allowed': 'Der Browser verweigert den Zugriff auf den Spracherkennungsdienst.',
  'audio-capture': 'Es wurde kein Mikrofon gefunden. Bitte prüfe deine Audiogeräte.',
  network:
    'Die Spracherkennung konnte den Google-Dienst nicht erreichen. Das passiert häufig bei quelloffenen Chromium-Builds (z. B. aus Linux-Paketquellen), denen der nötige API-Schlüssel fehlt. Bitte versuche es mit dem offiziellen Google Chrome oder Microsoft Edge.',
};

function explain(error: string) {
  console.warn('Diktat-Fehler:', error);
  // Silence and a deliberate stop are no faults to the author, so these two only reach the
  // console.
  if (error === 'no-speech' || error === 'aborted') return;
  void nativeAlert(`🎙️ Diktat-Fehler: ${explanations[error] ?? `Unbekannter Fehler (${error}).`}`);
}

/** Dictation through the browser's own speech recognition; the result switches it on and off. */
export function browserDictation(): () => void {
  let running: Recognition | null = null;

  function setDictationUiState(recognition: Recognition | null) {
    running = recognition;
    showDictating(!!recognition, '🎙️ Aufnahme starten');
  }

  function start(recognition: Recognition) {
    // The place is fixed before the words are spoken and renewed after each result, so each
    // passage goes where its dictation began.
    let place = spokenHere();
    // A recognition that was stopped reports its end when the next one may be running already.
    const ended = () => {
      if (running === recognition) setDictationUiState(null);
    };
    recognition.lang = 'de-DE';
    recognition.continuous = true;
    recognition.interimResults = false;
    recognition.onresult = ({ results }) => {
      // With continuous recognition the results pile up; the last one is new. Its first
      // alternative is used, or an empty text if there is none.
      void writeDictated(results[results.length - 1]?.[0]?.transcript ?? '', place);
      place = spokenHere();
    };
    recognition.onerror = ({ error }) => {
      // Clears the state first; an end reported afterwards then finds nothing to do.
      ended();
      explain(error);
    };
    recognition.onend = ended;
    try {
      recognition.start();
      // Set only once start() has returned, as it can throw.
      setDictationUiState(recognition);
    } catch (error) {
      console.warn('Diktat-Fehler:', error);
      setDictationUiState(null);
    }
  }

  return () => {
    const scope = window as unknown as Record<string, (new () => Recognition) | undefined>;
    const Recognition = scope.SpeechRecognition ?? scope.webkitSpeechRecognition;
    if (!Recognition) return void nativeAlert('Die Spracheingabe wird von diesem Browser leider nicht unterstützt.');
    if (!running) return start(new Recognition());
    // The display changes at once, without waiting for onend. Since onresult doesn't check
    // `running`, words that arrive after the stop are still written.
    running.stop();
    setDictationUiState(null);
  };
}
