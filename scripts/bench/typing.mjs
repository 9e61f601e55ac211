// A keystroke as the author makes it: a real key, and all that the window's thread does for it up to the next one, painting included.
import { inStudio, median, offerBareEditor, openNovel, threadClock } from './places.mjs';

/** Types in the middle of a book of a million characters, with every live tool on, and in the bare editor in turns. */
export const measureTyping = () =>
  inStudio(async studio => {
    await switchToolsOn(studio);
    await openNovel(studio, { id: 'kapitel' });
    const bare = await openBareEditor(studio);
    const inChapter = await compare(studio, bare);
    await openNovel(studio, { id: 'blatt', whole: true });
    return [
      { name: 'Tastendruck, alles an, gegen den bloßen Editor (Kapitelmodus)', value: inChapter, limit: 1, unit: '×' },
      {
        name: 'Tastendruck, alles an, 1200 Marken, gegen den bloßen Editor (Blatt)',
        value: await compare(studio, bare),
        limit: 1,
        unit: '×',
      },
    ];
  });

/** The same with 70 story cards, a full list of search hits and a library of 25 works in sight. */
export const measureTypingBesideLists = () =>
  inStudio(async studio => {
    await switchToolsOn(studio);
    await openNovel(studio, { id: 'listen', whole: true });
    await studio.evaluate(layOutLists);
    const value = await compare(studio, await openBareEditor(studio));
    return [{ name: 'Tastendruck neben langen Listen gegen den bloßen Editor (Blatt)', value, limit: 1, unit: '×' }];
  });

async function layOutLists() {
  const byId = id => document.getElementById(id);
  const until = async isDone => {
    while (!isDone()) await new Promise(resolve => setTimeout(resolve, 50));
  };
  const works = window.loadAllWorks();
  const others = Array.from({ length: 25 }, (_, at) => ({ ...works[0], id: `band${at}`, title: `Band ${at}` }));
  window.saveAllWorks([...works, ...others]);
  const cards = Array.from({ length: 70 }, (_, at) => ({ id: `s${at}`, title: `Szene ${at}`, text: 'Nebel', subplotId: 'sp_main' }));
  localStorage.setItem('tintenkate.storycards.listen', JSON.stringify(cards));
  byId('dramaNavBtn').click();
  await until(() => document.querySelector('.storycard-item'));
  byId('pinStorycardsDockBtn').click();
  byId('worksNavBtn').click();
  await window.openFindReplace();
  byId('findInput').value = 'Nebel';
  byId('findInput').dispatchEvent(new InputEvent('input'));
  await until(() => byId('searchResultsList').childElementCount > 20);
}

async function compare(studio, bare) {
  await prepareSheet(studio);
  const ratios = [];
  for (let round = 0; round < 5; round++) ratios.push((await timePerKey(studio)) / (await timePerKey(bare)));
  return median(ratios);
}

/** Paragraph marks, key sounds and typewriter scrolling. Live analysis, word finder, ornament and status line are always on. */
export function switchToolsOn(studio) {
  return studio.evaluate(() => {
    window.TintenkateWritingComfort.toggleMarks();
    window.setTypewriterSoundModel('olympia');
    document.getElementById('menuViewTypewriter').click();
  });
}

/** Puts the caret in the middle of the sheet, among as many marks of the live analysis as the sheet draws. */
export async function prepareSheet(studio) {
  await studio.waitForTimeout(2000);
  await studio.evaluate(caretIntoMiddle);
  await studio.evaluate(() => {
    const blocks = [...window.EditorBridge.getElement().children];
    const middle = blocks.length >> 1;
    const items = ['Nebel', 'Herbst', 'Marsch', 'Deiche'].map(word => ({ word }));
    window.EditorBridge.setDiagnosticHighlights('repetition', items, blocks.slice(Math.max(0, middle - 60), middle + 120));
  });
}

export async function openBareEditor(studio, text) {
  const address = await offerBareEditor(studio, text);
  const bare = await studio.context().newPage();
  await bare.goto(address);
  await bare.waitForFunction(() => window.bareView);
  await bare.evaluate(caretIntoMiddle);
  return bare;
}

