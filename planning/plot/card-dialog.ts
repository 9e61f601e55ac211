import { fill, setText } from '../../lib/ui/dom';
import { isHalfWritten, nameDraft, settleDraft } from '../../lib/ui/drafts';
import { closeModal, openModal } from '../../lib/ui/modal';
import { codex } from '../codex/codex-data';
import { enterPresses, field, onClick, part, typed } from '../controls';
import { freshId } from '../plan';
import type { Storycard } from '../published';
import { onWorkLeft, shownWork } from '../shown-work';
import { storycards, subplots } from './plot-data';

const narrator = 'Auktorial';

let editedId: string | undefined;

/**
 * What was half written when ✕ closed the dialog, which saves figures and places. It comes back with its card, by work and card, until
 * it is stored or given up.
 */
const left = new Map<string, Omit<Storycard, 'id'>>();
const placeInLeft = () => `${shownWork()} ${editedId}`;

const nextTitle = (cards: readonly Storycard[]) => `Szene ${cards.length + 1}`;

/** Fills a select with values and labels. Without the wanted value it shows its first option. */
function offer(id: string, options: (readonly [string, string])[], wanted?: string) {
  fill(part(id), ...options.map(([value, label]) => new Option(label, value)));
  part<HTMLSelectElement>(id).selectedIndex = Math.max(
    0,
    options.findIndex(([value]) => value === wanted),
  );
}

/** Opens the dialog for a card, or for a new one. */
export function openStorycardModal(card?: Storycard) {
  editedId = card?.id;
  setText('scModalTitle', card ? '✏️ Storykarte bearbeiten' : '📇 Storykarte anpinnen');
  setText('confirmStorycardBtn', card ? '✓ Änderungen speichern' : '✓ Karte anpinnen');
  const half = left.get(placeInLeft());
  const shown = half ?? card;
  field('scInputTitle').value = shown?.title ?? nextTitle(storycards.read());
  field('scInputText').value = shown?.text ?? '';
  field('scInputTurning').value = shown?.turningPoint ?? '';
  const strands = subplots.read().map(({ id, title }) => [id, `● ${title}`] as const);
  const names = new Set(codex.read().chars.map(({ name }) => name));
  // A figure that has another name by now, or is gone, stays on the card until the author chooses again.
  if (shown?.pov && shown.pov !== narrator) names.add(shown.pov);
  const characters = [...names].map(name => [name, `👤 ${name}`] as const);
  offer('scSelectSubplot', strands, shown?.subplotId);
  offer('scSelectPov', [[narrator, '👁 Auktorial / Allwissend'], ...characters], shown?.pov);
  if (!half) settleDraft(part('storycardModal'));
  openModal(part('storycardModal'), { focus: field('scInputTitle'), isProposal: !shown, isForm: true });
}

const closeStorycardModal = () => closeModal(part('storycardModal'));

const typedCard = (cards: readonly Storycard[]) => ({
  title: typed('scInputTitle') || nextTitle(cards),
  text: typed('scInputText'),
  subplotId: field('scSelectSubplot').value || 'sp_main',
  pov: field('scSelectPov').value || narrator,
  turningPoint: typed('scInputTurning'),
});

function handleConfirmStorycard(showNewCard: () => void) {
  const isStored = storycards.change(cards => {
    const fields = typedCard(cards);
    if (editedId === undefined) cards.push({ id: freshId('sc_', cards), ...fields });
    else for (const card of cards) if (card.id === editedId) Object.assign(card, fields);
  });
  if (!isStored) return;
  left.delete(placeInLeft());
  closeStorycardModal();
  if (editedId === undefined) showNewCard();
}

export function installCardDialog(showNewCard: () => void) {
  onClick({
    addStorycardBtn: () => openStorycardModal(),
    confirmStorycardBtn: () => handleConfirmStorycard(showNewCard),
    cancelStorycardBtn: () => left.delete(placeInLeft()),
    closeStorycardModalBtn: () => isHalfWritten(part('storycardModal')) && left.set(placeInLeft(), typedCard(storycards.read())),
  });
  enterPresses('confirmStorycardBtn', part('storycardModal'));
  onWorkLeft(closeStorycardModal);
  nameDraft(part('storycardModal'), 'Angefangene Storykarte');
}
