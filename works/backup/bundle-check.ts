import { sizes } from '../../frame/published';
import { cleanBookHtml, cleanBookPages } from '../../lib/clean-html';
import { plainData } from '../../lib/json-file';
import { withPictures, withStandIns } from '../../lib/stand-ins';
import { LongText } from '../../lib/store/long-text';
import { allWorkKeys } from '../../lib/store/stored-keys';
import { isObject } from '../../lib/store/work-record';
import { standardStrands } from '../../planning/published';
import { isPicture } from '../covers/covers';
import { untitled } from '../library/library';
import type { Pages } from '../page-copies';
import type { PackedItem, ProjectBundle, ProjectData, ProjectRecords } from '../published';
import { furtherLines, isSound } from './further-records';

// A project file may come from anywhere: what is read from it is text, numbers and lists of records. The writer goes by the same
// rules, so that no file of the program holds what its reader refuses.

type Members = Record<string, unknown>;

const isMissing = (value: unknown) => value === undefined || value === null;

/** Whether this is a project file at all. */
export const isProject = (value: unknown): value is ProjectBundle => isObject(value) && isObject(value.work) && isObject(value.data);

/** Long enough for every title; a longer one is no title. */
const longestName = 300;

const text = (value: unknown) => (typeof value === 'string' || typeof value === 'number' ? String(value) : '');
const name = (value: unknown) => text(value).slice(0, longestName);

/** The records of a list. Whatever else stands in it was never shown anywhere. Undefined when it is no list. */
function records<T>(value: unknown): T[] | undefined {
  if (isMissing(value) || (isObject(value) && !Object.keys(value).length)) return [];
  return Array.isArray(value) ? (value.filter(isObject) as T[]) : undefined;
}

function codex(value: unknown): ProjectData['codex'] | undefined {
  if (isMissing(value)) return {};
  if (!isObject(value)) return undefined;
  const lists = ['chars', 'worldEntities', 'relations'].filter(list => !isMissing(value[list])).map(list => [list, records(value[list])]);
  return lists.every(([, list]) => list) ? { ...value, ...Object.fromEntries(lists) } : undefined;
}

function chapterMap(value: unknown): ProjectData['chapSubplots'] | undefined {
  if (isMissing(value)) return {};
  if (!isObject(value) || !Object.values(value).every(Array.isArray)) return undefined;
  return value as ProjectData['chapSubplots'];
}

/** An item whose texts are texts. A link that leads elsewhere than into the web stays as a note. */
function researchItem(stored: PackedItem): PackedItem {
  const texts = ['id', 'title', 'text', 'url', 'author', 'year', 'name', 'mime'].filter(member => member in stored);
  const item = { ...stored, ...Object.fromEntries(texts.map(member => [member, text(Reflect.get(stored, member))])) } as PackedItem;
  if (item.type !== 'link' || /^https?:\/\//i.test(item.url)) return item;
  return { id: item.id, title: item.title, addedAt: item.addedAt, type: 'note', text: item.url };
}

/** How the members that every project file has are read, in their order; undefined for what can't be read. */
const fixedMembers: Record<string, (member: unknown) => unknown> = {
  codex,
  subplots: records,
  chapSubplots: chapterMap,
  storycards: records,
  timeline: records,
  testleser: records,
  research: member => records<PackedItem>(member)?.map(researchItem),
  comments: records,
  snapshots: records,
};

const nameOf = (member: string) => allWorkKeys.find(({ project }) => project === member)!.holds;

/** The records of a project without its text, as they are read, and the names of those that can't be. */
export function soundRecords(data: Members): { records: ProjectRecords; lost: string[] } {
  const sound: Members = {};
  const lost: string[] = [];
  for (const [member, read] of Object.entries(fixedMembers)) {
    const record = read(plainData(data[member]));
    if (record === undefined) lost.push(nameOf(member));
    sound[member] = record ?? read(null);
  }
  for (const line of furtherLines) {
    const record = plainData(data[line.project]);
    if (record === undefined) continue;
    const isReadable = isSound(line, record);
    sound[line.project] = isReadable ? record : null;
    if (!isReadable) lost.push(line.holds);
  }
  if (Array.isArray(data.missing)) sound.missing = data.missing.map(name).filter(Boolean);
  return { records: sound as ProjectRecords, lost };
}

/** The work as a library entry can have it. */
function soundWork(stored: Members): ProjectBundle['work'] {
  const work = plainData(stored) as Partial<Record<keyof ProjectBundle['work'], unknown>>;
  const goal = isMissing(work.goal) ? 80000 : Number(work.goal);
  const pageSize = text(work.pageSize) as keyof typeof sizes;
  return {
    id: name(work.id),
    title: name(work.title).trim() || untitled,
    genre: name(work.genre) || 'Belletristik',
    goal: Number.isFinite(goal) ? goal : 80000,
    pageSize: Object.hasOwn(sizes, pageSize) ? pageSize : 'a5',
    orientation: work.orientation === 'landscape' ? 'landscape' : 'portrait',
    ...(name(work.author) && { author: name(work.author) }),
    // Null says that it has none. An older file says nothing then.
    ...(work.coverImage === null && { coverImage: null }),
    ...(typeof work.coverImage === 'string' && isPicture(work.coverImage) && { coverImage: work.coverImage }),
  };
}

/** A long text is cleaned without its pictures, which are nothing but Base64. */
async function cleanPages(pages: Pages): Promise<Pages> {
  const clean: (string | LongText)[] = [];
  for (const page of pages) {
    const { html, pictures } = typeof page === 'string' ? { html: page, pictures: [] } : withStandIns(page);
    clean.push(withPictures(await cleanBookHtml(html), pictures));
  }
  return clean;
}

export interface CheckedProject {
  project: ProjectBundle;
  /** What of it can't be read, in the author's words. */
  lost: string[];
}

/**
 * The project with everything checked and every text cleaned. What can't be read of the rest does not lock in the manuscript; rejects
 * with a sentence for the author only when that is damaged itself.
 */
export async function checkProject({ work, data, ...rest }: ProjectBundle): Promise<CheckedProject> {
  const { records, lost } = soundRecords(data);
  // Earlier versions wrote none where the author still worked with the standard ones; her marks and cards name them.
  if (data.strandChapters === undefined && !records.subplots.length) records.subplots = standardStrands();
  const pages: unknown = data.pages ?? [];
  if (!Array.isArray(pages) || !pages.every(page => typeof page === 'string' || page instanceof LongText)) {
    throw new Error('Die Projektdatei ist beschädigt: Das Manuskript kann nicht gelesen werden.');
  }
  const checked = { ...rest, work: soundWork(work), data: { ...records, pages: await cleanPages(pages) } } as ProjectBundle;
  checked.data.snapshots = [];
  for (const version of records.snapshots) {
    const texts = Array.isArray(version.pages) ? version.pages.filter(page => typeof page === 'string') : [];
    try {
      checked.data.snapshots.push({ ...version, pages: await cleanBookPages(texts) });
    } catch {
      lost.push(`Version „${name(version.title)}“`);
    }
  }
  return { project: checked, lost };
}
