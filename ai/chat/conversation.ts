/** The bubbles of the chat. Every message goes out on its own, and nothing of the conversation is stored. */

import { byId, el, fill } from '../../lib/ui/dom';
import { askToFill } from '../../lib/ui/missing';
import { nativeAlert } from '../../lib/ui/native-box';
import { copyAnswer, cutOffLine, DROPPED, isAskedWork } from '../answers';
import { appendAnswer, type ChapterEnd, sheetEnd, textBefore } from '../chapter-end';
import { quoted } from '../manuscript-text';
import { withoutCourtesies } from '../reply/courtesies';
import { NothingNew, readAnswer } from '../reply/prose';
import { getSelectedText } from '../selection';
import { AiTool } from '../tool';

const tool = new AiTool();
let isSending = false;

const history = () => byId('aiChatHistory')!;
const scrollToEnd = () => history().scrollTo({ top: history().scrollHeight });
const said = (text: string) => [el('b', {}, '🤖 Schreibassistent'), el('div', {}, text)];

function bookContext(place: ChapterEnd): string {
  const selected = getSelectedText() || String(getSelection()).trim();
  if (selected.length > 5) return `[Markierter Textauszug]:\n"${selected}"`;
  return `[Aktueller Manuskript-Auszug]:\n${quoted(textBefore(place, 2500))}`;
}

const systemPrompt = () => `Du bist ein erstklassiger Co-Autor, Romanlektor und kreativer Schreibpartner für einen Autor.
Gehe direkt und konstruktiv auf die Frage des Autors ein. Antworte in hoher literarischer Qualität auf Deutsch.
WELT-KONTEXT: ${window.getWorldCodexContext?.().slice(0, 800) || 'Standard-Welt'}.`;

async function copy(text: string) {
  if (await copyAnswer(text)) await window.customAlert?.('Zwischenablage', 'Der Text wurde erfolgreich kopiert!', '📋', 'KOPIERT');
}

async function keepAsNote(text: string, workId: string) {
  if (!isAskedWork(workId)) return;
  const isStored = await window.addResearchNote?.({ id: `rec_ai_${Date.now()}`, type: 'idea', title: 'KI-Vorschlag', text });
  if (isStored) await nativeAlert('✓ Als Recherche-Notiz gespeichert!');
}

function actions(text: string, place: ChapterEnd) {
  const button = (label: string, onclick: () => unknown) => el('button', { type: 'button', class: 'tk-quiet tk-small', onclick }, label);
  return el(
    'div',
    { class: 'ai-msg-actions' },
    button('⬇ In Text', () => appendAnswer(place, withoutCourtesies(text, 'Text'))),
    button('📋 Kopieren', () => copy(text)),
    button('📌 Als Notiz', () => keepAsNote(text, place.workId)),
  );
}

/** Sends a quick button's message, or else what stands in the input. Does nothing while an answer is awaited. */
export async function sendMessage(given?: string) {
  const input = byId<HTMLTextAreaElement>('aiChatInput')!;
  const message = (given ?? input.value).trim();
  if (isSending) return askToFill(input, 'Bitte warte, bis die Antwort da ist.');
  if (!message) return askToFill(input, 'Bitte gib eine Nachricht ein.');
  input.value = '';
  const place = sheetEnd();
  const prompt = byId<HTMLInputElement>('aiIncludeContext')?.checked ? `${message}\n\n${bookContext(place)}` : message;
  const bubble = el('div', { class: 'ai-msg bot', id: `bot_load_${Date.now()}` }, ...said('Denkt nach und tippt …'));
  history().append(el('div', { class: 'ai-msg user' }, message), bubble);
  scrollToEnd();
  // A bubble that was cleared away meanwhile takes its answer along.
  const answer = (text: string, hasActions = true, note = '') => {
    bubble.removeAttribute('id');
    fill(bubble, ...said(text), cutOffLine(note), hasActions && actions(text, place));
    if (bubble.isConnected) scrollToEnd();
  };
  isSending = true;
  await tool.run({
    async ask(ask) {
      const reply = readAnswer(await ask('chat', prompt, systemPrompt()), prompt);
      if (!reply) throw new Error('Keine Antwort von der gewählten KI erhalten.');
      return reply;
    },
    show: (reply, cutOff) => answer(reply, true, cutOff()),
    fail(reason, error) {
      if (error instanceof NothingNew) return answer(reason, false);
      bubble.classList.add('is-bad');
      answer(`❌ Fehler: ${reason}\n(Bitte prüfe das gewählte Modell unter „System“.)`, false);
    },
    drop: () => answer(DROPPED, false),
  });
  isSending = false;
}

/** Asks first. */
export async function clearConversation() {
  const isConfirmed = await window.customConfirm?.(
    'Chatverlauf zurücksetzen',
    'Möchtest du den bisherigen Chatverlauf mit dem Schreibassistenten wirklich leeren?',
    '🗑️ Verlauf leeren',
    'Abbrechen',
    true,
    'KI-ASSISTENT',
  );
  const greeting = said('Chatverlauf zurückgesetzt. Wie kann ich dir bei deiner Geschichte helfen?');
  if (!isConfirmed) return;
  tool.cancel();
  fill(history(), el('div', { class: 'ai-msg bot' }, ...greeting));
}
