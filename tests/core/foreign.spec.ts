import type { Page } from '@playwright/test';
import { expect, test } from '../support/studio';

const hidden = `color:red/*"*/;background-image:image-set(&apos;http://fremd.invalid/x&apos; 1x);/*"*/`;

/** What the page has tried and the policy has refused. */
async function watchRefusals(page: Page) {
  const refused = await page.evaluateHandle(() => {
    const seen: string[] = [];
    addEventListener('securitypolicyviolation', event => seen.push(event.effectiveDirective));
    return seen;
  });
  return () => refused.jsonValue();
}

test('pasted markup brings its words, and no element, style or depth of its own choosing', async ({ studio }) => {
  const slice = (context: string, content = '<span>Wort</span>') => `<span data-pm-slice='0 0 ${context}'>${content}</span>`;
  const cases: [clipboard: string, sheet: string][] = [
    [slice('["heading",{"level":"ttp://www.w3.org/1999/xhtml script"}]'), '<p>Wort</p>'],
    [slice('["heading",{"level":2,"textAlign":"left;position:fixed;inset:0"}]'), '<p>Wort</p>'],
    [slice('[]', `<span style='${hidden}'>Wort</span>`), '<p><span style="color: red">Wort</span></p>'],
    [slice('[]', '<span style="color:var(--x, url(http://fremd.invalid/x))">Wort</span>'), '<p>Wort</p>'],
    [`${'<div>'.repeat(80_000)}Wort`, '<p>Wort</p>'],
  ];
  for (const [clipboard, sheet] of cases) {
    const html = await studio.evaluate(clipboard => {
      const editor = window.EditorBridge!.getEditor()!;
      editor.commands.setContent('');
      editor.view.pasteHTML(clipboard);
      return editor.getHTML();
    }, clipboard);
    expect(html, clipboard.slice(0, 100)).toBe(sheet);
  }
  const build = studio.evaluate(() => void window.EditorBridge!.getEditor()!._schema.node('heading', { level: 'x script' }));
  await expect(build).rejects.toThrow('Ungültige Formatierung');
});

test('an address hidden in a style is gone from a file and from the library before the pages are laid out', async ({ studio }) => {
  const refused = await watchRefusals(studio);
  studio.on('dialog', box => void box.accept());
  const page = `<h1>Eins</h1><p><span style='${hidden}'>Rot</span></p>`;
  const laidOut = () =>
    studio.evaluate(async () => {
      await window.buildTintenkatePagePreview!();
      return window.ManuscriptCore!.toContinuousHtml();
    });

  await studio.evaluate(page => window.handleUniversalImport!(new File([page], 'Buch.html')), page);
  expect(await laidOut()).toMatch(/<span style="color: ?red">Rot/);
  await studio.evaluate(async page => {
    const works = window.loadAllWorks!();
    const pages = [`${page}<img src="http://fremd.invalid/x.png">`];
    localStorage.setItem('tintenkate.works', JSON.stringify([...works, { id: 'alt', title: 'Alt', pages }]));
    await window.openWorkById!('alt');
  }, page);
  expect(await laidOut()).toMatch(/<span style="color: ?red">Rot<\/span><\/p>$/);
  expect(await refused()).toEqual([]);
});

test('what might still slip into the page can neither run nor load nor send', async ({ studio }) => {
  const refused = await watchRefusals(studio);
  await studio.evaluate(() => {
    const foreign = 'http://fremd.invalid/x';
    document.body.append(
      Object.assign(document.createElement('script'), { text: 'document.title = "offen"' }),
      Object.assign(document.createElement('img'), { src: foreign }),
      Object.assign(document.createElement('iframe'), { src: foreign }),
    );
    new FontFace('Fremd', `url(${foreign})`).load().catch(() => {});
    fetch(foreign, { method: 'POST', body: 'Das Buch' }).catch(() => {});
    new Worker(URL.createObjectURL(new Blob(['']))).onerror = event => event.preventDefault();
  });
  const all = ['connect-src', 'font-src', 'frame-src', 'img-src', 'script-src-elem', 'worker-src'];
  await expect.poll(async () => [...new Set(await refused())].sort()).toEqual(all);
});
