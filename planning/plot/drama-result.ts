import { type Consultation, chapterPassage, Job, type Passage } from '../../ai/published';
import { part, tell } from '../controls';
import { onWorkLeft, shownWork } from '../shown-work';
import type { Question } from './prompts';

interface Report extends Consultation {
  question: Question;
}

const jobs = new Set<Job>();

/** Gives buttons the questions that they put to a model, by id. Pressed again, one shows what it has ordered before. */
export function onAsk(questions: Record<string, (job: Job) => unknown>) {
  for (const [buttonId, ask] of Object.entries(questions)) {
    const job = new Job({ buttonId, task: 'drama', draw: (...shown) => window.showJob?.(...shown) });
    jobs.add(job);
    part(buttonId).addEventListener('click', () => job.reopen() || void ask(job));
  }
}

// Neither a report on the work before nor the wait for one stays in sight.
onWorkLeft(() => {
  for (const job of jobs) job.end();
});

/** Asks the model for plots and shows its answer in the result dialog, from where the author may take it into the book. */
export const report = (job: Job, { question, ...around }: Report) => job.consult({ failure: message => message, ...around }, ...question);

/** The same about the first `limit` characters of the open chapter. Without text the author is told. */
export function reportOnText(job: Job, kicker: string, limit: number, reportFor: (text: string) => Omit<Report, 'read'>, notice?: string) {
  const passage = neededText(kicker, notice);
  if (!passage) return;
  const excerpt = passage.excerpt(limit);
  return report(job, { ...reportFor(excerpt.text), read: passage.readNote(excerpt) });
}

/** What the writing sheet stands for; null while it holds another work or nothing, and then the author is told. */
export function neededText(kicker: string, notice = 'Kein Text im Manuskript vorhanden.'): Passage | null {
  const passage = window.TintenkateSession?.workId === shownWork() ? chapterPassage() : null;
  if (passage?.text) return passage;
  void tell('Kein Text', notice, '⚠️', kicker);
  return null;
}
