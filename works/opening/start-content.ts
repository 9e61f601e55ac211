/*
 * Reads the welcome project, from the desktop bridge if that gives text and otherwise by fetching,
 * and fills gaps in its work record with defaults.
 */
import { asPages } from '../page-copies';
import type { ProjectBundle, WorkRecord } from '../published';

/** What the program ships as its first work. */
export interface StartContent {
  work: WorkRecord;
  pages: string[];
  data: Partial<ProjectBundle['data']>;
}

async function readFile(): Promise<unknown> {
  const text = await window.desktopAPI?.readStartseite?.();
  // An empty answer counts as none and leads on to the fetch, but text that is no JSON rejects
  // here without trying it.
  if (text) return JSON.parse(text);
  const answer = await fetch('./startseite.json', { cache: 'no-store' });
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  return answer.json();
}

/** Reads the welcome work that ships with the program. Rejects when it is missing or no project. */
export async function readStartContent(now = Date.now()): Promise<StartContent> {
  const { work, data } = ((await readFile()) ?? {}) as Partial<ProjectBundle> & { work?: Partial<WorkRecord> };
  if (!work || !Array.isArray(data?.pages)) throw new Error('Ungültiges startseite.json-Format');
  const pages = asPages(data.pages) ?? ['<p><br></p>'];
  // A goal of 0, or one that is no number, becomes 80000. Status and both times are set here
  // whatever the file says.
  return {
    pages,
    data,
    work: {
      id: String(work.id || 'tintenkate_startseite'),
      title: work.title || 'Willkommen',
      genre: work.genre || 'Roman / Belletristik',
      goal: Number(work.goal) || 80000,
      coverImage: work.coverImage || null,
      createdAt: now,
      updatedAt: now,
      pageSize: work.pageSize || '6x9',
      orientation: work.orientation || 'portrait',
      status: 'done',
      pages,
    },
  };
}
