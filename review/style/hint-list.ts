import { counted } from '../../lib/text';
import { el } from '../../lib/ui/dom';
import { findingAction, findingActions } from '../desk/findings';
import { jumpToLektorQuote } from '../desk/quote-jump';
import type { StyleIssue } from './hints';

/** A novel has thousands of hints, and the desk's other tools stand below them. */
const PORTION = 20;

const labels = { passive: '⚙️ Passiv', long: '🔴 Bandwurm', man: '👤 Unpersönlich' };

function card({ type, title, snippet, sourceOffset, reason }: StyleIssue, workId: string) {
  // Half a surrogate pair, left by the cut, can't be encoded.
  const quote = snippet.slice(0, 220).replace(/\p{Cs}/gu, '');
  const jump = findingAction('📍 Zum Text', () => jumpToLektorQuote(quote, workId, sourceOffset), {
    'data-style-jump': encodeURIComponent(quote),
    'data-style-offset': sourceOffset,
  });
  return el(
    'article',
    { class: `style-issue-item ${type}` },
    el('header', { class: 'finding-head' }, el('span', {}, `${labels[type]}: `, el('b', {}, title))),
    el('blockquote', { class: 'finding-quote' }, snippet),
    el('small', {}, reason),
    findingActions(jump),
  );
}

/** The first hints as cards, and a button that puts the next ones in its own place. */
export function hintCards(issues: readonly StyleIssue[], workId: string): HTMLElement[] {
  const cards = issues.slice(0, PORTION).map(issue => card(issue, workId));
  const rest = issues.slice(PORTION);
  if (!rest.length) return cards;
  const more = findingAction(`＋ ${counted(rest.length, 'weiterer Hinweis', 'weitere Hinweise')}`, () => {
    const next = hintCards(rest, workId);
    more.replaceWith(...next);
    next[0]?.querySelector('button')?.focus({ preventScroll: true });
  });
  return [...cards, more];
}
