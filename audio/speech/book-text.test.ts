// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { renderBlocks } from '../../core/model/published';
import { htmlToSpokenText, splitHtmlIntoAudiobookChapters } from './book-text';

test('labels and ornaments of the editor are not spoken, and no two lines grow together', () => {
  const marks = renderBlocks((['page-break', 'blank-page', 'scene-divider'] as const).map(type => ({ id: type, type, mark: 'Zier' })));
  const html = `<h2>Eins</h2><p><b>D</b>er&nbsp; Vers<br> bricht.</p>${marks}<pre>Brief</pre><ul><li>Ende</li></ul><script>nie</script>`;
  expect(htmlToSpokenText(html)).toBe('Eins\n\nDer Vers\nbricht.\n\n*\n\nBrief\n\nEnde');
});

test('a sheet without a model is cut at its headings', () => {
  expect(splitHtmlIntoAudiobookChapters('<p>Vor</p><h3></h3><h4>Klein</h4><h1> Zwei </h1>')).toEqual([
    { title: 'Auftakt / Prolog', html: '<p>Vor</p>' },
    { title: 'Kapitel 2', html: '<h3></h3><h4>Klein</h4>' },
    { title: 'Zwei', html: '<h1> Zwei </h1>' },
  ]);
});
