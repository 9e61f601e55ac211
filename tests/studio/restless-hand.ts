// An author who can't sit still, as it runs inside the page. Every word that it or its model writes names the work it is meant for.

/** Where a word was put. */
export type Shelf = 'text' | 'version' | 'cover' | 'timeline' | 'research';

export interface Hand {
  /** The tools that ask a model and keep its answer, and all other things to do. */
  tools: string[];
  others: string[];
  /** Begins something; resolves when that is over as far as one can tell. */
  do(deed: string, chance: number): Promise<void>;
  /** Presses the button with which a tool's answer is taken, wherever the author is by now. */
  accept(tool: string): void;
  /** Closes the notice that stands. */
  nod(): void;
  /** The word in the model's latest answer. */
  lastAnswer: string;
  /** Every entry of both stores as text. */
  stores(): Promise<Record<string, string>>;
}

declare global {
  interface Window {
    hand: Hand;
  }
}

/** Runs in the page, so it uses nothing from outside. It reports to the console: "bestätigt <shelf> <word>" and "vermischt <prompt>". */
export function raiseHand({ works, round }: { works: string[]; round: number }) {
  let count = 0;
  let patience = 0;
  const wordFor = (work: string) => `${work}X${round}X${++count}X`;
  const wordsIn = (text: string) => [...text.matchAll(new RegExp(`(${works.join('|')})X\\d+X\\d+X`, 'g'))].map(([word]) => word);
  const worksIn = (text: string) => works.filter(work => text.includes(`${work}X`));
  const confirm = (shelf: Shelf, words: string[]) => console.debug(`bestätigt ${shelf} ${words.join(' ')}`);
  const one = <T extends HTMLElement = HTMLInputElement>(selector: string) => [...document.querySelectorAll<T>(selector)].at(-1);
  const press = (selector: string) => one(selector)?.click();
  const wait = (time: number) => new Promise(resolve => setTimeout(resolve, time));
  const active = () => window.getActiveWorkId!();
  const isFree = () => !!window.TintenkateSession!.mayCapture();
  const bookWords = () => (isFree() ? [...new Set(wordsIn(window.fullText!()))] : []);

  function write(selector: string, text: string) {
    const field = one(selector);
    if (!field) return;
    field.value = text;
    field.dispatchEvent(new Event('input', { bubbles: true }));
  }

  /** Some rooms are loaded only when they open. */
  async function reach(button: string, control: string) {
    press(button);
    const isUsable = () => one(control)?.checkVisibility({ visibilityProperty: true }) && !one(control)!.closest('[inert]');
    for (let tries = 0; tries < 20 && !isUsable(); tries++) await wait(20);
    return isUsable();
  }

  window.callAiTask = async (task, prompt, system = '') => {
    const about = worksIn(prompt + system);
    if (about.length > 1) console.debug(`vermischt ${about} ${prompt.slice(0, 60)}`);
    const word = wordFor(about[0] ?? 'Niemand');
    await wait(patience);
    window.hand.lastAnswer = word;
    if (!/JSON/.test(prompt + system) || task === 'novel') return `Da stand ${word} am Deich.`;
    return JSON.stringify(task === 'codex' ? { desc: word } : [{ title: word, desc: word, text: word }]);
  };

  // What was spoken in one work is recognised a while later.
  Object.assign(window, {
    SpeechRecognition: class {
      onresult?: (event: unknown) => void;
      onend?: () => void;
      stop() {}
      start() {
        const results = [[{ transcript: wordFor(active()) }]];
        void wait(patience).then(() => [this.onresult?.({ results }), this.onend?.()]);
      }
    },
  });

  const told = (message: string) => message.startsWith('✓ Schnappschuss') && confirm('version', wordsIn(message));
  window.alert = told;

  const coverStatus = one('#coverSaveStatus')!;
  const author = one('#coverAuthor')!;
  // In the middle of a switch the cover that one sees is not yet that of the active work.
  const coverWord = () => wordFor(worksIn(one('#coverTitle')!.value)[0]!);
  const noteCover = () => coverStatus.textContent === '✓ Gespeichert' && confirm('cover', wordsIn(author.value));
  new MutationObserver(noteCover).observe(coverStatus, { childList: true });

  const button = (panel: string, control: string) => async () => (await reach(panel, control)) && press(control);
  /** Some questions to a model ask the author first. */
  const agree = async () => (await reach('#uConfirmBtn:not(*)', '#uConfirmBtn')) && press('#uConfirmBtn');
  const tools: Record<string, { ask(): unknown; take?: string }> = {
    coach: { ask: button('#coachNavBtn', '#coachContinueBtn'), take: '#coachInsertBtn' },
    ghostwriter: { ask: button('#coachNavBtn', '#ghostwriterBtn'), take: '#ghostwriterInsertBtn' },
    generator: { ask: button('#novelNavBtn', '#cliffhangerBtn'), take: '#btnInsertNovelPreview' },
    chat: { ask: button('#aiAssistantToggleBtn:not(.active)', '[data-prompt]'), take: '.ai-msg-actions > :first-child' },
    chatNote: { ask: button('#aiAssistantToggleBtn:not(.active)', '[data-prompt]'), take: '.ai-msg-actions > :last-child' },
    twists: { ask: () => window.generatePlotTwists!(), take: '.twist-insert-btn' },
    lektor: { ask: button('#lektorNavBtn', '#styleTightenBtn'), take: '#insertDramaResultBtn' },
    critique: {
      async ask() {
        await button('#lektorNavBtn', '#requestCritiqueBtn')();
        await agree();
      },
      take: '#insertDramaResultBtn',
    },
    logic: { ask: button('#dramaNavBtn', '#checkLogicGapsBtn'), take: '#insertDramaResultBtn' },
    timeline: { ask: button('#dramaNavBtn', '#scanTimelineAiBtn') },
    world: {
      async ask() {
        if (!(await reach('#codexNavBtn', '#node_denkbrettBoard_we_1'))) return;
        press('[data-codexmode=world]');
        press('.world-entity-item');
        press('[data-codexmode=board]');
        if (!one('#editWorldTitle')?.checkVisibility()) return;
        write('#editWorldTitle', wordFor(active()));
        press('#btnAiGenerateWorld');
        await agree();
      },
    },
    research: {
      async ask() {
        await reach('#rechercheToggleBtn:not(.active)', '#rechercheAiBtn');
        if (!(await reach('#rechercheAiBtn', '#rechercheAiPromptInput'))) return;
        write('#rechercheAiPromptInput', wordFor(active()));
        press('#startRechercheAiBtn');
      },
      take: '#saveAiRechercheBtn',
    },
    blurb: { ask: button('#coverNavBtn', '#coverGenerateBlurbBtn'), take: '.cover-blurb-suggestion button' },
  };

  const others: Record<string, (chance: number) => unknown> = {
    type() {
      const { view, state } = window.EditorBridge!.getEditor()!;
      const [seen] = worksIn(state.doc.textContent);
      if (seen && view.editable) view.dispatch(state.tr.insertText(` ${wordFor(seen)}`, state.doc.content.size - 1));
    },
    async save() {
      const work = active();
      const words = bookWords();
      if (await window.saveLocal!()) confirm('text', words);
      // These two have no answer of their own to wait for.
      confirm('research', wordsIn(await textOf(await window.dbGet!(`tintenkate.research.${work}`))));
      confirm('timeline', wordsIn(await textOf(await window.dbGet!(`tintenkate.journal.tintenkate.timeline.${work}`))));
    },
    async switch(chance) {
      const words = bookWords();
      const elsewhere = works.filter(work => work !== active());
      if (await window.openWorkById!(elsewhere[Math.floor(chance * elsewhere.length)]!)) confirm('text', words);
    },
    section: chance => window.TintenkateChapterMode!.enter(Math.floor(chance * 3)),
    version: () => isFree() && window.createNewSnapshot!(wordFor(active())),
    // The desktop window listens to a microphone instead.
    dictate: () => window.desktopDictation || window.toggleDictation!(),
    async cover() {
      if (await reach('#coverNavBtn', '#coverAuthor')) write('#coverAuthor', `${author.value} ${coverWord()}`);
    },
    async coverPicture() {
      if (!(await reach('#coverNavBtn', '#coverAuthor'))) return;
      const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9" id="${coverWord()}"/>`;
      const files = new DataTransfer();
      files.items.add(new File([svg], 'bild.svg', { type: 'image/svg+xml' }));
      one('#coverImageDrop')!.dispatchEvent(new DragEvent('drop', { dataTransfer: files }));
    },
  };

  async function textOf(value: unknown): Promise<string> {
    if (value instanceof Blob) return value.text();
    if (value && typeof value === 'object') return (await Promise.all(Object.values(value).map(textOf))).join('\n');
    return String(value).replace(/^data:image\/svg\+xml;base64,(.*)/, (_, data) => atob(data));
  }

  const result = <T>(request: IDBRequest<T>) => new Promise<T>(resolve => (request.onsuccess = () => resolve(request.result)));

  window.hand = {
    tools: Object.keys(tools),
    others: Object.keys(others),
    lastAnswer: '',
    async do(deed, chance) {
      patience = chance * 600;
      await (tools[deed]?.ask ?? others[deed]!)(chance);
    },
    accept: tool => void (tools[tool]!.take && press(tools[tool]!.take)),
    nod() {
      told(one('#nativeBox .tk-message')?.textContent ?? '');
      for (const button of ['#nativeBox button', '#uAlertOkBtn']) if (one(button)?.checkVisibility()) press(button);
    },
    async stores() {
      const database = await result(indexedDB.open('TintenkateDB'));
      const store = database.transaction(database.objectStoreNames[0]!).objectStore(database.objectStoreNames[0]!);
      const [keys, values] = await Promise.all([result(store.getAllKeys()), result(store.getAll())]);
      database.close();
      const entries: Record<string, string> = { ...localStorage };
      for (const work of window.loadAllWorks!()) entries[`Bibliothek ${work.id}`] = await textOf(work);
      for (const [index, key] of keys.entries()) entries[String(key)] = `${entries[String(key)] ?? ''}${await textOf(values[index])}`;
      return entries;
    },
  };
}
