import { openWork } from '../support/library';
import { longBook } from '../support/long-book';
import { expect, openStudio, test } from '../support/studio';
import { answer, dismiss, drag, refuseKeys, sheet, standInModel, stored } from './planning';

const marcus = '#node_denkbrettBoard_c_1';
const castle = '#node_denkbrettBoard_we_1';

test('a figure is made, described key by key, related and deleted, and the store follows every step', async ({ studio: page }) => {
  await openWork(page, 'a', '<p>Text</p>');
  await page.click('#codexNavBtn');
  await expect(page.locator('#denkbrettSvg .relation-label')).toHaveText('Ermittelt in');
  await page.click('#addCharacterBtn');
  await answer(page, ' <i>Ilse</i> ');
  await expect(page.locator('#modalCharName')).toHaveText('<i>Ilse</i>');
  await expect(page.locator('#editCharAge')).toHaveValue('');
  await page.click('[data-chartab=psyche]');
  await page.locator('#editCharFears').pressSequentially('die Flut');
  await page.click('[data-chartab=basis]');
  await page.fill('#editCharName', '');
  await expect(page.locator('#editCharName')).toHaveValue('');
  await expect(page.locator('#denkbrettBoard .char-node-title').nth(1)).toHaveText('👤 Figur');
  expect((await stored(page, 'codex.a')).chars[1]).toMatchObject({ name: 'Figur', role: 'Nebenfigur', psychology: { fears: 'die Flut' } });

  await page.click('[data-chartab=beziehungen]');
  await page.click('#btnModalAddRel');
  await answer(page, 'MARCUS');
  await answer(page, ' ');
  const relations = page.locator('#charRelationsList .tk-row');
  await expect(relations).toHaveText([/Marcus \(Verbunden mit\)/]);
  for (const label of ['Feind von', 'Feind von']) {
    await page.click('[data-chartab=beziehungen]');
    await page.click('#btnModalAddRel');
    await answer(page, 'Marcus');
    await answer(page, label);
  }
  await page.click('[data-chartab=beziehungen]');
  await relations.last().getByTitle('Löschen').click();
  await expect(relations).toHaveText([/Verbunden mit/, /Feind von/]);
  await page.click('#deleteCharModalBtn');
  await page.click('#uConfirmBtn');
  await expect(page.locator('#charDetailModal')).toBeHidden();
  expect(await stored(page, 'codex.a')).toMatchObject({ chars: [{ id: 'c_1' }], relations: [{ label: 'Ermittelt in' }] });

  await page.click('[data-codexmode=world]');
  await page.click('[data-cat=place]');
  await page.fill('#worldSearchInput', 'KLIPPEN');
  await page.click('.world-entity-item');
  await page.selectOption('#editWorldCategory', 'faction');
  await expect(page.locator('#worldEntitiesList')).toContainText('Keine Einträge gefunden.');
  // Only a sign above the words is large.
  await expect(page.getByText('Keine Einträge gefunden.')).toHaveCSS('font-size', '14px');
  await page.click('#insertWorldToTextBtn');
  await expect(sheet(page)).toContainText('Feuchtes Moos und Meersalz. Fahles Mondlicht');
  await page.click('#createWorldEntityBtn');
  await answer(page, 'Sielhaus');
  await expect(page.locator('.world-entity-name')).toHaveText(['🛡️ Schloss Ravencrest', '🏰 Sielhaus']);
});

test('a form never claims to be saved while the store refuses, and loses nothing of what was typed meanwhile', async ({ studio: page }) => {
  await openWork(page, 'a', '<p>Text</p>');
  await page.click('#codexNavBtn');
  await page.click(marcus);
  await refuseKeys(page, 'tintenkate.codex.');
  await page.fill('#editCharJob', 'Pegelwart');
  await dismiss(page, 'Nicht gespeichert');
  await expect(page.locator('#charSaveIndicator')).toHaveText('⚠️ Nicht gespeichert');
  await page.click('#closeCharModalBtn');
  await refuseKeys(page, '');
  await page.click(marcus);
  await page.fill('#editCharAge', '40');
  await expect(page.locator('#charSaveIndicator')).toHaveText('✓ Automatisch gespeichert');
  expect((await stored(page, 'codex.a')).chars[0]).toMatchObject({ job: 'Pegelwart', age: '40' });
});

