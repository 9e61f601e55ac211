/*
 * Fills the cover form with German texts and checks that the drawn cover keeps them apart,
 * complete and legible. The first helper hooks a watcher into the page before it types, and the
 * second renders the thumbnail and then asks the page for the faults seen while drawing. The tests
 * vary template, title, author, thickness, ground and picture between those renderings, and an
 * empty list of faults means success.
 */
import type { Page } from '@playwright/test';
import { expect, openStudio, test } from '../support/studio';
import { applyTemplate, coverOf, isbn, openCoverStudio, openTab } from './desk';
import { watchTexts } from './drawn-texts';

const [short, long] = ['Käthe Sörensen', 'Marie-Luise Leutheusser-Schnarrenberger'];
/**
 * The keys double as the ids of the input fields: typeTexts turns coverTitle into #coverTitle, so
 * a renamed key no longer finds its field. The blurb is 63 characters repeated 15 times, about 945
 * in total.
 */
const texts = {
  coverTitle: 'Der stille See',
  coverSubtitle: 'Ein Küstenkrimi',
  coverAuthor: short,
  coverSeries: 'Hauke Harms ermittelt',
  coverBlurb: 'Seit dreißig Jahren schweigt das Dorf über jene Nacht am Siel. '.repeat(15),
  coverPrice: '16,00 €',
  coverIsbn: isbn,
};

async function typeTexts(page: Page) {
  await openCoverStudio(page);
  await page.evaluate(watchTexts);
  for (const [id, text] of Object.entries(texts)) await page.locator(`#${id}`).fill(text);
}

/** What nobody should find in the drawn picture. */
async function faultsOf(page: Page, title: string = texts.coverTitle, author = short) {
  // Rendering comes first, so that the faults are asked of a picture with the current texts and
  // not of an earlier one.
  await page.evaluate(() => window.TintenkateCoverStudio!.renderThumbnail());
  return page.evaluate(expected => window.faultsOfTexts(expected), [title, author]);
}

test('a long title, name or blurb lies over no other text, and all of it is there and can be read', async ({ studio }) => {
  await typeTexts(studio);
  // Faults are gathered over the whole loop and compared once at the end, so a failure lists the
  // broken templates together, with their names in front.
  const found: string[] = [];
  for (const [template, position, title, author] of [
    ['fantasy-gold', 'top', 'Das Schweigen der Marschen', short],
    ['thriller-dark', 'center', 'Donaudampfschifffahrtsgesellschaft', long],
    ['kids-image', 'top', 'Wenn Schwestern im Spätsommer heimlich Geschichten erzählen', long],
    ['nonfiction-image-1', 'top', 'Nebel', short],
    ['romance-soft', 'center', 'Der stille See', short],
    ['romance-soft', 'top', 'Unvergessliche Familiengeschichten zwischen Schwarzwaldtannen, Nordseedünen und Großstadtgeheimnissen', short],
  ] as const) {
    await applyTemplate(studio, template);
    await studio.locator('#coverTitle').fill(title);
    await studio.locator('#coverAuthor').fill(author);
    await openTab(studio, 'design');
    await studio.locator('#coverTitlePosition').selectOption(position);
    // Back to the data tab, because the next round fills title and author again.
    await openTab(studio, 'data');
    found.push(...(await faultsOf(studio, title, author)).map(fault => `${template}: ${fault}`));
  }
  // The picture of a thick book is larger, and the lines at its foot lay on mushrooms.
  await applyTemplate(studio, 'kids-image-2');
  await openTab(studio, 'layout');
  await studio.locator('#coverPageCount').fill('700');
  // The title is read back from the field; the author falls back to the short name, which the last
  // round of the loop had filled in.
  found.push(...(await faultsOf(studio, await studio.locator('#coverTitle').inputValue())));
  expect(found).toEqual([]);

  // It would run on over a pale evening sky.
  await applyTemplate(studio, 'romance-image');
  expect((await coverOf(studio)).elements.blurb!.size).toBeLessThan(11);
});

test('all texts can be read on a new ground or a pale picture, and get their own colours back with the old one', async ({ studio }) => {
  await typeTexts(studio);
  await applyTemplate(studio, 'romance-soft');
  // The double negation turns a missing flag into false, so undefined and false count as equal
  // when the lists are compared.
  const coloursOf = async () => Object.values((await coverOf(studio)).elements).map(({ color, readable }) => [color, !!readable]);
  const before = await coloursOf();
  await openTab(studio, 'design');
  const paint = async (front: string, back: string) => {
    await studio.locator('#coverBgColor').fill(front);
    await studio.locator('#coverBackColor').fill(back);
  };
  await paint('#ffffff', '#ffffff');
  expect(await faultsOf(studio)).toEqual([]);
  // This pair has to be the ground on which the colours in before were read; if the template gets
  // other colours, change it here too.
  await paint('#876363', '#77595d');
  expect(await coloursOf()).toEqual(before);

  const placeOfBlurb = async () => {
    const { y, size } = (await coverOf(studio)).elements.blurb!;
    return [y, size];
  };
  await openTab(studio, 'data');
  // A short blurb, whose height and size are noted before the picture arrives and must be the same
  // under it.
  await studio.locator('#coverBlurb').fill('Seit dreißig Jahren schweigt das Dorf.');
  const place = await placeOfBlurb();
  await openTab(studio, 'image');
  const white = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAIAAACQd1PeAAAADElEQVR4nGP4//8/AAX+Av4N70a4AAAAAElFTkSuQmCC';
  const picture = { name: 'weiß.png', mimeType: 'image/png', buffer: Buffer.from(white, 'base64') };
  await studio.locator('#coverImageInput').setInputFiles(picture);
  await expect(studio.locator('#coverImageLayer')).toBeVisible();
  expect(await faultsOf(studio)).toEqual([]);
  expect(await placeOfBlurb()).toEqual(place);
  await openStudio(studio);
  await openCoverStudio(studio);
  await openTab(studio, 'image');
  await studio.locator('#coverRemoveImageBtn').click();
  await expect.poll(coloursOf).toEqual(before);
});
