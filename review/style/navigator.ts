import { counted } from '../../lib/text';
import { el, fill } from '../../lib/ui/dom';
import { findingAction, findingActions } from '../desk/findings';
import { refusesOtherWork } from '../desk/notices';
import type { FillerStat } from './analysis';
import { fillerTotal } from './figures';
import type { OccurrenceContext } from './fillers';
import { clearStyleMarks, collectFillerOccurrences, holdFillerOccurrence } from './occurrences';
import { type FillerPlace, removeCurrentFillerOccurrence } from './strike';

const FILLER_CHIPS_VISIBLE = 15;

/** The author's choice outlasts an analysis. */
let fillerShowAll = false;

const sectionOnSheet = () => (window.TintenkateChapterMode?.isActive() ? window.TintenkateChapterMode.activeKey() : null);

interface Visit extends FillerPlace {
  /** Its index in the text as it stands now, -1 when it is gone. */
  indexNow(): number;
  total: number;
  context: OccurrenceContext;
}

/** The filler words of one analysis as chips, and below them the way from one occurrence to the next. */
export class FillerNavigator {
  readonly element = el('div', { class: 'fw-box' });
  #visit: Visit | null = null;
  /** In chapter mode, where the words were counted. */
  readonly #section = sectionOnSheet();

  constructor(
    private readonly stats: readonly FillerStat[],
    private readonly workId: string,
    private readonly afterStrike: (place: FillerPlace) => unknown,
  ) {
    this.#renderFillerOverview();
  }

