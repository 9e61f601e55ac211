// Everything that an author can open in the studio, and how. A new drawer, panel or dialog gets its line here.
import type { Page } from '@playwright/test';
import { openWork, typeAtEnd } from '../support/library';
import { select } from '../support/ribbon';
import { expect } from '../support/studio';

/** A selector to click on, or something else that the author does. */
type Step = string | ((page: Page) => Promise<unknown>);

export interface Place {
  /** What is seen then. */
  shows: string;
  steps: Step[];
  /** The tabs within it. */
  tabs?: string;
  /** The place that it opens from, and that is still there when it has closed. */
  within?: string;
  /** The button that closes it where Escape doesn't. */
  closer?: string;
}

const keys = (chord: string) => (page: Page) => page.keyboard.press(chord);
const types = (text: string) => (page: Page) => page.keyboard.type(text);
const ribbon = (tab: string) => `[data-ribbon-tab=${tab}]`;
const bookMenu = '#worksSidePanel summary >> nth=0';
const picture = (page: Page) => page.screenshot({ clip: { x: 0, y: 0, width: 200, height: 300 } });

const choosesPicture = (button: string) => async (page: Page) => {
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), page.click(button)]);
  await chooser.setFiles({ name: 'karte.png', mimeType: 'image/png', buffer: await picture(page) });
};

const at = (shows: string, steps: Step[], more?: Partial<Place>): Place => ({ shows, steps, ...more });

/** At the right edge, beside the text. */
export const drawers = [
  at('#kofferraumDrawer', ['#kofferraumToggleBtn']),
  at('#commentsDrawer', ['#commentsToggleBtn']),
  at('#aiAssistantDrawer', ['#aiAssistantToggleBtn', '[data-prompt] >> nth=0']),
  at('#testleserDrawer', ['#testleserToggleBtn']),
  at('#rechercheDrawer', ['#rechercheToggleBtn'], { tabs: '[data-addtab]' }),
  at('#chapterNavModal', ['#gotoMenuBtn', '#menuGotoChapters']),
  at('#findReplaceModal', [keys('Control+f')]),
];

/** At the sheet's side; one of them is always there. */
export const panels = [
  at('#novelStudioPanel', ['#novelNavBtn', '#cliffhangerBtn'], { tabs: '[data-noveltab]' }),
  at('#coachPanelCard', ['#coachNavBtn', '#coachContinueBtn', '#ghostwriterBtn']),
  at('#codexSidePanel', ['#codexNavBtn'], { tabs: '[data-codexmode]' }),
  at('#dramaSidePanel', ['#dramaNavBtn', '#addSubplotBtn', '#addTimelineEventBtn']),
  at('#lektorSidePanel', ['#lektorNavBtn', '#runStyleCockpitBtn', '#metricPassive']),
  at('#audioSidePanel', ['#audioNavBtn']),
  at('#worksSidePanel', ['#worksNavBtn']),
];

export const ribbonTabs = ['start', 'insert', 'layout'].map(tab => at(`[data-ribbon-panel=${tab}]`, [ribbon(tab)]));

/** In the place of the sheet, or over it until they are put away. */
export const views = [
  at('#pagePreviewView', ['#viewMenuBtn', '#menuViewPages']),
  at('#zen', ['#topbarZenBtn']),
  at('#coverStudioPanel', ['#coverNavBtn'], { tabs: '[data-cover-tab]', closer: '#coverBackBtn' }),
  at('#systemPanel', ['#systemNavBtn'], { closer: '#systemBackBtn' }),
  at('#pinnedDenkbrettDock', ['#codexNavBtn', '[data-codexmode=board]', '#pinDenkbrettBtn'], { closer: '#unpinDenkbrettBtn' }),
  at('#pinnedStorycardsDock', ['#dramaNavBtn', '#pinStorycardsDockBtn'], { closer: '#unpinStorycardsBtn' }),
];

const inRibbon = (tab: string) => ({ within: `[data-ribbon-panel=${tab}]` });

