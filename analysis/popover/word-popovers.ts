import { AiTool, cutOffLine } from '../../ai/published';
import type { DiagnosticKind } from '../../core/editor/published';
import { el, fill } from '../../lib/ui/dom';
import { anyMark, findInlineMarkAt, isSameWord, markSelectors, occurrencesOf, wordOf } from '../marking/marks';
import type { IgnoreScope } from '../published';
import { fetchSynonymsForWord, instantSynonyms } from '../words/synonyms';
import { choiceButton, hidePopover, isPopoverShown, occurrenceRow, type Point, showPopover, strips } from './popover';
import { replacerFor } from './replace';

/** One for all words: a local model answers one question at a time, and only the newest is still wanted. */
const tool = new AiTool();

type IgnoreButton = readonly [scope: IgnoreScope, className: string, label: string];

const ignoreButtons: Record<DiagnosticKind, IgnoreButton[]> = {
  repetition: [
    ['work', 'v53-ignore-rep-work', '× In diesem Werk ignorieren'],
    ['global', 'v53-ignore-rep-global', '🌐 Überall ignorieren'],
  ],
  spelling: [
    ['work', 'btn-ignore-spell', '✕ Für dieses Werk ignorieren'],
    ['global', 'v53-add-dictionary', '📖 Zum persönlichen Wörterbuch hinzufügen'],
  ],
};

function footer(kind: DiagnosticKind, word: string): HTMLElement {
  const button = ([scope, className, label]: IgnoreButton) =>
    choiceButton({ class: `${className} tk-quiet tk-small` }, () => window.TintenkateIgnoredWords?.ignore(kind, word, scope), label);
  return el('footer', {}, ...ignoreButtons[kind].map(button));
}

/** Offers alternatives for a repeated word. Resolves when they are there; a model's answer may take a while. */
export async function openRepetitionSynonymPopover(word: string, anchor?: HTMLElement | null, pointer?: Point) {
  const { aim, replace } = replacerFor('repetition', word, anchor);
  // Every opening has a list of its own, so an answer that comes late fills one that is no longer in the page.
  const list = el('div', { id: 'repSynListLive', class: 'rep-synonym-list', 'aria-live': 'polite' });
  const button = (to: string) =>
    choiceButton({ class: 'btn-synonym-item', 'data-from': word, 'data-to': to }, () => replace(to), '✦ ', el('b', {}, to));
  const offer = (alternatives: readonly string[], note = '') => {
    list.removeAttribute('aria-busy');
    fill(list, ...alternatives.map(button), !alternatives.length && el('small', {}, 'Keine Synonyme gefunden.'), cutOffLine(note));
  };

  const known = instantSynonyms(word);
  if (known) offer(known);
  else {
    list.ariaBusy = 'true';
    fill(list, el('small', {}, '🔍 Suche passende Synonyme …'));
  }
  const occurrences = occurrencesOf('repetition', word);
  const places = occurrences.length > 0 && occurrenceRow('repetition', word, occurrences, anchor);
  showPopover({
    title: `Synonyme für „${word}“:`,
    kind: 'repetition',
    word,
    onAim: aim,
    content: [places, list, footer('repetition', word)],
    anchor,
    pointer,
    onEnd: () => tool.cancel(),
  });
  if (known) return;
  await tool.run({
    ask: ask => fetchSynonymsForWord(word, ask),
    show: (alternatives, cutOff) => offer(alternatives, cutOff()),
    fail(message) {
      list.removeAttribute('aria-busy');
      fill(list, el('small', {}, `❌ ${message}`));
    },
  });
}

/** A hint stands for its words in every letter case, but a correction has the case of the very words that it replaces. */
function correctionsOf(words: string, ofHint: readonly string[]): readonly string[] {
  const hint = window.TintenkateLektorQuality?.localHints(words).find(({ wrong }) => isSameWord(wrong, words));
  return hint ? hint.correct.split('|') : ofHint;
}

/** Offers the corrections of a spelling hint. */
export function openSpellCorrectionPopover(
  wrong: string,
  corrections: string | readonly string[],
  reason: string,
  anchor?: HTMLElement | null,
  pointer?: Point,
) {
  const { aim, replace } = replacerFor('spelling', wrong, anchor);
  const button = (choice: string) =>
    choiceButton(
      { class: 'btn-correct-choice', 'data-correct': choice },
      () => replace(choice),
      el('span', {}, '✓ Auf „', el('b', {}, choice), '“ korrigieren'),
    );
  const struck = el('s', {});
  const list = el('div', { class: 'rep-synonym-list' });
  const offer = (words: string) => {
    struck.textContent = words;
    const choices = correctionsOf(words, [corrections].flat()).flatMap(choice => choice.trim() || []);
    fill(list, ...choices.map(button));
  };
  offer(anchor?.matches(markSelectors.spelling) ? wordOf(anchor) : wrong);
  const occurrences = occurrencesOf('spelling', wrong);
  const content = [
    occurrences.length > 1 && occurrenceRow('spelling', wrong, occurrences, anchor),
    el('p', { class: 'spell-finding' }, 'Prüfstelle: ', struck, el('small', {}, `Hinweis: ${reason || 'Lokale Heuristik'}`)),
    list,
    footer('spelling', wrong),
  ];
  const onAim = (mark: HTMLElement) => {
    aim(mark);
    offer(wordOf(mark));
  };
  showPopover({ title: '🔎 Lokaler Prüfhinweis:', kind: 'spelling', word: wrong, onAim, content, anchor, pointer });
}

/** Opens the popover for a click on a mark, which then goes no further. False for any other click. */
function takeMarkClick(event: MouseEvent): boolean {
  if (!(event.target instanceof Element)) return false;
  // A misspelling that comes twice is marked by both checks, and to correct it comes first.
  const misspelling = event.target.closest<HTMLElement>(markSelectors.spelling);
  const mark = misspelling ?? event.target.closest<HTMLElement>(markSelectors.repetition);
  if (!mark) return false;
  event.preventDefault();
  event.stopImmediatePropagation();
  const word = wordOf(mark);
  const pointer = { x: event.clientX, y: event.clientY };
  const { spellCorrect, spellReason } = mark.dataset;
  if (!misspelling) void openRepetitionSynonymPopover(word, mark, pointer);
  else openSpellCorrectionPopover(word, (spellCorrect || word).split('|'), spellReason || 'Lokaler Prüfhinweis', mark, pointer);
  return true;
}

function onClick(event: MouseEvent) {
  if (takeMarkClick(event) || !isPopoverShown()) return;
  const isOurs = event.target instanceof Element && event.target.closest(`.rep-synonym-popover,${strips},${anyMark}`);
  if (!isOurs && !findInlineMarkAt(event.clientX, event.clientY)) hidePopover();
}

/** Lets a click or right-click on a mark open its popover, and a click elsewhere close it. */
export function watchMarkClicks() {
  window.addEventListener('contextmenu', takeMarkClick, true);
  window.addEventListener('click', onClick, true);
}
