import { expect, test } from 'vitest';
import { pdfName } from './pdf-export';
import { marginFrom } from './pdf-export-settings';

test('whatever was typed, the PDF has usable margins and a name', () => {
  expect(['0', '', 'x', '3', '70', '12,5'].map(marginFrom)).toEqual([18, 18, 18, 5, 50, 12.5]);
  expect(['Band 1: Nacht/Tag', 'Žižkov', ' '].map(pdfName)).toEqual(['Band 1_ Nacht_Tag', 'Žižkov', 'Mein Roman']);
});