export const popovers = [
  ...['file', 'view', 'goto', 'extras', 'help'].map(menu => at(`#${menu}DropdownMenu`, [`#${menu}MenuBtn`])),
  at('.menu-submenu-panel:has(.theme-opt)', ['#viewMenuBtn', page => page.hover('#viewDropdownMenu .submenu-trigger >> nth=0')]),
  at('.wr-pop', [page => page.hover('#lektorNavBtn')]),
  at('#tintenkateChapterMenu', ['#tintenkateChapterRibbonButton']),
  at('#tk2ParagraphPanel', ['#tk2ParagraphControl']),
  at('#textColorPopup', [ribbon('start'), '#textColorTrigger'], inRibbon('start')),
  at('#highlightColorPopup', [ribbon('start'), '#highlightColorTrigger'], inRibbon('start')),
  at('#marginMenu', [ribbon('layout'), '#layoutMarginsBtn'], inRibbon('layout')),
  at('#ktProofRepetitionPanel', ['#ktProofRepetitionTrigger']),
  at('#ktProofSpellingPanel', ['#ktProofSpellingTrigger']),
  at('.rep-synonym-popover', [page => typeAtEnd(page, ' Ein Boot, noch ein Boot.'), '.rep-inline-mark >> nth=0']),
  at('.rep-synonym-popover', ['#ktProofSpellingTrigger', '.spell-error-badge b >> nth=0'], {
    within: '#ktProofSpellingPanel',
  }),
  at('.word-suggest-popup', [page => typeAtEnd(page, ' ???')]),
  at('#tkImageEditToolbar', [ribbon('insert'), choosesPicture('#insertImageBtn'), '#pagesStack img >> nth=0'], inRibbon('insert')),
  at('.library-more-menu[open] [popover]', ['#worksNavBtn', bookMenu]),
  at('.wine-safe-select-menu.open', ['#systemNavBtn', '.wine-safe-select-button >> nth=0'], { within: '#systemPanel' }),
];

export const dialogs = [
  at('#newWorkModal', ['.projectname']),
  at('#backupSyncModal', ['#fileMenuBtn', '#menuBackup'], { tabs: '[data-backuptab]' }),
  at('#versionHistoryModal', ['#fileMenuBtn', '#menuOpenVersions', '.snapshot-card-item >> nth=0']),
  at('[role=dialog]:has(#ktdBody)', ['#fileMenuBtn', '#menuStorageDoctor']),
  at('#podExportModal', ['#fileMenuBtn', '#menuExportPrintReadyPdf']),
  at('#pdfExportSettingsBackdrop', ['#fileMenuBtn', '#menuExportPdf']),
  at('#birdEyeStandalone', ['#viewMenuBtn', '#menuViewBirdEye']),
  at('#statsModal', ['#docStatsStrip']),
  at('#plotTwistModal', ['#extrasMenuBtn', '#menuExtraPlotTwists']),
  at('#tensionModal', ['#extrasMenuBtn', '#menuExtraTension']),
  at('#v54WordManager', ['#extrasMenuBtn', '#menuPersonalDictionaryV54'], { tabs: '.tk-tabs button' }),
  at('#helpAiModal', ['#helpMenuBtn', '#menuHelpAiGuide']),
  at('#wrDialog', ['#wrLauncherBtn']),
  at('#wrDialog', ['#wrLauncherBtn', '.wr-choice-card[data-path=new]']),
  at('#universalPromptModal', ['#snapshotBtn']),
  at('#universalPromptModal', [page => select(page, 'stellte', 'Lampe'), '#btnFloatingAddComment']),
  at('[role=dialog]:has(.book-check)', ['#ktProofRepetitionTrigger', '#checkWholeBookBtn']),

  at('#titeleiModal', [ribbon('insert'), '#openTiteleiModalBtn'], inRibbon('insert')),
  at('#tkTocModal', [ribbon('insert'), '#tkTocRibbonBtn'], inRibbon('insert')),
  at('#headerFooterModal', [ribbon('insert'), '#headerBtn'], inRibbon('insert')),
  at('#universalAlertModal', [ribbon('layout'), '#openAdvancedLayoutBtn', '#btnApplyLayoutModal'], inRibbon('layout')),
  at('#layoutSettingsModal', [ribbon('layout'), '#openAdvancedLayoutBtn'], { ...inRibbon('layout'), tabs: '[data-v50-tab]' }),
  at('#tk2BookLayoutPanel', [ribbon('layout'), '#layoutMarginsBtn', '#tk2BookLayoutButton'], inRibbon('layout')),

  at('#worksHelpModal', ['#worksNavBtn', '#openWorksHelpBtn']),
  at('#universeDialog', ['#worksNavBtn', '#openUniverseBtn']),
  at('[role=dialog]:has(#renameWorkTitleInput)', ['#worksNavBtn', bookMenu, '[data-action=rename]:visible']),
  at('#universalConfirmModal', ['#worksNavBtn', bookMenu, '[data-action=delete]:visible']),
  at('#coverCropModal', ['#worksNavBtn', bookMenu, choosesPicture('button:visible:has-text("Cover auswählen")')]),
  at('#novelHelpModal', ['#novelNavBtn', '#openNovelHelpBtn']),
  at('#povStatsModal', ['#novelNavBtn', '#novelTabBtnStatus', '#openPovStatsBtn']),
  at('#tintenkateChapterManagerDialog', ['#novelNavBtn', '#novelTabBtnStatus', '#openChapterManagerBtn']),
  at('#povStatsModal', ['#novelNavBtn', '#novelTabBtnStatus', '#openChapterManagerBtn', '#openPovStatsBtn'], {
    within: '#tintenkateChapterManagerDialog',
  }),
  at('#coachHelpModal', ['#coachNavBtn', '#openCoachHelpBtn']),
  at('#pacingHeatmapModal', ['#coachNavBtn', '#coachPacingCurveBtn']),
  at('#codexHelpModal', ['#codexNavBtn', '#openCodexHelpBtn']),
  at('#charDetailModal', ['#codexNavBtn', '[data-codexmode=board]', '#node_denkbrettBoard_c_1'], { tabs: '[data-chartab]' }),
  at('#worldEntityModal', ['#codexNavBtn', '[data-codexmode=world]', '.world-entity-item >> nth=0']),
  at('#dramaHelpModal', ['#dramaNavBtn', '#openDramaHelpBtn']),
  at('#subplotMatrixModal', ['#dramaNavBtn', '#openSubplotMatrixBtn']),
  at('#storycardModal', ['#dramaNavBtn', '#addStorycardBtn']),
  at('#lektorHelpModal', ['#lektorNavBtn', '#openLektorHelpBtn']),
  at('#dramaResultModal', ['#lektorNavBtn', '#scanRepetitionsBtn']),
  at('#aiSetupGuideModal', ['#systemNavBtn', '#openAiSetupHelpBtn'], { within: '#systemPanel' }),
  at('#coverHelpModal', ['#coverNavBtn', '#coverHelpBtn'], { within: '#coverStudioPanel' }),
  at('#cover3dModal', ['#coverNavBtn', '#cover3dBtn'], { within: '#coverStudioPanel' }),

  at('#rechercheAiModal', ['#rechercheToggleBtn', '#rechercheAiBtn'], { within: '#rechercheDrawer' }),
  at('#rechercheLightbox', ['#rechercheToggleBtn', '.recherche-item-thumb'], { within: '#rechercheDrawer' }),
  at('#testleserPlanModal', ['#testleserToggleBtn', '#compareFeedbackWithBookBtn'], { within: '#testleserDrawer' }),
];

