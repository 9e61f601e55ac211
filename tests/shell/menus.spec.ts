import { addWork } from '../support/library';
import { expect, letTimePass, test } from '../support/studio';

const panels = '.menu-dropdown-panel:visible';

test('one menu at a time: it closes by its button, a click beside it, Escape and use, not by a click on a mere hint', async ({
  studio,
}) => {
  await studio.click('#pagesStack .ProseMirror');
  await studio.click('#fileMenuBtn');
  await studio.click('#viewMenuBtn');
  await expect(studio.locator(panels)).toHaveAttribute('id', 'viewDropdownMenu');
  await studio.click('#viewMenuBtn');
  await expect(studio.locator(panels)).toHaveCount(0);
  await expect(studio.locator('#pagesStack .ProseMirror')).toBeFocused();

  await studio.click('#helpMenuBtn');
  await studio.click('#helpDropdownMenu .menu-entry-info');
  await expect(studio.locator(panels)).toHaveCount(1);
  await studio.click('.sidebar .studio-title');
  await expect(studio.locator(panels)).toHaveCount(0);

  await studio.click('[data-ribbon-tab=insert]');
  await studio.click('#gotoMenuBtn');
  await studio.keyboard.press('Escape');
  await expect(studio.locator(panels)).toHaveCount(0);
  await expect(studio.locator('.ribbon')).toHaveClass(/ribbon-open/);
});

test('the arrow keys lead through all menus and their submenus', async ({ studio }) => {
  await studio.focus('#fileMenuBtn');
  for (const [key, focused] of [
    ['ArrowRight', '#viewMenuBtn'],
    ['ArrowDown', '#menuViewWriting'],
    ['ArrowUp', '#viewDropdownMenu .submenu-trigger >> nth=-1'],
    ['ArrowRight', '[data-bookmark-color=auto]'],
    ['ArrowLeft', '#viewDropdownMenu .submenu-trigger >> nth=-1'],
    ['ArrowLeft', '#fileMenuBtn'],
  ] as const) {
    await studio.keyboard.press(key);
    await expect(studio.locator(focused)).toBeFocused();
  }
  await expect(studio.locator(panels)).toHaveAttribute('id', 'fileDropdownMenu');
});

test('an entry finds its deed at the moment of use and can’t be chosen while its room is missing', async ({ studio }) => {
  await studio.evaluate(() => {
    window.openTensionCurve = undefined;
  });
  await studio.click('#extrasMenuBtn');
  await expect(studio.locator('#menuExtraTension')).toBeDisabled();
  await studio.keyboard.press('Escape');
  await studio.evaluate(() => {
    window.openTensionCurve = () => document.body.setAttribute('data-used', 'ja');
  });
  await studio.click('#extrasMenuBtn');
  await studio.click('#menuExtraTension');
  await expect(studio.locator('body')).toHaveAttribute('data-used', 'ja');
  await expect(studio.locator(panels)).toHaveCount(0);
});

test('theme and bookmark colour are chosen in submenus that no low window cuts off; only the bookmark colour lasts', async ({ studio }) => {
  await studio.setViewportSize({ width: 1024, height: 700 });
  await studio.evaluate(() => window.TintenkateLayout!.setZoom(1.8));
  const choose = async (opener: string, option: string) => {
    await studio.click('#viewMenuBtn');
    await studio.locator('.submenu-trigger', { hasText: opener }).click();
    const entry = studio.locator(option);
    const box = (await entry.boundingBox())!;
    expect(box.x >= 0 && box.y >= 0 && box.x + box.width <= 1024 && box.y + box.height <= 700).toBe(true);
    await entry.click();
  };
  await choose('Lesezeichenfarbe', '.bookmark-color-opt[data-bookmark-color=rainy]');
  await choose('Design & Stimmung', '.theme-opt[data-theme=inkblue]');
  await expect(studio.locator('body')).toHaveClass(/theme-inkblue/);
  await studio.reload();
  await expect(studio.locator('body')).toHaveAttribute('data-bookmark-color', 'rainy');
  await expect(studio.locator('body')).not.toHaveClass(/theme-/);
});

