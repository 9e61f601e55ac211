// The audio panel in an ordinary browser, and with stand-ins for the host where a journey has to hold an answer back.
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import type { Page } from '@playwright/test';
import { service } from '../../local-service/service';
import { openWork } from '../support/library';
import { longBook } from '../support/long-book';
import { expect, failOnPageErrors, leavePathOpen, letTimePass, test } from '../support/studio';

const notice = (page: Page) => page.locator('#uAlertMessage:visible');

test('reading aloud reads the sheet once, also after a page view, or the selection; without voices it says so', async ({ studio }) => {
  const speech = await studio.evaluateHandle(() => {
    // A stand-in is no voice of the browser's own.
    Object.defineProperty(SpeechSynthesisUtterance.prototype, 'voice', { writable: true, value: null });
    // The one voice to begin with would send the manuscript away.
    const speech = { spoken: [] as SpeechSynthesisUtterance[], voices: [{ name: 'Online', lang: 'de-DE', localService: false }] };
    // getVoices hands out the live array, so a voice pushed later is found at the next call. speak
    // merely collects: an utterance lasts until hearAll ends it.
    Object.assign(speechSynthesis, {
      getVoices: () => speech.voices,
      speak: (utterance: SpeechSynthesisUtterance) => speech.spoken.push(utterance),
    });
    return speech;
  });
  const hearAll = () =>
    speech.evaluate(({ spoken }) => {
      // The loop also reaches utterances that are added while it runs. Ending one paragraph makes
      // the studio speak the next, so a single call hears the text to its end.
      for (const utterance of spoken) utterance.dispatchEvent(new Event('end'));
      return spoken.splice(0).map(({ text, rate }) => `${text} ${rate}`);
    });
  // The blank block between heading and paragraph must not turn into an utterance, and the page
  // view must not leave a second copy of the text to be read.
  await openWork(studio, 'buch', '<h1>Ebbe</h1><div data-intentional-blank="1"></div><p>Das Watt glänzt.</p>');
  await studio.evaluate(() => window.showTintenkatePagePreview!());
  await studio.keyboard.press('Escape');
  await studio.click('#audioNavBtn');
  // The only voice so far has localService set to false and is treated as if there were none.
  await expect(studio.locator('#ttsNote')).toContainText('keine Stimme gefunden');

  await studio.click('#ttsPlayBtn');
  await expect(studio.locator('#ttsPauseBtn')).toBeDisabled();
  await speech.evaluate(({ voices }) => voices.push({ name: 'Ilse', lang: 'de-DE', localService: true }));
  await studio.click('#ttsPlayBtn');
  await studio.click('#ttsPauseBtn');
  await expect(studio.locator('.tts-controls button')).toHaveText(['▶ Fortsetzen', '⏸ Pausiert', '⏹ Stop']);
  await studio.click('#ttsPlayBtn');
  await expect.poll(() => speech.evaluate(({ spoken }) => spoken.length)).toBe(2);
  // Continuing after the pause speaks the heading from its start again, hence "Ebbe" twice. The
  // paragraph follows once, although both heading utterances are ended.
  expect(await hearAll()).toEqual(['Ebbe 1', 'Ebbe 1', 'Das Watt glänzt. 1']);
  await expect(studio.locator('#ttsStopBtn')).toBeDisabled();

  await studio.selectOption('#ttsSpeedSelect', '1.5');
  // Three clicks select the whole heading, so the paragraph is left out this time.
  await studio.locator('#pagesStack h1').click({ clickCount: 3 });
  await studio.click('#ttsPlayBtn');
  expect(await hearAll()).toEqual(['Ebbe 1.5']);
});

test('the browser’s recognition writes into the book, and the controls follow when it ends by itself', async ({ studio }) => {
  const recognitions = await studio.evaluateHandle(() => {
    const started: Record<string, (event?: object) => void>[] = [];
    class SpeechRecognition {
      start = () => started.push(this as never);
      /**
       * Does nothing, so the recognition ends only when the journey calls onend.
       */
      stop() {}
    }
    Object.assign(window, { SpeechRecognition });
    return started;
  });
  await studio.keyboard.press('Control+d');
  await expect(studio.locator('#dictateStatusPill')).toHaveText('An (🔴)');
  // The list holds two results; the last paragraph of the book must contain just the second.
  await recognitions.evaluate(([first]) => first!.onresult!({ results: [[{ transcript: 'Alt' }], [{ transcript: ' Der Wind dreht.' }]] }));
  await expect(studio.locator('#pagesStack p').last()).toHaveText('Der Wind dreht.');
  await recognitions.evaluate(([first]) => first!.onend!());
  await expect(studio.locator('#dictateStatusPill')).toHaveText('Aus');
});

