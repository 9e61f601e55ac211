import { readReport } from '../../ai/published';
import { liveEditor } from '../../core/editor/published';
import type { ResultState } from '../../review/published';
import { tell, toolOfWork } from '../controls';
import { onWorkLeft, shownWork } from '../shown-work';
import type { Question } from './prompts';

type Result = [title: string, content: string, state: ResultState];

interface Report {
  /** Title and text of the dialog while the model is at work. */
  waiting: [string, string];
  question: Question;
  result: (reply: string) => Result;
  failure?: (message: string) => Result;
}

/** One for all, because their answers share one dialog. */
const reporter = toolOfWork();

// Neither a report on the work before nor the wait for one stays in sight.
onWorkLeft(() => window.closeDramaResult?.());

/** Asks the model for plots and shows its answer in the result dialog, from where the author may take it into the book. */
export function report({ waiting, question, result, failure = message => ['Fehler', message, 'failed'] }: Report) {
  return reporter.run({
    wait: () => window.showDramaResult?.(...waiting, 'waiting'),
    ask: async ask => readReport(await ask('drama', ...question), question),
    show: reply => window.showDramaResult?.(...result(reply)),
    fail: message => window.showDramaResult?.(...failure(message)),
  });
}

/**
 * The text on the writing sheet; the pages of the page view are no part of it. In chapter mode it is the open section's, and the
 * whole book's when that section has none.
 */
export function sheetText(): string {
  if (window.TintenkateSession?.workId !== shownWork()) return '';
  const doc = liveEditor()?.state.doc;
  const text = doc?.textBetween(0, doc.content.size, '\n\n', leaf => (leaf.type.name === 'hard_break' ? '\n' : ''));
  return text?.trim() || (window.fullText?.().trim() ?? '');
}

/** The same for a tool that needs it: when there is none, the author is told. */
export function neededText(kicker: string, notice = 'Kein Text im Manuskript vorhanden.'): string {
  const text = sheetText();
  if (!text) void tell('Kein Text', notice, '⚠️', kicker);
  return text;
}
