// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { TestClock } from '../../lib/async/test-clock';
import { installWritingSheetHelpers } from '../writing-sheet-helpers';
import { InputPipeline } from './pipeline';

let clock: TestClock;
let pipeline: InputPipeline;
let editor: HTMLElement;
/**
 * The action handed over for an idle moment. Nothing here runs it by itself: a test calls it by
 * hand, and null shows that none was handed over or that it was called off.
 */
let idle: (() => void) | null;
let saves: number[];
let saveAnswers: boolean;
let pageLines: number[];

/** A wired sheet that holds so many characters. */
function sheet(characters: number) {
  document.body.innerHTML = '<div id="pagesStack"><article class="paper"><div class="page-editor"></div></article></div>';
  editor = document.querySelector<HTMLElement>('.page-editor')!;
  editor.textContent = 'a'.repeat(characters);
  pipeline.wire(editor);
}

beforeEach(() => {
  clock = new TestClock();
  idle = null;
  saves = [];
  pageLines = [];
  saveAnswers = true;
  pipeline = new InputPipeline(clock, action => {
    idle = action;
    return () => {
      idle = null;
    };
  });
  installWritingSheetHelpers();
  // Frames are drawn within the call, so the two nested ones before the page lines take no time
  // and `pageLines` holds the very moment the timer ran out.
  vi.stubGlobal('requestAnimationFrame', (draw: () => void) => draw());
  Object.assign(window, {
    __tintenkateUiRevision: undefined,
    saveLocal: async () => {
      // The save itself calls off the one that is waiting. The first test relies on this when it
      // saves by hand.
      pipeline.autosave.cancel();
      saves.push(clock.now());
      return saveAnswers;
    },
    updateContinuousPageGuides: () => pageLines.push(clock.now()),
    scheduleStats: vi.fn(),
    scheduleRecoveryCheckpoint: vi.fn(),
    TintenkateSession: { workId: 'a', mayCapture: () => true },
    EditorBridge: { getEditor: () => null },
  });
});

const type = (inputType = 'insertText') => editor.dispatchEvent(new InputEvent('input', { inputType, bubbles: true }));

test('a pause of three seconds saves once; typing on, or a save by hand, puts that off', async () => {
  sheet(100);
  type();
  // One millisecond short of the pause. Typing at 2999 starts it afresh, so the save comes at 2999
  // + 3000 = 5999.
  await clock.pass(2999);
  expect(saves).toEqual([]);
  type();
  await clock.pass(3000);
  expect(saves).toEqual([5999]);
  expect(window.scheduleStats).toHaveBeenLastCalledWith(1000);
  expect(window.scheduleRecoveryCheckpoint).toHaveBeenLastCalledWith(false);

  type();
  await clock.pass(2000);
  await window.saveLocal!();
  // Saved by hand at 5999 + 2000 = 7999; the save that the input had asked for would have come at
  // 8999.
  await clock.pass(60_000);
  expect(saves).toEqual([5999, 7999]);
});

test('a long manuscript is saved in an idle moment, which the next keystroke puts off too', async () => {
  // Exactly the limit, which already counts as long.
  sheet(30_000);
  type();
  await clock.pass(8000);
  expect([saves, idle]).toEqual([[], expect.any(Function)]);
  type();
  expect(idle).toBeNull();
  await clock.pass(8000);
  idle!();
  expect(saves).toEqual([16_000]);
  expect(window.scheduleRecoveryCheckpoint).toHaveBeenLastCalledWith(true);
});

test('a refused save is tried again without further input, until the sheet holds no text', async () => {
  sheet(100);
  saveAnswers = false;
  type();
  await clock.pass(3000);
  await clock.pass(10_000);
  // One at 3000, and just one repeat within the ten seconds after it.
  expect(saves).toHaveLength(2);
  saveAnswers = true;
  await clock.pass(60_000);
  expect(saves).toHaveLength(3);
  saveAnswers = false;
  type();
  // Without a work `holdsText` answers no, so the save refused next is not repeated.
  Object.assign(window.TintenkateSession!, { workId: null });
  await clock.pass(60_000);
  expect(saves).toHaveLength(4);
});

test('page lines follow new paragraphs at once and letters later; in a long manuscript letters never measure it', async () => {
  sheet(100);
  type('insertParagraph');
  await clock.pass(120);
  // The letter comes at 120 and waits 500, hence 620.
  type();
  await clock.pass(500);
  expect(pageLines).toEqual([120, 620]);
  sheet(30_000);
  type();
  await clock.pass(10_000);
  expect(pageLines).toHaveLength(2);
  // Deleting may join paragraphs, so it counts as structural and has the lines drawn even here,
  // after 3200.
  type('deleteContentBackward');
  await clock.pass(3200);
  expect(pageLines).toHaveLength(3);
});

test('a large paste makes a short manuscript long', async () => {
  sheet(100);
  type();
  expect(window.scheduleStats).toHaveBeenLastCalledWith(1000);
  // An event made by hand inserts nothing, so the text is put there first.
  editor.textContent = 'a'.repeat(40_000);
  editor.dispatchEvent(new Event('paste'));
  await clock.pass(20);
  expect(window.scheduleStats).toHaveBeenLastCalledWith(1200);
  type();
  expect(window.scheduleStats).toHaveBeenLastCalledWith(4000);
  // Only the two inputs count; the paste event by itself does not raise the revision.
  expect(window.__tintenkateUiRevision).toBe(2);
});
