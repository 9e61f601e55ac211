/*
 * Runs the print check on covers that are sound but for one thing, and expects that one finding
 * alone. The `findings` helper completes a few given fields to a whole cover and checks it against
 * one fixed book and a sharp picture. Further tests cover the ISBN rules, the filled-in templates
 * in several formats and the wording of the question before an export. Changing the shared values
 * at the top shifts the expected numbers below.
 */
import { expect, test } from 'vitest';
import { arrangeTexts } from '../design/arrange';
import { contrast, readable } from '../design/contrast';
import { layerNames } from '../design/defaults';
import { completeCover } from '../design/record';
import { applyTemplate, groundOf, templates } from '../design/templates';
import { ruler } from '../drawing/lettering';
import { bitPattern, validISBN13 } from './barcode';
import { type ImageInfo, preflightQuestion, printFindings } from './findings';

const isbn = '978-3-16-148410-0';
/**
 * The usual sheet is 2 × 148 + 15 + 6 = 317 mm wide and 216 mm high. That gives 4404 / 12.48 and
 * 3000 / 8.50, both just above 352 ppi, so doubling the zoom drops the picture to 176.
 */
const sharp = { width: 4404, height: 3000 };
/**
 * These layers are empty in the helper's cover and would each print sample text, which is a
 * warning. A row that names one of them replaces its whole entry here, so `subtitle: {}` makes the
 * layer visible again.
 */
const unused = { subtitle: { visible: false }, blurb: { visible: false }, imprint: { visible: false } };
const book = { width: 148, height: 210, pages: 300 };
const findings = ({ elements, ...fields }: { elements?: object; [field: string]: unknown }, picture: ImageInfo = sharp) =>
  printFindings(
    ruler(),
    completeCover({ title: 'Siel', author: 'Anna', isbn, ...fields, elements: { ...unused, ...elements } }),
    picture,
    book,
  );

// 9773161484101 has a correct check digit and fails only for its prefix, while 9783161484101 has a
// good prefix and a wrong check digit. The dash in the fifth row is no hyphen.
test.each([
  [isbn, true],
  [' 979 10 90636 07 1', true],
  ['9783161484101', false],
  ['9773161484101', false],
  ['978–3161484100', false],
  ['ISBN 9783161484100', false],
  [null, false],
])('%s as an ISBN: %s', (text, isValid) => {
  expect([validISBN13(text), bitPattern(text)?.bits.length]).toEqual([isValid, isValid ? 95 : undefined]);
});

test('a sound cover is exported without a question', () => {
  expect(findings({}).map(({ text }) => text)).toEqual([
    'Motiv: geschätzte effektive Auflösung 352 ppi.',
    'Alle geprüften Werte sind unauffällig. Druckerei-Vorgaben zusätzlich prüfen.',
  ]);
  expect(preflightQuestion(findings({}))).toBeNull();
});

// A blank ISBN of one space counts as filled in and is therefore invalid, whereas an empty one is
// merely missing. With 600 pages the spine is 600 × 0.1 / 2 = 30 mm against the 15 mm that the
// book needs, far beyond the tolerance of 1 mm.
test.each<[Record<string, unknown>, ImageInfo, string, string]>([
  [{ isbn: ' ' }, sharp, 'error', 'ISBN-13 ist ungültig.'],
  [{ isbn: '' }, sharp, 'warning', 'ISBN fehlt'],
  [{ elements: { isbn: { visible: false } } }, sharp, 'warning', 'Barcode-Ebene ist ausgeblendet'],
  [{ elements: { isbn: { rotate: 90 } } }, sharp, 'warning', 'nicht gedreht'],
  [{ elements: { isbn: { y: 93 } } }, sharp, 'warning', 'ISBN-Barcode: Abstand'],
  [{ elements: { subtitle: {}, blurb: {} } }, sharp, 'warning', 'Untertitel, Klappentext: Der Beispieltext'],
  [{ volume: '2', elements: { series: { x: 10 } } }, sharp, 'warning', 'Reihe: Abstand'],
  [{ elements: { blurb: { y: 78 } }, blurb: 'Wort '.repeat(40) }, sharp, 'warning', 'Klappentext und ISBN-Barcode liegen übereinander'],
  [{ elements: { spineTitle: { y: 51 }, spineAuthor: { y: 52 } } }, sharp, 'warning', 'Titel und Name liegen auf dem Buchrücken'],
  [
    { elements: { blurb: { size: 9.5 } }, blurb: 'Wort\n\n'.repeat(18) },
    sharp,
    'error',
    'Klappentext: Der Text ist zu lang, 7 Zeilen fehlen im Druck',
  ],
  [{ elements: { title: { visible: false }, author: { visible: false } } }, sharp, 'warning', 'weder dein Buchtitel noch dein Name'],
  [{ formatPreset: 'b6', trimWidth: 125, trimHeight: 176 }, sharp, 'warning', '125 × 176 mm gemacht, dein Buch hat 148 × 210 mm'],
  [{ pageCount: 600 }, sharp, 'warning', 'Der Buchrücken ist 30 mm breit, dein Buch braucht mit 300 Seiten etwa 15 mm'],
  [{ imageZoom: 200 }, sharp, 'warning', '176 ppi (unter 300'],
  [{}, { error: 'beschädigt' }, 'error', 'beschädigt'],
])('%j with the picture %j is found, and nothing else', (fields, picture, severity, text) => {
  // The list must have exactly one entry, so a row also fails when its change sets off a second
  // finding.
  expect(findings(fields, picture).filter(each => each.severity !== 'ok')).toEqual([{ severity, text: expect.stringContaining(text) }]);
});

