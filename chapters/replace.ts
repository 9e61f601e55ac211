import { inBookQuotes } from '../core/editor/published';
import { saveChange } from '../frame/published';
import { counted, reasonOf } from '../lib/text';
import { byId, isShown } from '../lib/ui/dom';
import { replacePlainHits } from './plain-hits';
import { replacePlaces } from './replace-places';
import { currentSearch, goOnFrom, hitToReplace, isTerm, named, runSearch, searchTerm, sheetView, showHitAhead } from './search';

let isReplacing = false;

const buttons = () => [byId<HTMLButtonElement>('btnReplaceManuscript'), byId<HTMLButtonElement>('btnReplaceAll')];

const withoutSigns = (text: string) => text.replace(/[^\p{L}\p{N}\s]/gu, '');

function hasStraightApostrophes(text: string): boolean {
  return text.split("'").length > text.split('’').length;
}

/** As typed, but with the apostrophes of the text around. Other marks, and signs that are all that changes, are meant as they are. */
function replacementText(): string {
  const typed = byId<HTMLInputElement>('replaceInput')?.value ?? '';
  if (!typed.includes("'") || !/\p{L}/u.test(typed) || withoutSigns(typed) === withoutSigns(searchTerm())) return typed;
  const withApostrophes = typed.replaceAll("'", '’');
  const areApostrophes = inBookQuotes(typed) === withApostrophes;
  return areApostrophes && !hasStraightApostrophes(sheetView()?.state.doc.textContent ?? '') ? withApostrophes : typed;
}

/** Lets the author replace what the search has found, one hit or all of them. */
export function installReplace() {
  const [one, all] = buttons();
  one?.addEventListener('click', () => exclusively(replaceCurrent));
  all?.addEventListener('click', () => exclusively(replaceAll));
}

/** One replacement at a time. A failure leaves the manuscript as it was, and the author hears why. */
async function exclusively(replace: () => Promise<void>) {
  if (isReplacing) return;
  isReplacing = true;
  const pressed = document.activeElement as HTMLElement | null;
  for (const button of buttons()) if (button) button.disabled = true;
  try {
    await replace();
  } catch (error) {
    console.error('[Suchen & Ersetzen]', error);
    await notice('⚠️', `Ersetzen nicht abgeschlossen: ${reasonOf(error)}`);
  } finally {
    isReplacing = false;
    for (const button of buttons()) if (button) button.disabled = false;
    // A disabled button takes no focus back from a dialog, and without the focus the drawer has no keys.
    const focused = document.activeElement as HTMLElement | null;
    if (focused === document.body || !isShown(focused)) pressed?.focus();
  }
}

/** Whoever leaves a box of the search by a click into a field behind it writes there next, and not in the text. */
async function thenSearchOn<T>(box: Promise<T> | undefined): Promise<T | undefined> {
  let field: HTMLElement | undefined;
  const onClick = ({ target, clientX, clientY }: MouseEvent) => {
    const behind = (target as Element).matches('.char-modal-backdrop') ? document.elementsFromPoint(clientX, clientY) : [];
    field = behind.find((element): element is HTMLElement => element.matches('#findReplaceModal input'));
  };
  addEventListener('click', onClick, true);
  const answer = await box;
  removeEventListener('click', onClick, true);
  field?.focus();
  return answer;
}

const notice = (icon: string, message: string) => thenSearchOn(window.customAlert?.('Suchen & Ersetzen', message, icon, 'SUCHE'));

/** Searches the text as it is now. The search that follows a pause in typing may have taken over. */
const searchAnew = async () => (await runSearch()) ?? (isShown(byId('findInput')) ? currentSearch() : null);

/** Replaces the shown hit and goes on to the one behind it, so that the author sees what the next press will replace. */
async function replaceCurrent() {
  const view = sheetView();
  const found = await currentSearch();
  if (!found) return;
  if (!view)
    return notice('ℹ️', 'Einzelne Treffer lassen sich nur im Schreibeditor sicher ersetzen. „Alle im Manuskript ersetzen“ geht auch hier.');
  const hit = hitToReplace(found);
  // What the author saw is gone from the text; another hit is only replaced once she has seen it.
  if (!hit) return showHitAhead(found);
  if (found.doc !== view.state.doc) return;
  const replacement = replacementText();
  await replacePlaces(view, [hit], replacement);
  goOnFrom(hit.from + replacement.length);
  void saveChange();
  const after = await searchAnew();
  if (after?.visited.length) showHitAhead(after);
}

async function replaceAll() {
  const term = searchTerm();
  const replacement = replacementText();
  if (!isTerm(term)) return notice('ℹ️', 'Bitte gib einen Suchbegriff ein.');
  const found = await searchAnew();
  if (!found || searchTerm() !== term) return;
  if (found.truncated) {
    return notice(
      '⚠️',
      'Es gibt mehr als 10.000 Treffer. Bitte den Suchbegriff eingrenzen, um ein versehentliches massenhaftes Ersetzen zu vermeiden.',
    );
  }
  const count = found.places.length;
  if (!count) return notice('🔎', `„${term}“ wurde im ${found.plans?.length ? 'Manuskript' : 'Werk'} nicht gefunden.`);
  const question = window.customConfirm?.(
    'Projektweit ersetzen',
    `Wirklich ${counted(count, 'Fundstelle', 'Fundstellen')} von ${named(term)} durch ${named(replacement)} ersetzen?`,
    'Alle ersetzen',
    'Abbrechen',
    true,
    'SUCHE',
  );
  const confirmed = await thenSearchOn(question);
  if (!confirmed) return;
  const view = sheetView();
  // A sheet without editor has no document to compare; when it was built anew, the pieces of text that were found are gone.
  const isSame = (view?.state.doc ?? null) === found.doc && found.places.every(({ text }) => text?.isConnected !== false);
  if (!isSame) throw new Error('Das Manuskript wurde inzwischen geändert. Bitte Suche erneut starten.');
  if (view) await replacePlaces(view, found.places, replacement);
  else replacePlainHits(found.places, replacement);
  void saveChange();
  window.scanChapters?.();
  await notice('✓', `✓ ${counted(count, 'Fundstelle wurde', 'Fundstellen wurden')} im gesamten Werk ersetzt.`);
  await runSearch();
}
