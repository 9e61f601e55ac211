import { expect, test } from '../support/studio';
import { applyTemplate, isbn, openCoverStudio, openTab } from './desk';
import { watchTexts } from './drawn-texts';

const texts = { coverSubtitle: 'Ein Küstenkrimi', coverSeries: 'Hauke Harms ermittelt', coverPrice: '16,00 €', coverIsbn: isbn };

test('a long title or name lies over no other text, and nothing of it is missing', async ({ studio }) => {
  await openCoverStudio(studio);
  await studio.evaluate(watchTexts);
  for (const [id, text] of Object.entries(texts)) await studio.locator(`#${id}`).fill(text);
  const [short, long] = ['Käthe Sörensen', 'Marie-Luise Leutheusser-Schnarrenberger'];
  const found: string[] = [];
  for (const [template, position, title, author] of [
    ['fantasy-gold', 'top', 'Das Schweigen der Marschen', short],
    ['thriller-dark', 'center', 'Donaudampfschifffahrtsgesellschaft', long],
    ['roman-image', 'top', 'Wenn Schwestern im Spätsommer heimlich Geschichten erzählen', long],
    ['romance-soft', 'center', 'Der stille See', short],
    ['romance-soft', 'top', 'Unvergessliche Familiengeschichten zwischen Schwarzwaldtannen, Nordseedünen und Großstadtgeheimnissen', short],
  ] as const) {
    await applyTemplate(studio, template);
    await studio.locator('#coverTitle').fill(title);
    await studio.locator('#coverAuthor').fill(author);
    await openTab(studio, 'design');
    await studio.locator('#coverTitlePosition').selectOption(position);
    await openTab(studio, 'data');
    await studio.evaluate(() => window.TintenkateCoverStudio!.renderThumbnail());
    found.push(...(await studio.evaluate(expected => window.faultsOfTexts(expected), [title, author])));
  }
  expect(found).toEqual([]);
});
