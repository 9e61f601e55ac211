// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { renderBlocks } from '../../core/model/published';
import { htmlToSpokenText, splitHtmlIntoAudiobookChapters } from './book-text';

test('labels and ornaments of the editor are not spoken, and no two lines grow together', () => {
  const marks = renderBlocks((['page-break', 'blank-page', 'scene-divider'] as const).map(type => ({ id: type, type, mark: 'Zier' })));
  // The bold initial must stay joined to its word, while the break becomes a line end that
  // swallows the blank after it.
  const html = `<h2>Eins</h2><p><b>D</b>er&nbsp; Vers<br> bricht.</p>${marks}<pre>Brief</pre><ul><li>Ende</li></ul><script>nie</script>`;
  expect(htmlToSpokenText(html)).toBe('Eins\n\nDer Vers\nbricht.\n\n*\n\nBrief\n\nEnde');
});

test('of the pages before a text a narrator reads title, author and dedication, each once', () => {
  const pageBreak = renderBlocks([{ id: 'b', type: 'page-break' }]);
  const page = (...lines: string[]) => lines.map(line => `<p data-tk-frontmatter-gap-mm="8">${line}</p>`).join('') + pageBreak;
  const contents = '<p data-tk-toc-role="title" data-tk-toc-id="t">Inhalt</p><p data-tk-toc-role="entry" data-tk-toc-id="t">Eins</p>';
  // The imprint page is dropped whole, its title line included, and the contents go by their role
  // attribute.
  const pages = [page('Ebbe'), page('Ebbe', 'Ilse'), page('Impressum', 'Ebbe', '© Ilse', 'ISBN: 978-3'), page('„Für dich“'), contents];
  expect(htmlToSpokenText(pages.join(''))).toBe('Ebbe\n\nIlse\n\n„Für dich“');
  // Behind the page break a heading starts the text proper, so the same word and the repeated
  // title are now read.
  expect(htmlToSpokenText(`${page('Ebbe')}<h1>Impressum</h1><p>Ebbe</p>`)).toBe('Ebbe\n\nImpressum\n\nEbbe');
});

test('a sheet without a model is cut at its headings', () => {
  // The empty h3 still opens a chapter and is numbered by position, counting the prologue. An h4
  // opens none.
  expect(splitHtmlIntoAudiobookChapters('<p>Vor</p><h3></h3><h4>Klein</h4><h1> Zwei<br>Wochen </h1>')).toEqual([
    { title: 'Auftakt / Prolog', html: '<p>Vor</p>' },
    { title: 'Kapitel 2', html: '<h3></h3><h4>Klein</h4>' },
    { title: 'Zwei Wochen', html: '<h1> Zwei<br>Wochen </h1>' },
  ]);
});
