import { existsSync } from 'node:fs';
import { expect, test } from 'vitest';
import { layerNames } from './defaults';
import { inputChanged } from './fields';
import { type Cover, completeCover, itemsOf } from './record';
import { applyTemplate, STANDARD_TEMPLATE, smallCopyOf, templates, templatesOf } from './templates';
import { displayText, setTextFromInspector } from './texts';

test('a stored record is completed without losing what the author has set', () => {
  const cover = completeCover({
    bleed: '5',
    accentColor: '#112233',
    elements: { title: { x: 10, locked: true, z: 3 }, unknown: {} },
    ornaments: [null, { id: 'o', locked: true, z: -2 }, { id: 'o', x: 'links' }],
  });
  expect(Object.keys(cover.elements)).toEqual(layerNames);
  expect(cover).toMatchObject({ bleed: 5, elements: { title: { x: 10, width: 82, locked: true, z: 3 } } });
  expect(cover.ornaments).toMatchObject([
    { id: 'o', type: 'divider-diamond', color: '#112233', visible: true, locked: true, z: -2 },
    { id: expect.stringMatching(/^orn-\d+-1$/), x: 50 },
  ]);
});

test('nothing of a hostile record can become an address, a style or a selector', () => {
  const cover = completeCover({
    image: 'data:image/png;base64,AAAA"),url("https://example.org/x',
    bgColor: 'url(https://example.org/x)',
    elements: { title: { zone: '"] *', align: 'left;top:0', z: '1;x', label: {} } },
    ornaments: [{ zone: 'oben', color: 'var(--x)' }],
  });
  expect(cover).toMatchObject({ image: '', bgColor: '#243142', ornaments: [{ zone: 'front', color: '#c7a45a' }] });
  expect(cover.elements.title).toMatchObject({ zone: 'front', align: 'center', z: 0, label: 'Vorderseite · Buchtitel' });
});

test('every template’s picture ships, with a small copy', () => {
  const pictures = templatesOf('all').flatMap(({ image }) => image ?? []);
  expect(new Set(pictures).size).toBe(19);
  expect(pictures.filter(image => smallCopyOf(image) === image || !existsSync(image) || !existsSync(smallCopyOf(image)))).toEqual([]);
});

test('a template brings its look and leaves the book’s data and the places alone', () => {
  const cover = completeCover({
    title: 'Siel',
    image: 'images/roman.png',
    imageZoom: 150,
    elements: { author: { visible: false, x: 20 } },
  });
  const apply = (id: string) => {
    applyTemplate(cover, templates.find(template => template.id === id)!);
    return cover.imageCrop;
  };
  expect(['roman-image', 'kids-image-2', 'thriller-dark'].map(apply)).toEqual([1.025, 1.065, 1]);
  expect(cover).toMatchObject({ title: 'Siel', image: '', imageZoom: 100, genre: 'Thriller', textAlign: 'left' });
  expect(cover.elements.author).toMatchObject({ visible: true, x: 20, align: 'center', font: 'Arial, sans-serif' });
  expect(cover.elements.spineAuthor.color).toBe('#f1eee6');
  applyTemplate(cover, STANDARD_TEMPLATE);
  expect([cover.font, itemsOf(cover).some(item => item.visible)]).toEqual(['Arial, sans-serif', false]);
});

test('colours and shadows that the author has set outlast the templates she tries, as long as they can be read', () => {
  const cover = completeCover({
    elements: {
      author: { color: '#ffe0c0', _customColor: true, readable: true, _customReadable: true },
      subtitle: { color: '#1c2b20', _customColor: true },
      title: { readable: true },
    },
  });
  const apply = (id: string) => applyTemplate(cover, templates.find(template => template.id === id)!);
  for (const id of ['thriller-image', 'fantasy-forest', 'thriller-dark']) apply(id);
  expect(cover.elements.author).toMatchObject({ color: '#ffe0c0', readable: true });
  expect(cover.elements.subtitle).toMatchObject({ color: '#ffffff', readable: false });
  expect(cover.elements.title).toMatchObject({ color: '#f1eee6', readable: true });
  apply('nonfiction-clean');
  expect(cover.elements.author).toMatchObject({ color: '#2f3a34', readable: false });
});

test('on a new ground each text can be read, what the author has coloured stays, and the old ground brings the old colours back', () => {
  const cover = completeCover({ series: 'Saga', elements: { author: { color: '#ffe0c0', _customColor: true } } });
  const coloursOf = () => Object.fromEntries(layerNames.map(name => [name, completeCover(cover).elements[name].color]));
  const before = coloursOf();
  inputChanged(cover, 'bgColor', '#ffffff');
  expect(coloursOf()).toEqual({
    ...before,
    ...Object.fromEntries(['spineTitle', 'spineAuthor', 'title', 'subtitle', 'series', 'genre'].map(name => [name, '#241d18'])),
  });
  inputChanged(cover, 'titleColor', '#f5e6c8');
  expect(coloursOf().title).toBe('#f5e6c8');
  inputChanged(cover, 'titleColor', before.title!);
  inputChanged(cover, 'bgColor', '#243142');
  expect(coloursOf()).toEqual(before);
  // A finished cover keeps what can be read, if only just.
  const finished = completeCover({ bgColor: '#b0b0b0', elements: { subtitle: { color: '#666666' }, author: { color: '#c0c0c0' } } });
  expect([finished.elements.subtitle.color, finished.elements.author.color]).toEqual(['#666666', '#241d18']);
});

