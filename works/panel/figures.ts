import { holdsSearched } from '../../lib/text';
import type { WorkRecord, WorkStatus } from '../published';

/** What a card says about its work, apart from any page. */

interface StatusInfo {
  label: string;
  cls: string;
  /** What a click on the badge makes of it. */
  next: WorkStatus;
}

const statuses: Record<WorkStatus, StatusInfo> = {
  draft: { label: 'In Arbeit', cls: 'work-status-draft', next: 'revision' },
  revision: { label: 'Überarbeiten', cls: 'work-status-revision', next: 'done' },
  review: { label: 'Lektorat', cls: 'work-status-review', next: 'draft' },
  done: { label: 'Fertig', cls: 'work-status-done', next: 'draft' },
  idea: { label: 'Idee', cls: 'work-status-idea', next: 'draft' },
};

/** An unknown status behaves like a draft, except that it has to be one first. */
export function getWorkStatusInfo(status: string | undefined): StatusInfo {
  if (!status) return statuses.draft;
  return Object.hasOwn(statuses, status) ? statuses[status as WorkStatus] : { ...statuses.draft, next: 'draft' };
}

/** When a work was last changed, as its card says it. */
export function formatTimeAgo(time: number | undefined, now = Date.now()): string {
  if (!time) return '';
  const minutes = Math.floor((now - time) / 60000);
  if (minutes < 2) return 'gerade eben';
  if (minutes < 60) return `vor ${minutes} Min.`;
  const hours = Math.floor(minutes / 60);
  if (hours < 24) return `vor ${hours} Std.`;
  const date = new Date(time);
  const twoDigits = (value: number) => String(value).padStart(2, '0');
  return `${twoDigits(date.getDate())}.${twoDigits(date.getMonth() + 1)}.`;
}

/** The word goal and how much of it is written. Without a goal both are 0. */
export function getWorkProgress(work: Pick<WorkRecord, 'goal'>, words: number): { goal: number; percent: number } {
  const goal = Number(work.goal) || 0;
  if (goal <= 0) return { goal: 0, percent: 0 };
  return { goal, percent: Math.min(100, Math.round((words / goal) * 100)) };
}

export type StatusFilter = 'all' | WorkStatus;

/** The works that the author is looking for, in the order of the library. */
export function chooseWorks(works: readonly WorkRecord[], search: string, filter: StatusFilter): WorkRecord[] {
  const says = (text: unknown) => holdsSearched(String(text ?? ''), search.trim());
  return works.filter(
    work => (says(work.title) || says(work.genre)) && (filter === 'all' || ((work.status as string) || 'draft') === filter),
  );
}
