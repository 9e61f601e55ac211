import { publish } from '../../lib/publish';
import { markDone } from '../../lib/ui/busy';
import { byId } from '../../lib/ui/dom';
import { AnswerBox } from '../answer-box';
import { appendAnswer, type ChapterEnd, sheetEnd, textBefore } from '../chapter-end';
import { withoutChapterLine } from '../reply/chapter-line';
import { readAnswer, readNewText, readRevision, type TextQuestion } from '../reply/prose';
import { updateCoachBadge } from '../routing/news';
import { getSelectedText, getShownPassage } from '../selection';
import { type CoachRequest, coachPrompt, coachRequests, endContext, systemPrompts } from './coach-prompts';
import type { CoachButton } from './install';

const FALLBACK_NOTE = '\n\n⚠️ Online-KI fehlgeschlagen:\n';

const box = new AnswerBox({
  wrapId: 'coachResultWrap',
  textId: 'coachResultText',
  waiting: 'Schreibcoach liest den Text und überlegt …',
  nothing: 'Keine Antwort erhalten.',
});

/** Reads the reply as what was asked for: new text, a revision, or an answer to a question. */
function readReply(reply: string, { mode, isRevision }: CoachRequest, passage: string, question: TextQuestion): string {
  if (mode === 'chat') return readAnswer(reply, question.prompt);
  const text = isRevision ? readRevision(reply, passage, question) : readNewText(reply, question);
  return withoutChapterLine(text) || text;
}

/** The chapter that the newest answer was asked for. */
let place: ChapterEnd | null = null;

function askCoach(request: CoachRequest) {
  const { instruction, mode, name, wish = '' } = request;
  place = sheetEnd();
  const passage = request.passage ?? textBefore(place, 4500);
  const context = request.context ?? endContext(passage);
  publish({ lastAiFallbackReason: '' });
  updateCoachBadge();
  return box.ask(async ask => {
    const prompt = coachPrompt(context, window.getStoryFacts?.().chars ?? [], instruction);
    const question = { prompt, system: systemPrompts[mode], name, wishes: [wish] };
    const answer = readReply(await ask('lektor', prompt, question.system), request, passage, question);
    return answer && window.lastAiFallbackReason ? answer + FALLBACK_NOTE + window.lastAiFallbackReason : answer;
  });
}

/** Whether the button speaks of the marked text: it means what the author sees marked, whoever has done it. */
const revisesMarkedText = (button: CoachButton) => button !== 'coachContinueBtn' && button !== 'coachSendBtn';

export async function pressCoachButton(button: CoachButton) {
  const field = byId<HTMLTextAreaElement>('coachPromptInput')!;
  const marked = getSelectedText() || (revisesMarkedText(button) ? getShownPassage() : '');
  const request = coachRequests[button](field.value.trim(), marked);
  if (!request) return;
  if (request.wish) field.value = '';
  await askCoach(request);
}

/** What is selected in the answer, or else all of it as the author has edited it. */
function chosenText(): string {
  const selection = getSelection();
  const isInside = !!selection?.rangeCount && box.element.contains(selection.getRangeAt(0).commonAncestorContainer);
  // biome-ignore lint/performance/useDomNodeTextContent: a line break that the author has typed may be an element
  return (isInside && String(selection).trim()) || box.element.innerText.trim();
}

export async function insertCoachAnswer() {
  const text = chosenText().split(FALLBACK_NOTE)[0]!;
  if (box.workId && place && text && (await appendAnswer(place, text))) markDone(byId('coachInsertBtn'), '✓ Eingefügt!', 1200);
}
