import { sizes } from '../../frame/published';
import { cleanBookPages } from '../../lib/clean-html';
import { isDataTooDeep, tooDeepText } from '../../lib/too-deep';
import { isPicture } from '../covers/covers';
import type { PackedItem, ProjectBundle, ProjectData } from '../published';
import { furtherLines, isSound } from './further-records';

// A project file may come from anywhere. What is read from it is text, numbers and lists of records, or it is refused.

type Members = Record<string, unknown>;

const isRecord = (value: unknown): value is Members => typeof value === 'object' && value !== null && !Array.isArray(value);
const isMissing = (value: unknown) => value === undefined || value === null;

/** Whether this is a project file at all. */
export const isProject = (value: unknown): value is ProjectBundle => isRecord(value) && isRecord(value.work) && isRecord(value.data);

function damaged(part: string): never {
  throw new Error(`Die Projektdatei ist beschädigt: ${part} kann nicht gelesen werden. Es wurde nichts verändert.`);
}

/** Long enough for every title; a longer one is no title. */
const longestName = 300;

function name(value: unknown, part: string): string {
  if (isMissing(value)) return '';
  if (typeof value !== 'string' && typeof value !== 'number') damaged(part);
  return String(value).slice(0, longestName);
}

function list<T>(value: unknown, part: string): T[] {
  if (isMissing(value)) return [];
  if (!Array.isArray(value) || !value.every(isRecord)) damaged(part);
  return value as T[];
}

function texts(value: unknown, part: string): string[] {
  if (isMissing(value)) return [];
  if (!Array.isArray(value) || !value.every(text => typeof text === 'string')) damaged(part);
  return value;
}

function codex(value: unknown): ProjectData['codex'] {
  const part = 'der Kodex';
  if (isMissing(value)) return {};
  if (!isRecord(value)) damaged(part);
  for (const member of ['chars', 'worldEntities', 'relations']) list(value[member], part);
  return value;
}

function chapterMap(value: unknown): ProjectData['chapSubplots'] {
  if (isMissing(value)) return {};
  if (!isRecord(value) || !Object.values(value).every(Array.isArray)) damaged('die Zuordnung der Handlungsstränge');
  return value as ProjectData['chapSubplots'];
}

/** A link that leads elsewhere than into the web stays as a note. */
function researchItem(item: PackedItem): PackedItem {
  if (item.type !== 'link' || /^https?:\/\//i.test(item.url)) return item;
  return { id: item.id, title: item.title, addedAt: item.addedAt, type: 'note', text: String(item.url ?? '') };
}

function furtherMembers(data: ProjectData): Members {
  const lines = furtherLines.filter(line => data[line.project] !== undefined);
  for (const line of lines) if (!isSound(line, data[line.project])) damaged(`„${line.holds}“`);
  return Object.fromEntries(lines.map(({ project }) => [project, data[project]]));
}

/** The project with everything checked and every text cleaned. Rejects with a sentence for the author when something is damaged. */
export async function checkProject({ work, data, ...rest }: ProjectBundle): Promise<ProjectBundle> {
  const goal = isMissing(work.goal) ? 80000 : Number(work.goal);
  const checked: ProjectBundle = {
    ...rest,
    work: {
      id: name(work.id, 'die Kennung'),
      title: name(work.title, 'der Titel').trim() || 'Mein Roman',
      genre: name(work.genre, 'das Genre') || 'Belletristik',
      goal: Number.isFinite(goal) ? goal : 80000,
      pageSize: Object.hasOwn(sizes, work.pageSize) ? work.pageSize : 'a5',
      orientation: work.orientation === 'landscape' ? 'landscape' : 'portrait',
      ...(!isMissing(work.author) && { author: name(work.author, 'der Autorenname') }),
      ...(typeof work.coverImage === 'string' && isPicture(work.coverImage) && { coverImage: work.coverImage }),
    },
    data: {
      pages: texts(data.pages, 'das Manuskript'),
      codex: codex(data.codex),
      subplots: list(data.subplots, 'die Handlungsstränge'),
      chapSubplots: chapterMap(data.chapSubplots),
      storycards: list(data.storycards, 'die Storykarten'),
      timeline: list(data.timeline, 'die Zeitleiste'),
      testleser: list(data.testleser, 'das Feedback der Testleser'),
      research: list<PackedItem>(data.research, 'die Recherche').map(researchItem),
      comments: list(data.comments, 'die Kommentare'),
      snapshots: list(data.snapshots, 'die gespeicherten Fassungen'),
      ...furtherMembers(data),
    },
  };
  if (isDataTooDeep(checked)) throw new Error(tooDeepText);
  // Cleaning takes time; it begins when the rest is known to be sound.
  const { pages, snapshots } = checked.data;
  checked.data.pages = await cleanBookPages(pages);
  checked.data.snapshots = [];
  for (const version of snapshots) {
    const clean = await cleanBookPages(texts(version.pages, 'eine gespeicherte Fassung'));
    checked.data.snapshots.push({ ...version, pages: clean });
  }
  return checked;
}
