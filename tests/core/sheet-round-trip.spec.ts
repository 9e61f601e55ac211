import type { Mark, Node, Schema } from 'prosemirror-model';
import { randomBlocks } from '../../core/model/blocks/random-blocks';
import { renderBlocks } from '../../core/model/published';
import { expect, test } from '../support/studio';

test('what is written on the sheet comes back from its HTML unchanged, whatever the blocks and formats', async ({ studio }) => {
  const broken = await studio.evaluate(() => {
    const stack = document.getElementById('pagesStack')!;
    window.EditorBridge!.mountContinuousEditor(stack, '');
    const editor = window.EditorBridge!.getEditor()!;
    const schema: Schema = editor._schema;
    let seed = 1;
    const below = (limit: number) => {
      seed = (seed * 48271) % 2147483647;
      return seed % limit;
    };
    const one = <T>(choices: readonly T[]) => choices[below(choices.length)]!;
    const some = <T>(make: () => T, most: number, least = 0) => Array.from({ length: least + below(most - least + 1) }, make);

    const texts = ['Wort', ' ', '  zwei  Leerstellen ', 'a\u00a0b', '<b>&amp;</b>', '„Ja“', '"', 'é👩‍🚀', '\t', '\u00ad', '\u200b'];
    const values: Record<string, () => object> = {
      link: () => ({ href: one(['https://a.de/?b=1&c="2"', 'mailto:a@b.de', '#x']), title: one([null, 'Titel "x"']) }),
      textColor: () => ({ color: one(['#ff0000', 'rgb(1, 2, 3)', 'red']) }),
      highlight: () => ({ color: one(['#f3df9b', 'yellow']) }),
      fontFamily: () => ({ family: one(['Georgia, serif', '"Font 2"', "'Alte Schrift', cursive"]) }),
      fontSize: () => ({ size: one(['14pt', '1.2em', '100%']) }),
      letterSpacing: () => ({ spacing: '1px' }),
      commentLink: () => ({ id: one(['c1', 'c "2"']) }),
    };
    const marks = (): readonly Mark[] =>
      some(() => one(Object.keys(schema.marks)), 4).reduce<readonly Mark[]>(
        (set, name) => schema.marks[name]!.create(values[name]?.()).addToSet(set),
        [],
      );
    const inline = () => (below(5) ? schema.text(one(texts), marks()) : schema.nodes.hard_break!.create(null, null, marks()));
    const layout = (paragraph: boolean) => ({
      textAlign: one([null, 'center', 'right', 'justify']),
      lineHeight: one([null, '1', '1.15', '2']),
      keepWithNext: !below(3),
      pageBreakBefore: !below(3),
      firstLineIndentMm: one([null, 0, 5.5, 30]),
      widowOrphan: one([null, true, false]),
      frontMatterGapMm: one([null, 0, 80]),
      titleLine: !below(3),
      ...(paragraph && below(2) && { tocRole: 'entry', tocId: 'toc_1', tocLevel: one([null, 1, 3]) }),
      ...(paragraph && { textbox: !below(4) }),
    });
    const block = (depth: number): Node => {
      const { nodes } = schema;
      const paragraph = () => nodes.paragraph!.create(layout(true), some(inline, 4));
      const item = () => nodes.list_item!.create(null, [paragraph(), ...blocks(depth + 1, 2)]);
      const flat = [
        paragraph,
        paragraph,
        () => {
          const content = some(inline, 3).map(node => node.mark(nodes.heading!.allowedMarks(node.marks)));
          return nodes.heading!.create({ ...layout(false), level: 1 + below(6) }, content);
        },
        () => nodes.code_block!.create(null, below(4) ? schema.text(one(['x', '\n', 'a\n  b\n', '\n\nc'])) : null),
        () => nodes.horizontal_rule!.create(),
        () => nodes.sceneDivider!.create({ mark: one(['§', '* * *']) }),
        () => nodes.sectionBreak!.create(),
        () => nodes.pageBreak!.create(),
        () => nodes.blankPage!.create(),
        () =>
          nodes.image!.create({
            src: 'data:image/png;base64,AA==',
            alt: one([null, 'Ein "Bild"']),
            title: one([null, 'Titel']),
            ...one([{}, { widthPercent: 45.5 }, { widthPercent: 10, imageLayout: one(['left', 'right', 'front']) }]),
          }),
      ];
      const nested = [
        () => nodes.blockquote!.create(null, blocks(depth + 1, 3, 1)),
        () => nodes.bullet_list!.create(null, some(item, 3, 1)),
        () => nodes.ordered_list!.create({ order: one([1, 1, 7]) }, some(item, 3, 1)),
      ];
      return one(depth < 3 ? [...flat, ...nested] : flat)();
    };
    // Neighbouring lists of one kind are one list, so none are made.
    const blocks = (depth: number, most: number, least = 0): Node[] =>
      some(() => block(depth), most, least).filter((node, i, all) => !/_list/.test(node.type.name) || all[i - 1]?.type !== node.type);

    for (let round = 0; round < 1500; round++) {
      const doc = schema.topNodeType.create(null, blocks(0, 6, 1));
      doc.check();
      const html = editor._docToHtml(doc);
      const back = editor._parseHtml(html);
      const at = doc.content.findDiffStart(back.content);
      if (at !== null) return { round, html, was: doc.nodeAt(at)?.toJSON(), is: back.nodeAt(at)?.toJSON() };
    }
    return null;
  });
  expect(broken).toBeNull();
});