test('the X-ray colours the text without becoming part of it', async ({ studio }) => {
  const html = await studio.evaluate(() => {
    const { commands } = window.EditorBridge!.getEditor()!;
    commands.setContent(`<p>Er sagte: „Komm <strong>mal</strong> her“.</p><p>${'Wort '.repeat(26)}.</p>`);
    return window.EditorBridge!.getHTML();
  });
  const marks = (kind: string) => studio.locator(`.page-editor .xray-${kind}`);
  await studio.click('#viewMenuBtn');
  await studio.click('#menuViewXray');
  expect((await marks('dialog').allTextContents()).join('')).toBe('„Komm mal her“');
  await expect(marks('filler')).toHaveText('mal');
  await expect(marks('longsentence').first()).toHaveAttribute('title', 'Bandwurmsatz: 26 Wörter');
  // Another tool that works on the same sheet.
  await studio.evaluate(() => window.EditorBridge!.getEditor()!.view.setProps({ plugins: [new window.EditorKit!.Plugin({})] }));
  await studio.click('.page-editor p >> nth=0');
  await studio.keyboard.press('End');
  await studio.keyboard.type(' Ja doch');
  await expect(marks('filler')).toHaveText(['mal', 'Ja', 'doch']);
  await studio.click('.xray-legend-bar button');
  await expect(studio.locator('[class*=xray-]:visible')).toHaveCount(0);
  expect(await studio.evaluate(() => window.EditorBridge!.getHTML())).toBe(html.replace('her“.', 'her“. Ja doch'));
});

test('in typewriter mode the written line keeps its height in the window', async ({ studio }) => {
  await studio.evaluate(() => window.EditorBridge!.getEditor()!.commands.setContent('<p>Zeile</p>'.repeat(120)));
  await studio.click('#viewMenuBtn');
  await studio.click('#menuViewTypewriter');
  const caret = () =>
    studio.evaluate(() => {
      const { view } = window.EditorBridge!.getEditor()!;
      return view.coordsAtPos(view.state.selection.head).top;
    });
  await studio.locator('#pagesStack p').nth(60).click();
  await studio.keyboard.press('End');
  await letTimePass(studio, 400);
  const height = await caret();
  for (let line = 0; line < 12; line++) await studio.keyboard.press('Enter');
  await expect.poll(async () => Math.abs((await caret()) - height)).toBeLessThan(36);
  await studio.click('#viewMenuBtn');
  await expect(studio.locator('#typewriterStatusPill')).toHaveText('An');
});

test('who presses a button while writing goes on writing', async ({ studio }) => {
  const sheet = studio.locator('#pagesStack .page-editor');
  await sheet.click();
  await studio.keyboard.press('Control+End');
  for (const control of [
    '#saveBtn',
    '#lektorNavBtn',
    '[data-act=bigger]',
    '[data-ribbon-tab=layout]',
    '#toggleHyphenBtn',
    '.kt-sidebar-tab',
    '.kt-sidebar-tab',
    '#novelNavBtn',
    '#novelTabBtnStatus',
    '[data-chapfilter=review]',
  ]) {
    await studio.click(control);
    await studio.keyboard.type('x');
  }
  await expect(sheet).toContainText('xxxxxxxxxx');

  await sheet.press('Control+a');
  await studio.click('#novelTabBtnGenerator');
  await studio.keyboard.type('x');
  await expect(sheet, 'a selection out of mind is not replaced').toContainText('xxxxxxxxxx');
});

test('after a click beside the page the next key writes what it says, and whoever reads elsewhere still pages with the blank', async ({
  studio,
}) => {
  const open = (html: string) => studio.evaluate(html => void window.EditorBridge!.getEditor()!.commands.setContent(html), html);
  const html = () => studio.evaluate(() => window.EditorBridge!.getHTML());
  const clickBeside = async () => {
    await studio.mouse.click(400, 600);
    await expect(studio.locator('body')).toBeFocused();
  };
  const sheet = studio.locator('#pagesStack .page-editor');
  await open('<p>Es regnete.</p>');
  await sheet.press('Control+Home');
  await letTimePass(studio, 0);
  // On a busy machine the click comes before the editor has heard where the key has put the caret.
  await studio.evaluate(() => {
    const holdBack = (event: Event) => event.isTrusted && event.stopImmediatePropagation();
    addEventListener('selectionchange', holdBack, true);
    addEventListener('mouseup', () => removeEventListener('selectionchange', holdBack, true), { once: true });
  });
  await sheet.press('Control+End');
  await clickBeside();
  await studio.keyboard.type(' Und dann.');
  await clickBeside();
  await studio.keyboard.press('Enter');
  await studio.keyboard.type('Sie');
  await clickBeside();
  await studio.keyboard.press('Shift+Enter');
  await studio.keyboard.type('ging.');
  expect(await html()).toBe('<p>Es regnete. Und dann.</p><p>Sie<br>ging.</p>');

  const long = '<p>Zeile</p>'.repeat(200);
  await open(long);
  await sheet.press('Control+Home');
  await studio.evaluate(() => scrollTo({ top: 3000, behavior: 'instant' }));
  await clickBeside();
  await studio.keyboard.press('Space');
  await expect.poll(() => studio.evaluate(() => scrollY)).toBeGreaterThan(3000);
  expect(await html()).toBe(long);

  // A button that was pressed takes both keys itself.
  await studio.click('#novelNavBtn');
  await studio.click('#novelTabBtnStatus');
  for (const key of ['Enter', 'Space']) await studio.keyboard.press(key);
  expect(await html()).toBe(long);
});