test('a size that the author has set stays whatever else changes, and the program fits the rest', () => {
  const blurb = 'Als der Herbst kommt, kehrt sie in das Haus hinter dem Deich zurück. '.repeat(30);
  const sizesOf = (cover: Cover) => [cover.elements.blurb.size, cover.elements.price.size];
  const again = (cover: Cover) => completeCover({ ...cover, author: `${cover.author}a` });
  const set = { size: 15, _customSize: true };
  // The version before took what it had found for its own.
  const earlier = { ...set, x: 17, y: 96, _arranged: { x: 17, y: 96, size: 15 } };
  for (const price of [set, earlier]) {
    expect(sizesOf(again(again(completeCover({ blurb, price: '12 €', elements: { blurb: set, price } }))))).toEqual([15, 15]);
  }
  const fitted = completeCover({ blurb });
  expect(fitted.elements.blurb.size).toBeLessThan(12);
  expect(sizesOf(again(fitted))).toEqual(sizesOf(fitted));
  expect(completeCover({ ...fitted, blurb: 'Kurz.' }).elements.blurb.size).toBe(12);
});

test('a title gets smaller only where it meets other texts, and keeps the size that the author has set or dragged it with', () => {
  const long = 'Wenn Schwestern im Spätsommer heimlich Geschichten erzählen';
  const titleOf = (fields: object) => completeCover({ author: 'Käthe Sörensen', title: long, ...fields }).elements.title;
  expect(titleOf({ title: 'Das Licht am Siel' })).toMatchObject({ size: 46, y: 37 });
  const { size, _arranged } = titleOf({});
  expect(size).toBeLessThan(40);
  expect(titleOf({ elements: { title: { x: 50, y: 30, _arranged } } }).size).toBe(size);
  expect(titleOf({ elements: { title: { x: 50, y: 30 } } }).size).toBe(46);
  expect(titleOf({ titleSize: 50 }).size).toBe(50);
  expect(titleOf({ elements: { title: { size: 44, _customSize: true } } }).size).toBe(44);
  const cover = completeCover({ title: long });
  inputChanged(cover, 'titleSize', 46);
  expect(completeCover(cover).elements.title.size).toBe(46);
  inputChanged(cover, 'titlePosition', 'center');
  expect(completeCover(cover).elements.subtitle.y).toBeGreaterThan(70);
});

test('the titles of a series stay on one height of the spine, but for one that would meet the name', () => {
  const heightOf = (title: string, spineAuthor = {}) =>
    completeCover({ title, author: 'Marie-Luise Leutheusser', elements: { spineAuthor } }).elements.spineTitle.y;
  expect(['Ebbe', 'Das Licht am Siel'].map(title => heightOf(title))).toEqual([50, 50]);
  const long = 'Die unwahrscheinliche Reise des Herrn Grünwald';
  expect(heightOf(long)).toBeLessThan(49);
  expect(heightOf(long, { y: 12 })).toBeGreaterThan(51);
  expect(heightOf(long, { visible: false })).toBe(50);
});

test('fields of the form pull along what depends on them', () => {
  const cover = completeCover({ pageCount: 400, manualSpine: true, spineWidth: 33, elements: { blurb: { font: 'Garamond' } } });
  inputChanged(cover, 'formatPreset', 'a4');
  inputChanged(cover, 'trimWidth', 150);
  inputChanged(cover, 'manualSpine', false);
  inputChanged(cover, 'titlePosition', 'center');
  inputChanged(cover, 'textAlign', 'right');
  inputChanged(cover, 'font', 'Arial, sans-serif');
  expect(cover).toMatchObject({ formatPreset: 'custom', trimWidth: 150, trimHeight: 297, spineWidth: 20 });
  expect(cover.elements).toMatchObject({ title: { y: 50, align: 'right', font: 'Arial, sans-serif' }, blurb: { font: 'Garamond' } });
});

test.each([
  ['series', 'Die Saga · Band 2', { series: 'Die Saga' }, 'Die Saga · Band 2'],
  ['series', 'Saga · Band 23', { series: 'Saga', volume: '2' }, 'Saga · Band 2'],
  ['series', 'SBand 2', { series: 'S' }, 'S · Band 2'],
  ['genre', 'ROMAN', { genre: 'Roman' }, 'ROMAN'],
  ['genre', 'Krimi', { genre: 'Krimi' }, 'KRIMI'],
  ['isbn', 'isbn  978-3', { isbn: '978-3' }, 'ISBN 978-3'],
  ['spineTitle', '', { title: '' }, 'DEIN BUCHTITEL'],
] as const)('the inspector’s %s "%s" goes back without what was only shown', (layer, typed, fields, shown) => {
  const cover = completeCover({ title: 'Siel', series: 'Saga', volume: '2' });
  setTextFromInspector(cover, layer, typed);
  expect(cover).toMatchObject(fields);
  expect(displayText(cover, layer)).toBe(shown);
});