for (const zoom of [1, 1.5]) {
  test(`cards and dock follow the mouse at ${zoom * 100} % and lie there again after a restart`, async ({ studio: page }) => {
    await openWork(page, 'a', '<p>Text</p>');
    await page.evaluate(zoom => window.TintenkateLayout!.setZoom(zoom), zoom);
    await page.click('#codexNavBtn');
    await drag(page, page.locator(marcus), 3, 0);
    await page.click('#closeCharModalBtn');
    await drag(page, page.locator(marcus), -200, 120 * zoom);
    await expect(page.locator('#charDetailModal')).toBeHidden();
    expect((await stored(page, 'codex.a')).chars[0]).toMatchObject({ x: 0, y: 150 });
    // Both at once: the board may be drawn anew at any time.
    const distance = () =>
      page.evaluate(marcus => {
        const [card, line] = [marcus, '#denkbrettSvg .relation-line'].map(each => document.querySelector(each)!.getBoundingClientRect());
        return Math.abs(line!.left - card!.x - card!.width / 2) + Math.abs(line!.bottom - card!.y - card!.height / 2);
      }, marcus);
    await expect.poll(distance).toBeLessThan(3);

    await page.click('#pinDenkbrettBtn');
    const home = (await page.locator('#pinnedDenkbrettDock').boundingBox())!;
    expect(home.x + home.width).toBeLessThan((await page.locator('#pagesStack .paper').boundingBox())!.x);
    await drag(page, page.locator('#pinnedDenkbrettDock .pinned-dock-head b'), 100, 60);
    const place = { x: expect.closeTo(home.x + 100, 0), y: expect.closeTo(home.y + 60, 0) };
    expect(await page.locator('#pinnedDenkbrettDock').boundingBox()).toMatchObject(place);
    await drag(page, page.locator('#node_pinnedDenkbrettBoard_we_1'), 30 * zoom, 0);
    await expect(page.locator(castle)).toHaveCSS('left', '190px');
    await page.click('#topbarZenBtn');
    await expect(page.locator('#pinnedDenkbrettDock')).toBeHidden();
    await page.keyboard.press('Escape');
    await expect(page.locator('#node_pinnedDenkbrettBoard_we_1')).toBeVisible();

    await openStudio(page);
    await page.click('#codexNavBtn');
    await expect(page.locator(marcus)).toHaveCSS('top', '150px');
    await page.click('#pinDenkbrettBtn');
    expect(await page.locator('#pinnedDenkbrettDock').boundingBox()).toMatchObject(place);
  });
}

test('in a small window with large controls the buttons of the dock stay within reach', async ({ studio: page }) => {
  await page.setViewportSize({ width: 1366, height: 768 });
  await page.evaluate(() => window.TintenkateLayout!.setZoom(1.8));
  await page.click('#codexNavBtn');
  await page.click('#pinDenkbrettBtn');
  await expect(page.locator('#pinnedAddCharBtn')).toBeInViewport({ ratio: 1 });
});

test('connecting a related pair renames its one relation, and an emptied line is deleted', async ({ studio: page }) => {
  await openWork(page, 'a', '<p>Text</p>');
  await page.click('#codexNavBtn');
  await page.click('#connectCharsBtn');
  await page.click(castle);
  await expect(page.locator('#connectCharsBtn')).toContainText('1: Schloss Ravencrest');
  await page.click(castle);
  await dismiss(page, 'nicht mit sich selbst');
  await page.click(marcus);
  await expect(page.locator('#uPromptInput')).toHaveValue('Ermittelt in');
  await answer(page, 'Erbt');
  await expect(page.locator('#connectCharsBtn')).toHaveText('🔗 2 Objekte auf dem Brett verbinden');
  expect((await stored(page, 'codex.a')).relations).toEqual([{ from: 'c_1', to: 'we_1', label: 'Erbt' }]);
  await page.click('#denkbrettSvg .relation-label');
  await answer(page, '');
  await expect(page.locator('.relation-group')).toHaveCount(0);
  expect((await stored(page, 'codex.a')).relations).toEqual([]);
});

