/*
 * Asks the AI for back-cover texts about the loaded book and offers them as editable cards. A
 * click on the button runs suggest(), which takes an excerpt, lets the shared AiTool carry out the
 * request and passes the parsed texts to renderBlurbSuggestions. The cover itself changes only
 * when the author takes over a card. forgetBlurbs cancels the request and empties the box, since
 * the texts belong to one book.
 */
import { AiTool, readNote } from '../../ai/published';
import { counted } from '../../lib/text';
import { markDone } from '../../lib/ui/busy';
import { el, fill, hide, show } from '../../lib/ui/dom';
import { live } from '../active-cover';
import { control, onClick } from '../controls';
import { type BlurbSuggestion, blurbPrompt, excerptOf, parseBlurbSuggestions, systemPrompt } from './blurb-request';
import { select } from './selection';

const status = control<HTMLElement>('coverBlurbAiStatus');
const box = control<HTMLElement>('coverBlurbSuggestions');
const tool = new AiTool();

function say(state: 'working' | 'success' | 'error', text: string) {
  // Replaces the whole class list, so the state shown before does not linger beside the new one.
  status.className = `cover-ai-blurb-status ${state}`;
  status.textContent = text;
  show(status);
}

function suggestionOf({ text, kind }: BlurbSuggestion, index: number) {
  const title = `Vorschlag ${index + 1}`;
  const field = el('textarea', { rows: 7, 'aria-label': title }, text);
  const take = () => {
    // Read at the click, so the author's edits in the card are taken over and not the text as it
    // was delivered.
    const blurb = field.value.trim();
    if (!blurb) return;
    void live.change(cover => (cover.blurb = blurb));
    select({ layer: 'blurb' });
    markDone(button, '✓ Übernommen', 1300);
  };
  const button = el('button', { type: 'button', class: 'tk-small', onclick: take }, '✓ Diesen Klappentext übernehmen');
  return el('div', { class: 'cover-blurb-suggestion' }, el('header', {}, el('b', {}, title), el('small', {}, kind)), field, button);
}

function renderBlurbSuggestions(texts: BlurbSuggestion[], read: string) {
  fill(box, ...texts.map(suggestionOf));
  show(box);
  say(
    'success',
    `✓ ${counted(texts.length, 'Vorschlag', 'Vorschläge')} erstellt. Du kannst jeden Text noch bearbeiten und dann direkt übernehmen. ${read}`,
  );
}

async function suggest() {
  // The whole book, also while the sheet holds only one chapter.
  const book = window.fullText?.() ?? '';
  const excerpt = excerptOf(book);
  // Also reached by a book of nothing but white space, as excerptOf trims it to an empty string.
  if (!excerpt) return say('error', 'Im aktuell geladenen Werk wurde noch kein Manuskripttext gefunden.');
  if (!window.callAiTask) return say('error', 'Die KI-Zentrale ist noch nicht bereit. Bitte prüfe unter System deine KI-Verbindung.');
  await tool.run({
    button: control<HTMLButtonElement>('coverGenerateBlurbBtn'),
    busyText: '✨ KI liest dein Buch …',
    wait() {
      hide(box);
      say('working', 'Das aktuell geladene Buch wird analysiert. Gleich erscheinen drei Klappentext-Varianten …');
    },
    async ask(ask) {
      // Kept in a variable because the parser needs the very prompt that was sent, to drop texts
      // that merely repeat it.
      const prompt = blurbPrompt(live.record, excerpt);
      const texts = parseBlurbSuggestions(await ask('novel', prompt, systemPrompt), prompt);
      if (!texts.length) throw new Error('Die KI hat keine verwertbaren Vorschläge geliefert.');
      return texts;
    },
    show(texts, cutOff) {
      // The excerpt can be longer than the book: of 18,001 characters it takes 18,000 and adds two
      // markers and blank lines. Without the limit the note would count more as read than there
      // is.
      const read = readNote(Math.min(excerpt.length, book.length), book.length, '');
      renderBlurbSuggestions(texts, `${read} ${cutOff()}`.trim());
    },
    fail: message => say('error', `KI-Klappentext fehlgeschlagen: ${message}`),
    drop: () => hide(status),
  });
}

export const installBlurbs = () => onClick('coverGenerateBlurbBtn', suggest);

/** Suggestions are about one book, and so is an answer that is still under way. */
export function forgetBlurbs() {
  tool.cancel();
  fill(box);
  hide(box);
  hide(status);
}