test('after a click in a panel Enter tears no sentence and the blank pages what doesn’t fit; after one on the desk both write', async ({
  studio,
}) => {
  const sheet = studio.locator('#pagesStack .page-editor');
  const panel = studio.locator('.right-panel');
  const first = () => sheet.locator('p').first();
  await addWork(studio, { id: 'ebbe', title: 'Ebbe' });
  await studio.evaluate(
    () => void window.EditorBridge!.getEditor()!.commands.setContent(`<p>Es regnete lange</p>${'<p>Zeile</p>'.repeat(99)}`),
  );
  await sheet.press('Control+Home');
  for (const _ of 'Es regnete lan') await studio.keyboard.press('ArrowRight');
  await studio.click('#worksNavBtn');
  await studio.click('#worksSidePanel :text-is("Ebbe")');
  await studio.keyboard.press('Enter');
  await studio.click('#kofferraumToggleBtn');
  await studio.click('#kofferraumDrawer h2');
  await studio.keyboard.press('Enter');
  await studio.click('#kofferraumToggleBtn');

  await studio.click('#lektorNavBtn');
  await studio.click('#lektorSidePanel h2');
  await studio.keyboard.press('Space');
  await expect.poll(() => panel.evaluate(box => box.scrollTop)).toBeGreaterThan(0);
  await panel.evaluate(box => box.scrollTo({ top: box.scrollHeight, behavior: 'instant' }));
  await studio.keyboard.press('Space');
  await letTimePass(studio, 300);
  expect(await studio.evaluate(() => scrollY), 'the book stays where it was').toBe(0);
  await expect(first()).toHaveText('Es regnete lange');

  await studio.click('#worksNavBtn');
  await studio.locator('#worksSidePanel').evaluate(works => {
    const panel = works.closest('.right-panel')!;
    for (let height = works.clientHeight; panel.scrollHeight === panel.clientHeight; height += 4) works.style.height = `${height}px`;
  });
  await studio.click('#worksSidePanel h2');
  await studio.keyboard.press('Space');
  await expect(first(), 'this panel lacks a few pixels, which are nothing to page').toHaveText('Es regnete lan ge');
  await studio.mouse.click(1500, 500);
  await studio.keyboard.press('Enter');
  await expect(first()).toHaveText('Es regnete lan');
});

test('the sentence after a click in a panel that scrolls gets its blank, once, and who pages there gets none', async ({ studio }) => {
  const sheet = studio.locator('#pagesStack .page-editor');
  const type = async (keys: string) => {
    await studio.locator('.right-panel').evaluate(panel => panel.scrollTo({ top: 0, behavior: 'instant' }));
    await studio.click('#lektorSidePanel h2');
    await studio.keyboard.type(keys);
  };
  await studio.evaluate(() => void window.EditorBridge!.getEditor()!.commands.setContent('<p>Es regnete.</p>'));
  await sheet.press('Control+End');
  await studio.click('#lektorNavBtn');
  await type(' Und dann');
  await expect(sheet).toHaveText('Es regnete. Und dann');
  await sheet.press('Space');
  await type(' kam');
  await type(' ');
  await letTimePass(studio, 1100);
  await studio.keyboard.type('!');
  await expect(sheet).toHaveText('Es regnete. Und dann kam!');
  await sheet.press('Enter');
  await type(' Sie');
  await expect(sheet.locator('p')).toHaveText(['Es regnete. Und dann kam!', /^Sie$/]);
});