test('a stored manuscript is the same after it was opened on the sheet', async ({ studio }) => {
  for (let seed = 1; seed <= 20; seed++) {
    const blocks = randomBlocks(seed, 60);
    const read = await studio.evaluate(html => {
      window.EditorBridge!.mountContinuousEditor(document.getElementById('pagesStack')!, html);
      return window.ManuscriptCore!.modelFromHtml(window.EditorBridge!.getHTML());
    }, renderBlocks(blocks));
    expect(read.map(({ id, ...block }) => block)).toEqual(blocks.map(({ id, ...block }) => block));
  }
});

test('a book stays whole through a thousand edits, each stored in the manuscript and opened again', async ({ studio }) => {
  const broken = await studio.evaluate(() => {
    const bridge = window.EditorBridge!;
    const { TextSelection } = window.EditorKit!;
    let seed = 7;
    const below = (limit: number) => {
      seed = (seed * 48271) % 2147483647;
      return seed % limit;
    };
    const ribbon = [
      'bold',
      'insertUnorderedList',
      'insertOrderedList',
      'indent',
      'outdent',
      'pageBreak',
      'sceneDivider',
      'justifyCenter',
      'undo',
      'redo',
    ];
    const press = (key: string) => {
      const { view } = bridge.getEditor()!;
      view.someProp('handleKeyDown', handle => handle(view, new KeyboardEvent('keydown', { key })));
    };
    const edits: Record<string, () => unknown> = {
      ...Object.fromEntries(ribbon.map(name => [name, () => bridge.ribbonCommand(name)])),
      heading: () => bridge.applyBlockFormatPm('h2'),
      paragraph: () => bridge.applyBlockFormatPm('p'),
      quotation: () => bridge.applyBlockFormatPm('blockquote'),
      text: () => bridge.insertTextAtSelection('neu '),
      paragraphs: () => bridge.insertHtmlAtSelection('<p>x</p><p>y</p>'),
      delete: () => bridge.deleteSelectedText(),
      enter: () => press('Enter'),
      backspace: () => press('Backspace'),
      move: () => bridge.moveChapterByIndex(null, below(3), below(2) - 1),
      copy: () => bridge.getEditor()!.state.doc.content.size < 800 && bridge.duplicateChapterByIndex(null, below(3)),
    };
    for (let edit = 0; edit < 1000; edit++) {
      if (edit % 100 === 0) {
        const book =
          '<h2>Eins</h2><p>Der <b>Nebel</b> kam.</p><ul><li>a</li><li>b</li></ul><blockquote><p>c</p><p>d</p></blockquote><h2>Zwei</h2><p>Ende</p>';
        bridge.mountContinuousEditor(document.getElementById('pagesStack'), book);
      }
      const editor = bridge.getEditor()!;
      const { doc, tr } = editor.state;
      const at = below(doc.content.size + 1);
      const to = below(3) ? at : Math.min(doc.content.size, at + below(30));
      editor.view.dispatch(tr.setSelection(TextSelection.between(doc.resolve(at), doc.resolve(to))));
      const before = editor.getHTML();
      const name = Object.keys(edits)[below(Object.keys(edits).length)]!;
      edits[name]!();
      editor.state.doc.check();
      window.ManuscriptCore!.updateFromBlocks(editor.getBlocks());
      const stored = window.ManuscriptCore!.toContinuousHtml();
      if (!editor._parseHtml(stored).eq(editor.state.doc)) return { edit, name, before, after: editor.getHTML(), stored };
    }
    return null;
  });
  expect(broken).toBeNull();
});