test.describe('offline dictation', () => {
  // A worklet's file is fetched past the routes of the test, so here a real server offers the program.
  let server: Server;
  test.beforeEach(async () => {
    // Serves the built program from dist, which therefore has to exist, and gives each test its
    // own settings file.
    server = createServer(service(path.resolve(import.meta.dirname, '../../dist'), test.info().outputPath('settings.json')));
    // Port 0 lets the system choose a free port; openWithHost reads it from the server's address.
    await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  });
  // close alone would wait for connections that the browser keeps open, so they are cut as well.
  test.afterEach(() => server.close().closeAllConnections());

  /** A host whose requests wait in `answers` for the journey, and a microphone that hums. */
  async function openWithHost(page: Page) {
    // These journeys use a plain page instead of the studio fixture, so its error watch and path
    // setup are called by hand.
    await failOnPageErrors(page.context());
    await leavePathOpen(page.context());
    // Runs before any script of the page, so the studio finds the host and the microphone when it
    // loads.
    await page.addInitScript(() => {
      const answers: ((answer: object) => void)[] = [];
      const microphones: MediaStream[] = [];
      // Each call queues its resolver. Prepare, transcribe and the microphone share this one
      // queue, and a journey answers them in the order in which they were asked.
      const held = () => new Promise(resolve => answers.push(resolve));
      const status = async (model: string) => ({ model, cached: true });
      Object.assign(window, {
        stage: { answers, microphones },
        desktopDictation: { status, prepare: held, transcribe: held, onProgress() {} },
        tintenkateLifecycle: { onPrepareClose: (prepareClose: unknown) => Object.assign(window, { prepareClose }) },
      });
      navigator.mediaDevices.getUserMedia = async () => {
        const context = new AudioContext();
        const [hum, microphone] = [new OscillatorNode(context), context.createMediaStreamDestination()];
        hum.connect(microphone);
        hum.start();
        // Stands for the time in which permission is pending; the stream is handed over and
        // recorded only after an answer.
        await held();
        microphones.push(microphone.stream);
        return microphone.stream;
      };
    });
    await page.goto(`http://127.0.0.1:${(server.address() as AddressInfo).port}/`);
    await page.waitForFunction(() => window.TintenkateSession?.mayCapture());
    await page.click('#audioNavBtn');
    const waiting = () => page.waitForFunction(() => Reflect.get(window, 'stage').answers.length);
    return {
      waiting,
      // Waits for an open request and then settles the oldest one. For the microphone the value is
      // of no importance, as its stream is returned whatever the answer was.
      answer: (value: object = { ok: true }) => waiting().then(() => page.evaluate(`stage.answers.shift()(${JSON.stringify(value)})`)),
      // A stream reports active as false once all its tracks have ended, which tells whether the
      // microphone was released.
      microphones: () => page.evaluate('stage.microphones.map(stream => stream.active)'),
      toggle: () => page.click('#audioDictateBtn'),
      status: page.locator('#ktDictationStatus'),
    };
  }

  test('a start that is cancelled leaves no microphone open', async ({ page }) => {
    const { waiting, answer, microphones, toggle, status } = await openWithHost(page);
    await toggle();
    await waiting();
    // Cancels while prepare is still open. Once that is answered the queue must stay empty, which
    // shows that the microphone was not even asked for.
    await toggle();
    await answer();
    await expect(status).toHaveText('Abgebrochen.');
    expect(await page.evaluate('stage.answers.length')).toBe(0);

    await toggle();
    // This time prepare is answered first, so the cancel falls into the wait for the microphone.
    await answer();
    await waiting();
    await expect(page.locator('#ktDictationModelSelect')).toBeDisabled();
    await page.click('#worksNavBtn');
    await expect(page.locator('#audioDictateBtn')).toBeHidden();
    // The button in the panel is hidden by now, so the sign has to offer the way to stop.
    await page.click('#dictationSign');
    await answer();
    // The stream arrived after the cancel and must have been closed at once.
    await expect.poll(microphones).toEqual([false]);
    await expect(page.locator('#dictationSign')).toHaveCount(0);
    await expect(page.locator('#audioDictateBtn')).toHaveText('🎙️ Aufnahme starten · Offline');
  });

  /** Starts dictating and resolves in the middle of a sentence. */
  async function speak(page: Page, book?: string) {
    const host = await openWithHost(page);
    if (book) await openWork(page, 'diktat', book);
    const { answer, toggle } = host;
    const blocks = await page.evaluateHandle(() => {
      const heard = { count: 0 };
      // Keeps the original class, since the global name is about to be replaced by a subclass that
      // listens to its port as well.
      const Plain = AudioWorkletNode;
      window.AudioWorkletNode = class extends Plain {
        constructor(...args: ConstructorParameters<typeof Plain>) {
          super(...args);
          // Counts only blocks with a loud sample, so silence before the hum doesn't pass for
          // speech.
          this.port.addEventListener('message', ({ data }) => data?.some((sample: number) => sample > 0.5) && heard.count++);
        }
      };
      return heard;
    });
    await toggle();
    // Two answers are needed to start: one for prepare, the next for the microphone.
    await answer();
    await answer();
    await expect.poll(() => blocks.evaluate(({ count }) => count)).toBeGreaterThan(1);
    return host;
  }

  test('a window that is closed in mid-sentence waits for the words and saves them', async ({ page }) => {
    const { answer, microphones } = await speak(page);
    // Not awaited here: closing waits for the transcription, which is answered on the next line,
    // so an await would hang.
    const mayClose = page.evaluate('prepareClose()');
    await answer({ ok: true, text: 'Der letzte Satz.' });
    expect(await mayClose).toBe(true);
    expect(await microphones()).toEqual([false]);
    // Reads the database instead of the sheet, because only stored words outlive the window.
    const stored = await page.evaluate(() => window.dbGet!(`tintenkate.manuscriptModel.${window.TintenkateSession!.workId}`));
    expect(JSON.stringify(stored)).toContain('Der letzte Satz.');
  });

  const sheet = (page: Page) => page.locator('#pagesStack .page-editor');

  test('a sentence that comes late leaves the author where she writes', async ({ page }) => {
    const { answer, toggle } = await speak(page, '<h1>Eins</h1><p>Anfang</p><p>Ende.</p>');
    // Stops the recording, but the transcription stays open while the author clicks elsewhere and
    // types on.
    await toggle();
    await sheet(page).locator('p').first().click();
    await page.keyboard.press('End');
    await page.keyboard.type(' am');
    await letTimePass(page, 2000); // she looks up
    await answer({ ok: true, text: 'Kapitel 7 hatte sie nie gelesen.' });
    // The sentence begins like a chapter title and still has to arrive as an ordinary paragraph,
    // at the end of the book.
    await expect(sheet(page).locator('p').last()).toHaveText('Kapitel 7 hatte sie nie gelesen.');
    // Typed without a new click: it follows " am" only if the insertion has left the caret alone.
    await page.keyboard.type(' Meer');
    await expect(sheet(page).locator('p').first()).toHaveText('Anfang am Meer');
  });

  test('the last sentence of a section stays in it when the author has opened the next one', async ({ page }) => {
    const { answer, toggle } = await speak(page, longBook());
    const sections = () => page.evaluate(() => window.TintenkateChapterMode!.chapters().map(({ key }) => key));
    const [first, second] = await sections();
    expect(await page.evaluate(() => window.TintenkateChapterMode!.activeKey())).toBe(first);
    await toggle();
    // Moves on while the sentence is still being recognised, so its section is no longer in the
    // sheet when the words arrive.
    expect(await page.evaluate(key => window.TintenkateChapterMode!.enter(key!), second)).toBe(true);
    await answer({ ok: true, text: 'Das Boot lag noch da.' });
    // Asks the manuscript for the section by its key, since the sheet shows only the second one by
    // now.
    const textOf = (key = '') => page.evaluate(key => window.ManuscriptCore!.getEditingSectionHtml(key), key);
    await expect.poll(() => textOf(first)).toMatch(/<p[^>]*>Das Boot lag noch da\.<\/p>$/);
    await expect(sheet(page)).not.toContainText('Das Boot lag noch da.');
  });

  test('the last sentence never lands in a book that was opened meanwhile', async ({ page }) => {
    const { waiting, answer, toggle, status } = await speak(page);
    await toggle();
    // Makes sure that the transcription has been asked for before the book is changed; otherwise
    // the journey would test a different case.
    await waiting();
    await expect(status).toHaveText('✍️ Erkenne letzten Satz …');
    await openWork(page, 'anderes', '<p>Ein anderes Buch.</p>');
    await answer({ ok: true, text: 'Der letzte Satz.' });
    // The words aren't lost: they are shown in a notice, while the new book keeps exactly its own
    // text.
    await expect(notice(page)).toContainText('Der letzte Satz.');
    await expect(page.locator('#pagesStack .page-editor')).toHaveText('Ein anderes Buch.');
  });
});

