import { expect, test, vi } from 'vitest';
import { completeCover } from '../design/record';
import type { CoverLayerName } from '../published';
import { formatMetrics, formatSummary, offsetsToEdge, placePicture, previewSizes, sheetOf } from './geometry';
import { setLayer } from './lettering';

test('the summary of an A5 cover says what the printer asks for', () => {
  expect(formatSummary(completeCover({}))).toEqual({
    label: 'DIN A5',
    lines: [
      'Vorder-/Rückseite: 148 × 210 mm',
      'Buchrücken: 15 mm',
      'Gesamt inkl. 3 mm Beschnitt: 317 × 216 mm',
      'PNG bei 300 dpi: 3.744 × 2.551 px',
    ],
  });
});

test.each([
  [{}, [3743, 2550, 177], [324.2, 32.9]],
  [{ dpi: 10 }, [901, 613, 43], [324.2, 32.9]],
  [{ pageCount: 24, paperThickness: 0.08 }, [3577, 2550, 11], [324.2, 8]],
  [{ manualSpine: true, spineWidth: 0 }, [3567, 2550, 1], [324.2, 2]],
  [{ trimWidth: 0, bleed: -1 }, [201, 2480, 177], [2.2, 32.9]],
  [{ trimWidth: 200, trimHeight: 200 }, [4971, 2432, 177], [424.1, 31.8]],
])('sheet and preview of %j', (fields, pixels, preview) => {
  const sheet = sheetOf(formatMetrics(completeCover(fields)));
  const { face, spine } = previewSizes(sheet.metrics);
  expect([
    [sheet.width, sheet.height, sheet.zones.spine.width],
    [face, spine],
  ]).toEqual([pixels, preview]);
});

test('a picture keeps its proportions, whether it fills the sheet or fits into it', () => {
  const place = (fields: object) => placePicture(completeCover(fields), { width: 400, height: 400 }, { width: 200, height: 100 });
  expect(place({ imageCrop: 2, imageZoom: 150, imageOffsetX: 10 })).toEqual({
    source: { x: 100, y: 100, width: 200, height: 200 },
    target: { x: -30, y: -100, width: 300, height: 300 },
  });
  expect(place({ imageFit: 'fit' }).target).toEqual({ x: 50, y: 0, width: 100, height: 100 });
  expect(offsetsToEdge(completeCover({ imagePosition: 'top' }), { width: 400, height: 400 })).toEqual({
    imageOffsetX: 0,
    imageOffsetY: 23.3,
  });
});

test('four layers wrap, the others stay one line, and the spine limits its type', () => {
  const set = (name: CoverLayerName, fields: object) => {
    const cover = completeCover(fields);
    return setLayer({ font: '', measureText: text => ({ width: text.length * 100 }) }, cover, name, sheetOf(formatMetrics(cover)));
  };
  const title = 'Das Licht\nam Donaudampfschiffsiel nah';
  expect(set('title', { title })).toMatchObject({ size: 178, lines: ['Das Licht am', 'Donaudampfschiffsiel', 'nah'] });
  expect(set('spineTitle', { title })).toMatchObject({ size: 75, lineCount: 1, width: 0.86 * 2480 });
  expect(set('spineTitle', { pageCount: 40 }).size).toBe(18);
  expect(set('blurb', { blurb: 'Sturmflutnacht '.repeat(30) })).toMatchObject({ size: 65, lineCount: 30, lines: { length: 28 } });
  expect(set('price', {}).lines).toEqual([]);
  vi.stubGlobal('window', {});
  expect(set('blurb', { blurb: '"Ja!"' }).lines).toEqual(['„Ja!“']);
  vi.unstubAllGlobals();
});