test('who has opened a list of the bars with the mouse goes on writing, whether she has chosen or only looked; who came by keys stays in it', async ({
  studio,
}) => {
  const sheet = studio.locator('#pagesStack .page-editor');
  const format = studio.locator('#layoutPageSize');
  await studio.evaluate(() => void window.EditorBridge!.getEditor()!.commands.setContent('<p>Abend.</p>'));
  await sheet.press('Control+End');
  await studio.click('[data-ribbon-tab=layout]');
  const before = await format.inputValue();
  await format.click();
  for (const key of ['ArrowDown', 'Enter']) await studio.keyboard.press(key);
  await expect(format).not.toHaveValue(before);
  const chosen = await format.inputValue();
  await studio.keyboard.type(' Der Regen fiel.');
  await expect(sheet).toHaveText('Abend. Der Regen fiel.');
  for (const list of ['#layoutPageSize', '#layoutLineHeight', '#quickToolSelect']) {
    await studio.click(list);
    await studio.keyboard.press('Escape');
    await studio.keyboard.type(' Da');
    await studio.click(list);
    await studio.keyboard.press('Escape');
    await studio.keyboard.press('Enter');
  }
  // Enter only leaves a list.
  await expect(sheet.locator('p')).toHaveText(['Abend. Der Regen fiel. Da Da Da']);
  await expect(sheet).toBeFocused();
  await expect(format).toHaveValue(chosen);

  for (const key of ['ArrowLeft', 'End', 'ArrowLeft', 'Home']) {
    await format.click();
    for (const each of ['Escape', key]) await studio.keyboard.press(each);
    await studio.keyboard.type('x');
  }
  await expect(sheet).toHaveText('xAbend. Der Regen fiel. Da Da Dxaxx');
  await expect(format).toHaveValue(chosen);

  // Who has opened the list by a key stays in it, and so does who has come by keys.
  await format.click();
  for (const key of ['Escape', 'Alt+ArrowDown', 'ArrowUp', 'Enter']) await studio.keyboard.press(key);
  await expect(format).toHaveValue(before);
  await studio.keyboard.press('ArrowDown');
  await expect(format).toHaveValue(chosen);
  await sheet.focus();
  await format.focus();
  await studio.keyboard.press('ArrowUp');
  await expect(format).toHaveValue(before);
  await studio.keyboard.type('D');
  await expect(format).not.toHaveValue(before);
  await expect(format).toBeFocused();
});

test('the sentence after a look into a list of the bars replaces no selected passage, also beside an open panel', async ({ studio }) => {
  const sheet = studio.locator('#pagesStack .page-editor');
  const format = studio.locator('#layoutPageSize');
  const choose = async (list: string) => {
    await studio.click(list);
    for (const key of ['ArrowDown', 'Enter']) await studio.keyboard.press(key);
  };
  await studio.evaluate(() => void window.EditorBridge!.getEditor()!.commands.setContent('<p>Abend.</p>'));
  await studio.click('[data-ribbon-tab=layout]');
  await sheet.press('Control+a');
  await choose('#layoutPageSize');
  const chosen = await format.inputValue();
  await studio.keyboard.type(' Der Regen fiel.');
  await sheet.press('Control+a');
  await studio.click('#layoutLineHeight');
  await studio.keyboard.press('Escape');
  await studio.keyboard.type(' Der Wind kam.');

  // Here the sheet makes room for the panel, though the window counts as narrow.
  await studio.setViewportSize({ width: 1093, height: 700 });
  await studio.click('#dramaNavBtn');
  await studio.click('#layoutPageSize');
  await studio.keyboard.press('Escape');
  await studio.keyboard.type(' Dann Stille.');
  const text = 'Abend. Der Regen fiel. Der Wind kam. Dann Stille.';
  await expect(sheet).toHaveText(text);
  await expect(format).toHaveValue(chosen);

  // Here the chosen tool lies over the text.
  await studio.setViewportSize({ width: 1000, height: 700 });
  await choose('#quickToolSelect');
  await expect(studio.locator('#lektorSidePanel')).toBeVisible();
  await studio.keyboard.type('x');
  await letTimePass(studio, 100);
  await expect(sheet).toHaveText(text);
});