test('no audiobook is begun without the desktop program or a saved text, and one that is running can be cancelled', async ({ studio }) => {
  await studio.click('#audioNavBtn');
  await studio.click('#exportOfflineAudiobookBtn');
  await expect(notice(studio)).toContainText('Desktop-App');
  await studio.click('#uAlertOkBtn');

  const asked = await studio.evaluateHandle(() => {
    const asked: string[] = [];
    const save = window.saveLocal!;
    // The promise never settles, so the first chapter stays in progress until it is cancelled; the
    // text is noted as soon as it is asked for.
    window.desktopAudio = { synthesizeText: text => new Promise(() => asked.push(text)), onProgress() {} };
    window.saveLocal = async () => false;
    return { asked, mend: () => (window.saveLocal = save) };
  });
  await studio.click('#exportOfflineAudiobookBtn');
  await expect(notice(studio)).toContainText('Das Manuskript konnte nicht gespeichert werden.');
  await studio.click('#uAlertOkBtn');
  // mend returns the restored function, which is truthy, so the expression goes on to yield the
  // list. It must be empty, as nothing may be spoken before the save has succeeded.
  expect(await asked.evaluate(({ asked, mend }) => mend() && asked)).toEqual([]);

  await studio.click('#exportOfflineAudiobookBtn');
  await expect(studio.locator('#manuscriptLoadingOverlayV56')).toContainText('Vertone Kapitel 1 von');
  await studio.click('#manuscriptLoadingOverlayV56 button');
  // Cancelling asks for confirmation. After it the overlay has to go, although the synthesis under
  // way gives no answer.
  await studio.click('#uConfirmBtn');
  await expect(studio.locator('#manuscriptLoadingOverlayV56')).toBeHidden();
  await expect(studio.locator('#exportOfflineAudiobookBtn')).toBeEnabled();
});