  /** Puts the section back on the sheet in which the words were counted. False when the sheet holds another text. */
  async #openSection(): Promise<boolean> {
    if (refusesOtherWork(this.workId)) return false;
    const present = sectionOnSheet();
    const isThere = !this.#section || !present || present === this.#section;
    return isThere || !!(await window.TintenkateChapterMode?.enter(this.#section!));
  }

  /** Shows an occurrence in the sheet and here. The index goes round at both ends; a word that is gone closes the navigator. */
  async openFillerWord({ word, index }: FillerPlace) {
    if (!(await this.#openSection())) return;
    clearStyleMarks();
    const occurrences = collectFillerOccurrences(word);
    const total = occurrences.length;
    if (!total) return this.#close();
    const wrapped = ((index % total) + total) % total;
    const occurrence = occurrences[wrapped]!;
    this.#visit = { word, index: wrapped, indexNow: holdFillerOccurrence(word, wrapped, occurrence), total, context: occurrence.context() };
    occurrence.mark();
    this.#renderFillerOverview();
    this.element.querySelector('.fw-nav')?.scrollIntoView({ block: 'nearest' });
  }

  #close() {
    clearStyleMarks();
    this.#visit = null;
    this.#renderFillerOverview();
  }

  /**
   * What makes a control act and keep the keyboard through the redrawing. The mouse leaves it to the sheet; a second press of
   * Enter there would replace the selected word.
   */
  #control(name: string, act: () => unknown) {
    const onclick = async ({ detail }: MouseEvent) => {
      await act();
      if (detail > 0) return;
      const again = document.querySelector<HTMLElement>(`.fw-box [data-control="${name}"]`) ?? document.querySelector('.fw-chip');
      again?.focus({ preventScroll: true });
    };
    return { type: 'button', 'data-control': name, onclick };
  }

  #renderFillerOverview() {
    const { stats } = this;
    const hidden = stats.length - FILLER_CHIPS_VISIBLE;
    const toggle = this.#control('more', () => {
      fillerShowAll = !fillerShowAll;
      this.#renderFillerOverview();
    });
    const more = fillerShowAll ? '▲ weniger anzeigen' : `＋ ${counted(hidden, 'weiterer Begriff', 'weitere Begriffe')}`;
    fill(
      this.element,
      el(
        'header',
        { class: 'fw-head' },
        el('b', {}, '🟣 Füllwort-Übersicht'),
        el('small', {}, `${counted(fillerTotal(stats), 'Stelle', 'Stellen')} · ${counted(stats.length, 'Begriff', 'Begriffe')}`),
      ),
      el(
        'p',
        { class: 'fw-hint' },
        'ℹ ',
        el('b', {}, 'Prüfstellen, keine Fehler.'),
        ' Die Erkennung arbeitet mit einer Wortliste und kennt den Zusammenhang nicht.',
        el('br'),
        'Ein „irgendwann“ oder „doch“ kann im Dialog oder für den Sinn wichtig sein – bitte jede Stelle im Kontext ansehen, bevor du etwas streichst.',
      ),
      el(
        'div',
        { class: 'tk-pills' },
        ...(fillerShowAll ? stats : stats.slice(0, FILLER_CHIPS_VISIBLE)).map(stat => this.#chip(stat)),
        hidden > 0 && el('button', { ...toggle, class: 'fw-more tk-quiet tk-small' }, more),
      ),
      this.#visit && this.#visited(this.#visit),
    );
  }

  /** Goes from the shown occurrence to another one. When the text has lost it, the next one has its index. */
  async #step({ word, index, indexNow }: Visit, by: number) {
    if (!(await this.#openSection())) return;
    const now = indexNow();
    await this.openFillerWord({ word, index: now < 0 ? index + Math.min(by, 0) : now + by });
  }

  /** Strikes the shown occurrence, never another one that has taken its number. */
  async #strike(visit: Visit) {
    if (!(await this.#openSection())) return;
    const place = { word: visit.word, index: visit.indexNow() };
    if (place.index < 0) await this.#step(visit, 0);
    else if (await removeCurrentFillerOccurrence(place, this.workId)) await this.afterStrike(place);
  }

  #chip({ word, count, dialogue }: FillerStat) {
    const visit = this.#visit?.word === word ? this.#visit : null;
    return el(
      'button',
      {
        ...this.#control(word, () => (visit ? this.#step(visit, 1) : this.openFillerWord({ word, index: 0 }))),
        class: visit ? 'fw-chip active' : 'fw-chip',
        'data-fw': encodeURIComponent(word),
        title: `${count}× gesamt${dialogue ? ` · davon ${dialogue}× in wörtlicher Rede` : ''}`,
      },
      `${word} `,
      el('b', {}, `${count}×`),
      dialogue > 0 && el('small', {}, `🗨 ${dialogue}`),
    );
  }

  #visited(visit: Visit) {
    const { word, index, total, context } = visit;
    const { before, match, after, cutBefore, cutAfter, inDialogue } = context;
    const step = (by: number) => () => this.#step(visit, by);
    const icon = (sign: string, title: string, act: () => unknown) =>
      el('button', { ...this.#control(title, act), class: 'tk-icon tk-small', title }, sign);
    return el(
      'div',
      { class: 'fw-nav' },
      el(
        'header',
        {},
        el('span', {}, `„${word}“ · Fundstelle `, el('b', {}, index + 1), ' von ', el('b', {}, total)),
        icon('◀', 'Vorherige Fundstelle', step(-1)),
        icon('▶', 'Nächste Fundstelle', step(1)),
        icon('✕', 'Schließen', () => this.#close()),
      ),
      el('span', { class: `fw-tag ${inDialogue ? 'dlg' : 'narr'}` }, inDialogue ? '🗨 in wörtlicher Rede' : '📖 im Erzähltext'),
      el('p', { class: 'fw-context' }, cutBefore && '…', before, el('b', { class: 'fw-hit' }, match), after, cutAfter && '…'),
      findingActions(
        findingAction('📍 Zum Text', step(0)),
        el(
          'button',
          {
            ...this.#control('strike', () => this.#strike(visit)),
            class: 'fw-del tk-quiet tk-small',
            title: 'Zeigt zuerst eine Vorschau und fragt nach',
          },
          '✕ Diese Stelle streichen …',
        ),
      ),
    );
  }
}
