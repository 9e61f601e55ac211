import { expect, test } from 'vitest';
import { completeCover } from '../design/record';
import { bitPattern, validISBN13 } from './barcode';
import { type ImageInfo, preflightQuestion, printFindings } from './findings';

const isbn = '978-3-16-148410-0';
const sharp = { width: 4404, height: 3000 };
const unused = { subtitle: { visible: false }, blurb: { visible: false }, imprint: { visible: false } };
const findings = ({ elements, ...fields }: { elements?: object; [field: string]: unknown }, picture: ImageInfo = sharp) =>
  printFindings(completeCover({ title: 'Siel', author: 'Anna', isbn, ...fields, elements: { ...unused, ...elements } }), picture);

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

test.each<[Record<string, unknown>, ImageInfo, string, string]>([
  [{ isbn: ' ' }, sharp, 'error', 'ISBN-13 ist ungültig.'],
  [{ isbn: '' }, sharp, 'warning', 'ISBN fehlt'],
  [{ elements: { isbn: { visible: false } } }, sharp, 'warning', 'Barcode-Ebene ist ausgeblendet'],
  [{ elements: { isbn: { rotate: 90 } } }, sharp, 'warning', 'nicht gedreht'],
  [{ elements: { isbn: { y: 93 } } }, sharp, 'warning', 'ISBN-Barcode: Abstand'],
  [{ elements: { subtitle: {}, blurb: {} } }, sharp, 'warning', 'Untertitel, Klappentext: Der Beispieltext'],
  [{ volume: '2' }, sharp, 'warning', 'Reihe: Abstand'],
  [{ pageCount: 60 }, sharp, 'warning', 'schmaler als 5 mm'],
  [{ imageZoom: 200 }, sharp, 'warning', '176 ppi (unter 300'],
  [{}, { error: 'beschädigt' }, 'error', 'beschädigt'],
  [{}, null, 'warning', 'Kein Covermotiv'],
])('%j with the picture %j is found, and nothing else', (fields, picture, severity, text) => {
  expect(findings(fields, picture).filter(each => each.severity !== 'ok')).toEqual([{ severity, text: expect.stringContaining(text) }]);
});

test('the question counts all findings and lists the first seven, judging the sizes as they were typed', () => {
  const fields = { title: ' ', author: '', trimWidth: 45, manualSpine: true, spineWidth: -1, bleed: 0, dpi: 150 };
  expect(preflightQuestion(findings(fields))?.split('\n')).toEqual([
    'Die Druckprüfung hat 12 Hinweis(e) gefunden:',
    '',
    '• Buchtitel fehlt.',
    '• Autorname ist nicht ausgefüllt.',
    '• Ungültiges Buchformat.',
    '• Rückenbreite ist ungültig.',
    '• Beschnitt nur 0 mm (häufig werden mindestens 3 mm verlangt).',
    '• Export mit 150 dpi (für viele Druckereien sind 300 dpi erforderlich).',
    '• backTagline: Abstand zur Schnittkante möglicherweise unter 5 mm.',
    '',
    'Trotzdem exportieren?',
  ]);
});
