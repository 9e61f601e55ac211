import { inWords } from '../../lib/text';
import { byId, el } from '../../lib/ui/dom';
import { countWordsInHtml } from '../library/library';
import type { WorkRecord } from '../published';

const cardId = 'welcomeBackOverlay';

/** Greets the author of an opened work for a moment. Takes no input and changes nothing. */
export function showWelcomeBack(work: WorkRecord, chapter: string | null, isPlaceRestored: boolean) {
  byId(cardId)?.remove();
  const words = work.wordCount ?? countWordsInHtml(work.pages);
  const card = el(
    'div',
    { id: cardId, class: 'welcome-back-overlay', 'aria-hidden': 'true' },
    el(
      'div',
      { class: 'welcome-back-card' },
      el('div', { class: 'char-modal-kicker' }, 'TINTENKATE'),
      el('h2', {}, 'Willkommen zurück'),
      el('strong', {}, work.title || 'Dein Werk'),
      chapter && el('em', {}, chapter),
      el('small', {}, `${inWords(words)}${isPlaceRestored ? ' · Zu deiner letzten Schreibstelle' : ''}`),
    ),
  );
  document.body.append(card);
  requestAnimationFrame(() => card.classList.add('show'));
  setTimeout(() => card.classList.remove('show'), 1800);
  setTimeout(() => card.remove(), 2250);
}
