import { fill, setText } from '../../lib/ui/dom';
import { openModal } from '../../lib/ui/modal';
import { codex } from '../codex/codex-data';
import { enterPresses, field, onClick, part, typed } from '../controls';
import { LiveForm } from '../live-form';
import { freshId } from '../plan';
import type { Storycard } from '../published';
import { storycards, subplots } from './plot-data';

const narrator = 'Auktorial';

/** Fills a select with values and labels. Without the wanted value it shows its first option. */
function offer(id: string, options: (readonly [string, string])[], wanted?: string) {
  fill(part(id), ...options.map(([value, label]) => new Option(label, value)));
  part<HTMLSelectElement>(id).selectedIndex = Math.max(
    0,
    options.findIndex(([value]) => value === wanted),
  );
}

/** The dialog of a story card. A new one comes on the board with its first letter. */
class CardForm extends LiveForm<Storycard[], Storycard> {
  /** The card as it was when the dialog opened. */
  #before: Storycard | undefined;
  #titleWhenEmpty = '';

  constructor() {
    super(part('storycardModal'), storycards, cards => cards);
    onClick({ confirmStorycardBtn: () => this.save() && this.close(), cancelStorycardBtn: () => this.#giveUp() });
    enterPresses('confirmStorycardBtn', this.dialog);
  }

  /** Opens the dialog for a card, or for a new one; `showNewCard` is called when that is there and the dialog closed. */
  open(card?: Storycard, showNewCard = () => {}) {
    this.id = card?.id ?? null;
    this.#before = card;
    this.#titleWhenEmpty = `Szene ${storycards.read().length + 1}`;
    setText('scModalTitle', card ? '✏️ Storykarte bearbeiten' : '📇 Storykarte anpinnen');
    setText('confirmStorycardBtn', card ? '✓ Änderungen speichern' : '✓ Karte anpinnen');
    field('scInputTitle').value = card?.title ?? this.#titleWhenEmpty;
    field('scInputText').value = card?.text ?? '';
    field('scInputTurning').value = card?.turningPoint ?? '';
    const strands = subplots.read().map(({ id, title }) => [id, `● ${title}`] as const);
    const names = new Set(codex.read().chars.map(({ name }) => name));
    // A figure that has another name by now, or is gone, stays on the card until the author chooses again.
    if (card?.pov && card.pov !== narrator) names.add(card.pov);
    const characters = [...names].map(name => [name, `👤 ${name}`] as const);
    offer('scSelectSubplot', strands, card?.subplotId);
    offer('scSelectPov', [[narrator, '👁 Auktorial / Allwissend'], ...characters], card?.pov);
    const onClose = () => !card && this.entry && showNewCard();
    openModal(this.dialog, { focus: field('scInputTitle'), isProposal: !card, onClose });
  }

  protected override begin(cards: Storycard[]): Storycard {
    this.id = freshId('sc_', cards);
    const card = { id: this.id, title: '', text: '', subplotId: '', turningPoint: '' };
    cards.push(card);
    return card;
  }

  protected override take(card: Storycard) {
    Object.assign(card, {
      title: typed('scInputTitle') || this.#titleWhenEmpty,
      text: typed('scInputText'),
      subplotId: field('scSelectSubplot').value || 'sp_main',
      pov: field('scSelectPov').value || narrator,
      turningPoint: typed('scInputTurning'),
    });
  }

  /** Puts the card back as it was. */
  #giveUp() {
    const { id } = this;
    this.id = null;
    if (!id) return;
    storycards.change(cards => {
      const index = cards.findIndex(card => card.id === id);
      if (index >= 0) cards.splice(index, 1, ...(this.#before ? [this.#before] : []));
    });
  }
}

export const storycardForm = new CardForm();
