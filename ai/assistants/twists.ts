/*
 * Asks the model for plot twists that fit the text before the end of the sheet and shows each
 * usable one as a card. The reply passes through twistsIn, which either yields at least one
 * complete twist or throws, so the cards never have to deal with a missing field. A card's button
 * closes the dialog and appends its twist to the manuscript.
 */
import { isObject } from '../../lib/store/work-record';
import { byId, el, fill } from '../../lib/ui/dom';
import { closeModal, openModal } from '../../lib/ui/modal';
import { cutOffLine, DROPPED } from '../answers';
import { appendAnswer, type ChapterEnd, sheetEnd, textBefore } from '../chapter-end';
import { readList, UnreadableReply } from '../reply/data';
import { AiTool } from '../tool';

interface Twist {
  title: string;
  desc: string;
}

const tool = new AiTool();

/**
 * Used twice: as text in the prompt and, parsed, as an argument of readList. A change here reaches
 * both.
 */
const FORM = '[{"title": "Titel", "desc": "Beschreibung"}]';

const twistPrompt = (source: string) =>
  `Lies diesen Textausschnitt: """${source || 'Ein Protagonist ermittelt in einer Geschichte.'}""" und erfinde genau 3 unerwartete, ` +
  'dramatische Plot-Twists (1. Verrat, 2. Hindernis, 3. Geheimnis). Antworte STRENG als JSON-Array: ' +
  FORM;

/**
 * Both fields must be strings and not empty, so a title with an empty desc fails.
 */
const isTwist = (entry: object): entry is Twist =>
  ['title', 'desc'].every(name => typeof Reflect.get(entry, name) === 'string' && Reflect.get(entry, name));

/** The usable ones among the reply's first three entries. Throws when there is none. */
export function twistsIn(reply: string): Twist[] {
  try {
    // Looser than isTwist: one of the two fields is enough to count as an entry.
    const isEntry = (entry: unknown): entry is object => isObject(entry) && ('title' in entry || 'desc' in entry);
    const entries = readList(reply, entry => (isEntry(entry) ? entry : null), JSON.parse(FORM));
    // Cut first, then filtered: if the second of five entries has no desc, two twists remain and
    // the fourth doesn't move up.
    const twists = entries.slice(0, 3).filter(isTwist);
    if (twists.length) return twists;
  } catch (error) {
    // Only an unreadable reply turns into the message below; other errors pass through unchanged.
    if (!(error instanceof UnreadableReply)) throw error;
  }
  throw new Error('Keine gültigen Plot-Twists erhalten.');
}

function card({ title, desc }: Twist, place: ChapterEnd) {
  const insert = () => {
    // First, because the page behind an open dialog can't keep the caret.
    closeModal(byId('plotTwistModal'));
    void appendAnswer(place, `${title}: ${desc}`);
  };
  return el(
    'div',
    { class: 'twist-card-item tk-card' },
    el('div', { class: 'twist-card-title' }, `✦ ${title}`),
    el('div', { class: 'twist-card-text' }, desc),
    el('button', { type: 'button', class: 'twist-insert-btn', onclick: insert }, '✓ In Text übernehmen'),
  );
}

export async function generatePlotTwists() {
  const modal = byId('plotTwistModal')!;
  const content = byId('plotTwistContent')!;
  if (modal.hidden) openModal(modal);
  const say = (text: string, className: string) => fill(content, el('p', { class: className, role: 'status' }, text));
  // Taken once, before the request. The prompt and the cards share it, so a twist goes to the
  // place whose text was sent.
  const place = sheetEnd();
  await tool.run({
    wait: () => say('🎲 Würfle 3 dramatische Plot-Twists …', 'chapter-empty-state'),
    ask: async ask => twistsIn(await ask('drama', twistPrompt(textBefore(place, 1500)))),
    show: (twists, cutOff) => fill(content, ...twists.map(twist => card(twist, place)), cutOffLine(cutOff())),
    fail: message => say(`KI-Anfrage fehlgeschlagen: ${message || 'Unbekannter Fehler'}`, 'tk-note is-bad'),
    drop: () => say(DROPPED, 'tk-note'),
  });
}