/** The line of the table that shows this. */
export const placeOf = (shows: string) =>
  [...drawers, ...ribbonTabs, ...views, ...popovers, ...dialogs].find(place => place.shows === shows)!;

async function take(page: Page, steps: Step[]) {
  for (const step of steps) await (typeof step === 'string' ? page.click(step) : step(page));
}

/** Goes there as an author with a mouse would. */
export async function visit(page: Page, { shows, steps }: Place) {
  await take(page, steps);
  await expect(page.locator(shows)).toBeVisible();
}

/** A drawer that is closed still has its size, beside the window. */
export const opened = (page: Page, selector: string) => page.locator(selector).and(page.locator(':not([inert]):visible'));

/** Goes back from there, and from the place that it opened from. */
export async function leave(page: Page, { shows, closer, within }: Place) {
  await (closer ? page.click(closer) : page.keyboard.press('Escape'));
  await expect(opened(page, shows)).toHaveCount(0);
  if (!within) return;
  await expect(opened(page, within)).toHaveCount(1);
  await leave(page, placeOf(within));
}

/** Opens a novel in chapter mode and puts something into the lists that would be empty otherwise. */
export async function furnish(page: Page) {
  const chapters = [
    'Ilse stellte die Lampe ins Fenster. Am Fenster war es garnicht kalt.',
    'Marit kam über den Deich.',
    'Das Wasser stieg.',
  ];
  await openWork(page, 'roman', chapters.map((text, index) => `<h2>Kapitel ${index + 1}</h2><p>${text}</p>`).join(''));
  await page.evaluate(() => window.TintenkateChapterMode!.enter(0));
  const answers = (text: string): Step[] => [page => page.fill('#uPromptInput', text), '#uPromptConfirmBtn'];
  await take(page, [
    // Its message would swallow a click that meets it.
    page => page.evaluate(() => window.createNewSnapshot!('Erste Fassung')),
    '#kofferraumToggleBtn',
    page => page.fill('#kofferraumDrawer textarea', 'Ein Satz zu viel.'),
    '#kofferraumManualAddBtn',
    '#commentsToggleBtn',
    '#addNewGeneralTaskBtn',
    ...answers('Die Flut nachschlagen'),
    '#testleserToggleBtn',
    '#addTestleserFeedbackBtn',
    types('Der Anfang zieht sich.'),
    '#saveFeedbackBtn',
    '#rechercheToggleBtn',
    async page => page.setInputFiles('#rechercheFileInput', { name: 'karte.png', mimeType: 'image/png', buffer: await picture(page) }),
    '#rechercheDrawerCloseBtn',
  ]);
}