test('whoever indents by the Tab key or has chosen from a menu by keys writes on in the text', async ({ studio }) => {
  const paragraph = studio.locator('#pagesStack .page-editor p');
  let text = 'Es regnete.';
  await studio.evaluate(text => window.EditorBridge!.setContent(`<p>${text}</p>`), text);
  const write = async (words: string) => {
    await studio.keyboard.type(words);
    text += words;
    await expect(paragraph).toHaveText(text);
  };
  await studio.locator('#pagesStack .page-editor').press('Control+End');
  for (const tabs of [1, 2, 3]) {
    await letTimePass(studio, 1600); // while she is typing, the key stays in the text
    for (let times = 0; times < tabs; times++) await studio.keyboard.press('Tab');
    await expect(studio.locator('.page-editor')).not.toBeFocused();
    await write('Und dann.');
  }

  const chooseTypewriter = async () => {
    await studio.focus('#viewMenuBtn');
    await studio.keyboard.press('Enter');
    await studio.locator('#menuViewTypewriter').press('Enter');
  };
  await chooseTypewriter();
  await write(' Nun.');
  // A second Enter belongs to the first one.
  await studio.keyboard.press('Control+Shift+ArrowLeft');
  await chooseTypewriter();
  await studio.keyboard.press('Enter');
  await expect(paragraph).toHaveText(text);
  await studio.keyboard.press('ArrowRight');
  await write(' Ende.');
  await chooseTypewriter();
  await letTimePass(studio, 1600);
  await studio.keyboard.press('Enter');
  await expect(paragraph).toHaveCount(2);
  await studio.keyboard.press('Backspace');

  // Who works by keys in a form or popover writes nothing into the book unseen.
  await studio.click('#rechercheToggleBtn');
  await studio.press('#rechercheSearchInput', 'Tab');
  await studio.keyboard.type('Ebbe');
  await studio.keyboard.press('Escape');
  await studio.press('#tintenkateChapterRibbonButton', 'Enter');
  await studio.keyboard.press('Tab');
  await studio.keyboard.type('Ebbe');
  await studio.keyboard.press('Escape');
  await expect(paragraph).toHaveText(text);

  // In so narrow a window the drawer lies over the caret.
  await studio.setViewportSize({ width: 683, height: 384 });
  await studio.evaluate(() => document.getElementById('rechercheToggleBtn')!.click());
  await studio.click('.recherche-filter-pill >> nth=1');
  await studio.keyboard.type('Unsichtbar');
  await expect(paragraph).toHaveText(text);
});

test('a double click opens and inserts once, while all other quick clicks on a button count', async ({ studio }) => {
  const sheet = studio.locator('#pagesStack .page-editor');
  await studio.evaluate(() => window.addResearchNote!({ type: 'note', title: 'Ebbe', text: 'Das Meer geht.' }));
  await studio.evaluate(() => window.EditorBridge!.setContent('<p>Der Nebel kam.</p>'));
  await sheet.locator('p').dblclick({ position: { x: 60, y: 10 } });
  await studio.locator('.projectname').dblclick();
  await expect(studio.locator('#newWorkTitleInput')).toBeFocused();
  await studio.keyboard.type('Flut');
  await expect(studio.locator('#newWorkTitleInput')).toHaveValue('Flut');
  await studio.fill('#newWorkTitleInput', '');
  await studio.keyboard.press('Escape');
  await expect(sheet).toHaveText('Der Nebel kam.');

  await studio.click('#rechercheToggleBtn');
  await studio.locator('.btn-rec-insert').dblclick();
  await expect(sheet).toContainText('Das Meer geht.');
  expect((await sheet.textContent())!.split('Das Meer')).toHaveLength(2);

  await studio.locator('[data-ribbon-tab=insert]').dblclick();
  await studio.locator('[data-symbol="…"]').dblclick();
  await expect(sheet).toHaveText(/geht\.……$/);

  await studio.evaluate(() => {
    for (const word of ['achtern', 'binnen', 'Luv']) window.TintenkateIgnoredWords!.ignore('spelling', word, 'global');
  });
  await studio.click('#extrasMenuBtn');
  await studio.locator('#menuPersonalDictionaryV54').dblclick();
  await studio.locator('#v54Dict button >> nth=0').dblclick();
  await expect(studio.locator('#v54Dict .v54-word')).toHaveText(['luv']);
  await studio.keyboard.press('Escape');

  // The second half selects no word behind what the first one has closed.
  await studio.evaluate(() => window.EditorBridge!.setContent(`<p>${'Der Nebel kam. '.repeat(400)}</p>`));
  await studio.click('.projectname');
  await studio.locator('#cancelNewWorkBtn').dblclick();
  expect(await studio.evaluate(() => String(getSelection()))).toBe('');
});
