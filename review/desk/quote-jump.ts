import { showPosition } from '../../chapters/published';
import { runsText } from '../../core/model/published';
import type { TextHit } from '../published';
import { refusesOtherWork, showJumpMissing } from './notices';
import { findQuoteInDocument, firstWithQuote, quoteCandidates } from './quote-search';
import { connectedEditor, plainTextNodes, textBlockMaps } from './sheet-text';

function selectLegacyQuote(quote: string): boolean {
  const hit = firstWithQuote(plainTextNodes(), node => node.data, quote);
  if (!hit) return false;
  window.showTintenkateWritingView?.({ focus: false });
  getSelection()?.setBaseAndExtent(hit.piece, hit.from, hit.piece, hit.to);
  hit.piece.parentElement?.scrollIntoView({ behavior: 'smooth', block: 'center' });
  return true;
}

/** The key of the section that holds the quote, unless the sheet holds all there is to search or more of the quote itself. */
function locateQuoteSection(quote: string, foundInSheet: number): string | null {
  const mode = window.TintenkateChapterMode;
  const core = window.ManuscriptCore;
  if (!mode?.isActive() || !core || foundInSheet >= (quoteCandidates(quote)[0]?.length ?? 0)) return null;
  const blocks = core.getState()?.blocks ?? [];
  const hit = firstWithQuote(blocks, block => runsText(block.runs), quote);
  if (!hit || hit.to - hit.from <= foundInSheet) return null;
  const index = blocks.indexOf(hit.piece);
  const key = core.listEditingSections().find(({ start, end }) => start <= index && index < end)?.key;
  return key && key !== mode.activeKey() ? key : null;
}

function findInSheet(quote: string, near?: number): TextHit | null {
  const view = connectedEditor();
  return view && findQuoteInDocument(textBlockMaps(view.state.doc), quote, near);
}

/**
 * Selects the passage that a report about this work quotes, in chapter mode after opening its section. Of equal passages it takes
 * the one nearest to the offset `near`. False when it could not; the author has been told why.
 */
export async function jumpToLektorQuote(quote: string, workId: string, near?: number): Promise<boolean> {
  if (!quote.trim() || refusesOtherWork(workId)) return false;
  let hit = findInSheet(quote, near);
  // Two words such as "Und er" stand in every section; they must not hide the whole sentence in another one.
  const section = connectedEditor() && locateQuoteSection(quote, hit ? hit.to - hit.from : 0);
  if (section) {
    if (!(await window.TintenkateChapterMode?.enter(section)) || refusesOtherWork(workId)) return false;
    hit = findInSheet(quote);
  }
  const view = connectedEditor();
  if (view && hit) showPosition(view, hit.from, { to: hit.to, block: 'center' });
  if (view ? hit : selectLegacyQuote(quote)) return true;
  void showJumpMissing('Die Fundstelle konnte nicht mehr eindeutig gefunden werden. Bitte den Text erneut analysieren.');
  return false;
}