test('an audiobook of five hours does not outgrow what the browser holds for a page', async ({ studio }) => {
  test.setTimeout(180_000);
  // Nine chapters with eight sentences each make 72 pieces, if every sentence is spoken by itself.
  // At 250 seconds apiece that is 18,000 seconds, or five hours.
  await openWork(studio, 'lang', `<h1>Kapitel</h1><p>${`${'a'.repeat(140)}. `.repeat(8)}</p>`.repeat(9));
  const archive = await studio.evaluateHandle(() => {
    // The same array is returned for each piece, so the test itself holds only 250 seconds of
    // sound.
    const audio = new Float32Array(250 * 16_000);
    const archive = { size: 0 };
    window.desktopAudio = { synthesizeText: async () => ({ ok: true, samplingRate: 16_000, audio }), onProgress() {} };
    HTMLAnchorElement.prototype.click = () => {};
    // Notes the size of the finished archive as its address is requested; the click above it does
    // nothing, so no download starts.
    URL.createObjectURL = blob => `blob:${(archive.size = (blob as Blob).size)}`;
    return archive;
  });
  await studio.click('#audioNavBtn');
  await studio.click('#exportOfflineAudiobookBtn');
  await notice(studio).waitFor();
  await expect(notice(studio)).toContainText('9 WAV-Dateien');
  // 16,000 samples a second at two bytes each give 32,000 bytes a second, so five hours come to
  // 576,000,000 bytes. The file headers take the archive beyond that.
  expect(await archive.evaluate(({ size }) => size)).toBeGreaterThan(5 * 3600 * 32_000);
});
