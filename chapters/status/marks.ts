/**
 * Status and point of view of the chapters, by position. Each work has a record of them, which is written at every change. The keys
 * `tintenkate.state.<position>` and `tintenkate.pov.<position>` hold the same for the active work, as earlier versions expect it.
 * Beside them the record names the chapters that had these positions, so that the marks can go with them.
 */
import { activeWorkId, readJson, readText, removeKey, textKeys, writeJson, writeText } from '../../lib/store/key-value';
import { studioKeys, workKeys } from '../../lib/store/stored-keys';
import { isObject, WorkRecordStore } from '../../lib/store/work-record';
import { type ChapterMark, moveMarks, storedChapters } from '../moved-marks';

export type MarkKind = 'state' | 'pov';
export type ChapterMarks = Record<MarkKind, Record<string, string>>;

const prefixes: Record<MarkKind, string> = { state: `${studioKeys.chapterState.name}.`, pov: `${studioKeys.chapterPov.name}.` };
const kinds = ['state', 'pov'] as const;
const ownerKey = studioKeys.chapterMarksOwner.name;

function normalise(stored: unknown): ChapterMarks {
  const texts = (values: unknown) =>
    Object.fromEntries(
      Object.entries(isObject(values) ? values : {}).filter(([position, value]) => /^\d{1,6}$/.test(position) && typeof value === 'string'),
    ) as Record<string, string>;
  const { state, pov } = isObject(stored) ? stored : ({} as Record<string, unknown>);
  return { state: texts(state), pov: texts(pov) };
}

/** Without `chapters`, an earlier version has written it, and the positions are those of the present chapters. */
interface MarksRecord extends ChapterMarks {
  chapters?: readonly ChapterMark[];
}

const records = new WorkRecordStore<MarksRecord>({
  key: workKeys.chapterMarks.key,
  isShape: isObject,
  normalise(stored) {
    const chapters = isObject(stored) && storedChapters(stored.chapters);
    return { ...normalise(stored), ...(chapters && { chapters }) };
  },
  what: 'Status und Perspektive der Kapitel',
});

/** Positions are integer keys, so equal marks have equal JSON. */
const isSame = (one: unknown, other: unknown) => JSON.stringify(normalise(one)) === JSON.stringify(normalise(other));

function marksInKeys(): ChapterMarks {
  const under = (prefix: string) =>
    Object.fromEntries(
      textKeys(prefix).map(key => {
        const read = readText(key);
        if (read.state === 'failed') throw read.error;
        return [key.slice(prefix.length), read.state === 'found' && read.value];
      }),
    );
  return normalise({ state: under(prefixes.state), pov: under(prefixes.pov) });
}

/** The keys belong to nobody while they are being filled: a crash or a full store in between mixes up no works. */
function fillKeys(workId: string, marks: ChapterMarks, present: ChapterMarks) {
  if (!writeJson(ownerKey, {})) return;
  for (const kind of kinds) {
    for (const position of Object.keys(present[kind])) if (!(position in marks[kind])) removeKey(prefixes[kind] + position);
    for (const [position, value] of Object.entries(marks[kind])) {
      if (present[kind][position] !== value && !writeText(prefixes[kind] + position, value)) return;
    }
  }
  writeJson(ownerKey, { workId, marks });
}

/**
 * Puts away what only the keys know, then fills them for the active work. A record that has changed since they were filled (by a
 * restore, or with its work's deletion) goes before them. Keys from before there were records belong to the first work that is opened.
 */
export function followActiveWork() {
  try {
    const workId = activeWorkId();
    const present = marksInKeys();
    const read = readJson(ownerKey, isObject);
    const owner = read.state === 'found' ? read.value : read.state === 'missing' ? { workId, marks: null } : {};
    if (typeof owner.workId === 'string' && !isSame(present, owner.marks)) {
      const record = records.of(owner.workId);
      if (isSame(record.read(), owner.marks) && !record.write(present)) return;
    }
    const marks = normalise(records.of(workId).read());
    const isFilled = read.state === 'found' && owner.workId === workId && isSame(owner.marks, marks) && isSame(present, marks);
    if (!isFilled) fillKeys(workId, marks, present);
  } catch (error) {
    console.warn('[Tintenkate] Status und Perspektive der Kapitel sind gerade nicht lesbar:', error);
  }
}

/** Moves a work's marks to where their chapters stand now, and keeps them there. */
function marksOf(workId: string, chapters: readonly ChapterMark[]): Required<MarksRecord> {
  const record = records.of(workId);
  const { state, pov, chapters: earlier = chapters } = record.read();
  const moved = moveMarks({ state, pov }, earlier, chapters);
  const now = { ...moved.marks, chapters: moved.chapters };
  const isMarked = kinds.some(kind => Object.keys(now[kind]).length > 0);
  if (isMarked && JSON.stringify(now) !== JSON.stringify(record.read())) record.write(now);
  return now;
}

/** The marks of the active work, whose chapters these are. */
export function readMarks(chapters: readonly ChapterMark[]): ChapterMarks {
  followActiveWork();
  const { state, pov } = marksOf(activeWorkId(), chapters);
  followActiveWork();
  return { state, pov };
}

/** Marks one of a work's chapters. False when the store refused; the author has been told. */
export function setMark(workId: string, kind: MarkKind, chapters: readonly ChapterMark[], position: number, value: string): boolean {
  followActiveWork();
  const marks = marksOf(workId, chapters);
  const isStored = records.of(workId).write({ ...marks, [kind]: { ...marks[kind], [position]: value } });
  followActiveWork();
  return isStored;
}