test('an emptied line on the board takes no other relation of its pair along', async ({ studio: page }) => {
  await openWork(page, 'a', '<p>Text</p>');
  await page.click('#codexNavBtn');
  await page.click(marcus);
  // Two that say the same are one line to the author.
  for (const label of ['Erbt', 'Meidet', 'Meidet']) {
    await page.click('[data-chartab=beziehungen]');
    await page.click('#btnModalAddRel');
    await answer(page, 'Schloss Ravencrest');
    await answer(page, label);
  }
  await page.click('#closeCharModalBtn');
  const labels = page.locator('#denkbrettSvg .relation-label');
  await labels.getByText('Meidet').last().click();
  await answer(page, '');
  await expect(labels).toHaveText(['Ermittelt in', 'Erbt']);
  await page.click('#connectCharsBtn');
  await page.click(castle);
  await page.click(marcus);
  await expect(page.locator('#uPromptInput')).toHaveValue('Ermittelt in');
  await answer(page, '');
  await expect(labels).toHaveText(['Erbt']);
  expect((await stored(page, 'codex.a')).relations).toEqual([{ from: 'c_1', to: 'we_1', label: 'Erbt' }]);
});

test('a model adds to the codex and erases nothing of the author’s', async ({ studio: page }) => {
  await openWork(page, 'a', '<p>Text</p>');
  const reply = await standInModel(page);
  await page.click('#codexNavBtn');
  await page.click(castle);
  await page.click('#btnAiGenerateWorld');
  await page.getByRole('button', { name: 'Meine Texte ersetzen' }).click();
  await page.fill('#editWorldDesc', 'Meine Burg');
  const invented = 'Gern:\n```json\n{"desc": "Eine Ruine", "smell": ["Teer", "Tang"], "history": "", "leader": "Ich"}\n```';
  expect(await reply(invented)).toMatchObject({ task: 'codex' });
  await dismiss(page, 'Worldbuilding für „Schloss Ravencrest“: Die KI hat 1 von 8 Feldern');
  expect((await stored(page, 'codex.a')).worldEntities[0]).toMatchObject({
    desc: 'Meine Burg',
    senses: { smell: 'Teer, Tang', sound: 'Tosende Brandung und Wind' },
    history: 'Erbaut im 14. Jahrhundert.',
    leader: 'Lord Alistair',
  });
  // All fields are written by now, so without her leave there is nothing to ask for.
  await page.click('#btnAiGenerateWorld');
  await page.getByRole('button', { name: 'Nur leere Felder füllen' }).click();
  await expect(page.locator('#btnAiGenerateWorld')).toBeEnabled();
  await page.click('#btnAiGenerateWorld');
  await page.getByRole('button', { name: 'Meine Texte ersetzen' }).click();
  await page.click('#deleteWorldEntityBtn');
  await page.click('#uConfirmBtn');
  await reply('{"desc": "Zu spät"}');
  await expect(page.locator('#btnAiGenerateWorld')).toBeEnabled();
  await expect(page.locator('#universalAlertModal')).toBeHidden();

  await page.click(marcus);
  await page.click('#btnAiGenerateProfile');
  await page.click('[data-chartab=aussehen]');
  await page.fill('#editCharBuild', 'klein');
  await reply('{"build": "riesig", "hairEyes": "grau", "name": "Egon"}');
  await dismiss(page, 'ein leeres Feld');
  await expect(page.locator('#editCharHairEyes')).toHaveValue('grau');
  expect((await stored(page, 'codex.a')).chars[0]).toMatchObject({ name: 'Marcus', appearance: { build: 'klein', hairEyes: 'grau' } });
  await page.click('#closeCharModalBtn');

  await page.selectOption('#verhoerCharSelect', 'c_1');
  await page.fill('#verhoerInput', 'Wo warst du?');
  await page.click('#verhoerSendBtn');
  expect((await reply(new Error('Kein Modell'))).system).toContain('"Marcus" (Hauptfigur / Detektiv)');
  await expect(page.locator('#verhoerAnswerText')).toHaveText('Fehler: Kein Modell');
  await page.click('#verhoerSendBtn');
  expect((await reply(' Am Siel. ')).prompt).toBe('Wo warst du?');
  await expect(page.locator('#verhoerAnswerWrap')).toHaveText('Marcus:Am Siel.');
});

test('names are counted in the whole book, not in the open chapter', async ({ studio: page }) => {
  await openWork(page, 'a', `${longBook()}<p>Marcus, MARCUS und die Marcuskirche.</p>`);
  await page.click('#codexNavBtn');
  await page.click('#calcMatrixBtn');
  await expect(page.locator('.matrix-bar-row')).toHaveText('Marcus2x');
});
