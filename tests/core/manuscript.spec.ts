import { randomBlocks } from '../../core/model/blocks/random-blocks';
import { renderBlocks } from '../../core/model/blocks/write-block';
import { expect, test } from '../support/studio';

test('a book that was only looked at is the same book, whatever it holds', async ({ studio }) => {
  for (let seed = 1; seed <= 40; seed++) {
    const blocks = randomBlocks(seed, 80);
    const html = renderBlocks(blocks);
    expect(await studio.evaluate(text => window.ManuscriptCore!.modelFromHtml(text), html)).toEqual(blocks);
    const changed = await studio.evaluate(text => {
      const core = window.ManuscriptCore!;
      const before = core.updateFromHtml(text, 'import').blocks;
      window.EditorBridge!.mountContinuousEditor(document.getElementById('pagesStack'), core.toContinuousHtml());
      const after = core.updateFromBlocks(window.EditorBridge!.getEditor()!.getBlocks()).blocks;
      // The same chapter by chapter.
      for (const { key, index, title } of core.listEditingSections()) {
        const next = core.listEditingSections()[index + 1]?.key ?? null;
        window.EditorBridge!.mountContinuousEditor(document.getElementById('pagesStack'), core.getEditingSectionHtml(key)!);
        const state = core.getState();
        const html = window.EditorBridge!.getHTML();
        if (core.replaceEditingSectionHtml(key, html, null, next) !== state) return { title, html };
      }
      const index = before.findIndex((block, i) => block !== after[i]);
      return index < 0 && before.length === after.length
        ? null
        : { was: before.slice(index, index + 2), is: after.slice(index, index + 2) };
    }, html);
    expect(changed, `Buch ${seed}`).toBeNull();
  }
});

test('a thousand edits, undos, saves and reloads leave exactly what stood on the sheet', async ({ studio }) => {
  const html = renderBlocks(randomBlocks(7, 150));
  const lost = await studio.evaluate(async text => {
    const core = window.ManuscriptCore!;
    const { EditorKit: kit, EditorBridge: bridge } = window;
    const mount = () => {
      bridge!.mountContinuousEditor(document.getElementById('pagesStack'), core.toContinuousHtml());
      return bridge!.getEditor()!;
    };
    // Neighbouring lists of one kind are one list, so that the numbers run on.
    const joined = (html: string) => html.replace(/<\/(ul|ol)><\1>/g, '');
    let seed = 5;
    const below = (limit: number) => {
      seed = (seed * 48271) % 2147483647;
      return seed % limit;
    };
    await core.loadForWork('tausend', [text]);
    let editor = mount();
    const edits = [
      () => editor.view.dispatch(editor.state.tr.insertText(['Wort ', 'ß', '…', ' '][below(4)]!)),
      () => editor.view.dispatch(editor.state.tr.deleteSelection()),
      () => editor.view.dispatch(editor.state.tr.split(editor.state.selection.from)),
      () => editor.commands.toggleBold(),
      () => editor.commands.setTextColor('#aa0000'),
      () => editor.commands.setTextAlign('center'),
      () => editor.commands.toggleBlockquote(),
      () => editor.commands.toggleOrderedList(),
      () => bridge!.ribbonCommand('indent'),
      () => editor.commands.setHeading({ level: 1 + below(3) }),
      () => bridge!.duplicateChapterByIndex(editor, below(5)),
      () => bridge!.deleteChapterByIndex(editor, below(9)),
      () => editor.commands.undo(),
      () => editor.commands.undo(),
      () => editor.commands.redo(),
    ];
    for (let round = 0; round < 1000; round++) {
      const { doc, tr } = editor.state;
      const from = below(doc.content.size);
      const range = [doc.resolve(from), doc.resolve(Math.min(doc.content.size, from + below(60)))] as const;
      editor.view.dispatch(tr.setSelection(kit!.TextSelection.between(...range)));
      try {
        edits[below(edits.length)]!();
      } catch {
        // An edit that does not fit there changes nothing.
      }
      if (round % 10) continue;
      core.updateFromBlocks(editor.getBlocks(), 'continuous-editor-save');
      if (!(await core.persistNow())) return { round, lost: 'nicht gespeichert' };
      const before = joined(editor.getHTML());
      const { blocks } = core.getState()!;
      if (new Set(blocks.map(block => block.id)).size !== blocks.length) return { round, lost: 'doppelte Kennung' };
      await core.loadForWork('anderes', []);
      await core.loadForWork('tausend', []);
      editor = mount();
      const after = joined(editor.getHTML());
      if (before === after) continue;
      let at = 0;
      while (before[at] === after[at]) at++;
      return { round, was: before.slice(Math.max(0, at - 300), at + 200), is: after.slice(Math.max(0, at - 300), at + 200) };
    }
    return null;
  }, html);
  expect(lost).toBeNull();
});