function caretIntoMiddle() {
  const view = window.bareView ?? window.EditorBridge.getEditor().view;
  const { doc, tr, selection } = view.state;
  let position = 1;
  for (let block = 0; block < doc.childCount >> 1; block++) position += doc.child(block).nodeSize;
  view.focus();
  view.dispatch(tr.setSelection(selection.constructor.near(doc.resolve(position + 20))).scrollIntoView());
}

/** Types until `goesOn` says no, and gives the mean of the thread's time for one. */
export async function timePerKey(page, goesOn = keys => keys < 16) {
  await page.bringToFront();
  const clock = await threadClock(page);
  const length = () => page.evaluate(() => (window.bareView ?? window.EditorBridge.getEditor()).state.doc.content.size);
  const before = await length();
  await page.evaluate(() => {
    window.onkeydown = () => {
      window.keyIsDrawn = new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve, 80)));
    };
  });
  const start = await clock();
  let keys = 0;
  while (goesOn(keys)) {
    await page.keyboard.press('abcdefg '[keys++ % 8], { delay: 30 });
    // Keys that came faster than the frames would share their cost.
    await page.evaluate(() => window.keyIsDrawn);
  }
  const time = (await clock()) - start;
  if ((await length()) !== before + keys) throw new Error('Nicht jede Taste ist im Text angekommen.');
  return time / keys;
}

/** What the browser itself records of a letter, against the bare editor with the same text: the time to its frame, the area drawn anew. */
export const measureLetterOnScreen = () =>
  inStudio(async studio => {
    await openNovel(studio, { id: 'kapitel' });
    const inChapter = await compareScreens(studio, 'Kapitelmodus', 2.2);
    await openNovel(studio, { id: 'blatt', whole: true });
    return [...inChapter, ...(await compareScreens(studio, 'Blatt', 1.4))];
  });

async function compareScreens(studio, mode, slowest) {
  await studio.waitForTimeout(2000);
  await studio.evaluate(caretIntoMiddle);
  const bare = await openBareEditor(studio, await studio.evaluate(() => window.EditorBridge.getEditor().getHTML()));
  // A focus ring would be drawn anew around the whole text with every letter.
  await bare.addStyleTag({ content: '.ProseMirror { outline: 0 }' });
  const [own, other] = [[], []];
  for (let round = 0; round < 5; round++) {
    own.push(...(await lettersOnScreen(studio)));
    other.push(...(await lettersOnScreen(bare)));
  }
  await bare.close();
  const ratio = what => median(own.map(letter => letter[what])) / median(other.map(letter => letter[what]));
  return [
    { name: `Buchstabe auf dem Schirm gegen den bloßen Editor (${mode})`, value: ratio('time'), limit: slowest, unit: '×' },
    { name: `Neu gezeichnete Fläche gegen den bloßen Editor (${mode})`, value: ratio('area'), limit: 6, unit: '×' },
  ];
}

async function lettersOnScreen(page) {
  await page.bringToFront();
  const browser = page.context().browser();
  await browser.startTracing(page, { categories: ['benchmark', 'input', 'latencyInfo', 'viz'] });
  for (let key = 0; key < 16; key++) {
    await page.keyboard.press('abcdefg '[key % 8], { delay: 90 });
    await page.waitForTimeout(60);
  }
  const { traceEvents } = JSON.parse(await browser.stopTracing());
  const letters = [];
  let letter;
  for (const { name, ph, ts, args } of traceEvents.toSorted((a, b) => a.ts - b.ts)) {
    if (name === 'InputLatency::KeyDown' && ph === 'b') letter = { begun: ts, area: 0 };
    else if (name === 'InputLatency::KeyDown' && letter) {
      letters.push({ time: ts - letter.begun, area: letter.area });
      letter = null;
    } else if (letter && args?.root_damage_rect) {
      const [width, height] = args.root_damage_rect.split(' ')[1].split('x');
      letter.area = Math.max(letter.area, width * height);
    }
  }
  return letters;
}