test('pages that nobody has counted make no spine', () => {
  const found = printFindings(ruler(), completeCover({ title: 'Siel', pageCount: 600 }), sharp, { ...book, pages: null });
  // The helper is not used here, so sample text warnings turn up too; the filter keeps only what
  // concerns the spine. The 30 mm are not compared with anything, since the check stops at the
  // unknown page count.
  const texts = found.map(({ text }) => text).filter(text => text.includes('Buchrücken'));
  expect(texts).toEqual([expect.stringContaining('ließen sich nicht zählen')]);
});

test('a template that is only filled in passes, in small and large formats, and everything on it can be read', () => {
  const blurb = Array.from({ length: 3 }, () =>
    'Als der Herbst kommt, kehrt sie in das Haus hinter dem Deich zurück. '.repeat(4).trim(),
  ).join('\n\n');
  for (const template of templates) {
    for (const [trimWidth, trimHeight] of [
      [105, 148],
      [127, 203.2],
      [200, 200],
      [240, 300],
    ] as const) {
      const cover = completeCover({ trimWidth, trimHeight, isbn, title: 'Das Haus hinter dem Deich', author: 'Ilse Harmsen' });
      // Subtitle, blurb and imprint need a text of their own, or their sample text would be
      // reported.
      Object.assign(cover, {
        subtitle: 'Roman einer Familie',
        series: 'Die Küste',
        volume: '2',
        imprint: 'Selbstverlag',
        price: '12,99 €',
        blurb,
      });
      applyTemplate(cover, template);
      arrangeTexts(ruler(), cover);
      // On the largest sheet, 501 × 306 mm, this picture still has about 608 ppi. The book takes
      // over the trim size and has the usual 300 pages, so neither format nor spine can differ.
      const found = printFindings(ruler(), cover, { width: 12_000, height: 8000 }, { width: trimWidth, height: trimHeight, pages: 300 });
      expect([template.name, trimWidth, found.filter(({ severity }) => severity !== 'ok')]).toEqual([template.name, trimWidth, []]);
      const faint = layerNames.filter(name => {
        const layer = cover.elements[name];
        return name !== 'isbn' && contrast(layer.color, groundOf(template, layer)) < readable;
      });
      expect([template.name, faint]).toEqual([template.name, []]);
    }
  }
});

test('the question counts all findings and lists the first seven, judging the sizes as they were typed', () => {
  // The negative spine ends the comparison with the book early, so the wrong format is not
  // reported a second time. The barcode that is too large for a 45 mm page and the spine below 5
  // mm are counted among the ten, but come too late in the order to be listed.
  const fields = { title: ' ', author: '', trimWidth: 45, manualSpine: true, spineWidth: -1, bleed: 0, dpi: 150 };
  expect(preflightQuestion(findings(fields))?.split('\n')).toEqual([
    'Die Druckprüfung hat 10 Hinweise gefunden:',
    '',
    '• Buchtitel fehlt.',
    '• Autorname ist nicht ausgefüllt.',
    '• Ungültiges Buchformat.',
    '• Rückenbreite ist ungültig.',
    '• Beschnitt nur 0 mm (häufig werden mindestens 3 mm verlangt).',
    '• Export mit 150 dpi (für viele Druckereien sind 300 dpi erforderlich).',
    '• Rückseite · Überschrift: Abstand zur Schnittkante möglicherweise unter 5 mm.',
    '',
    'Trotzdem exportieren?',
  ]);
});
