import { isObject } from '../../../lib/store/work-record';
import { type BlockType, isTextBlock, type ManuscriptBlock, plainMarks, type TextRun, uid } from '../records';

const atomTypes = /^(divider|page-break|blank-page|scene-divider|section-break)$/;

function isSoundRun(run: unknown): run is TextRun {
  if (!isObject(run) || typeof run.text !== 'string' || !isObject(run.marks)) return false;
  const { href, style, commentId } = run.marks;
  return [href, style, commentId].every(mark => !mark || typeof mark === 'string');
}

const isSound = (block: unknown): block is ManuscriptBlock =>
  isObject(block) && typeof block.type === 'string' && (!block.runs || (Array.isArray(block.runs) && block.runs.every(isSoundRun)));

/** What a damaged block still says, in its plainest form; null when that is nothing. */
function mend(block: unknown): ManuscriptBlock | null {
  if (!isObject(block)) return null;
  const id = typeof block.id === 'string' ? block.id : uid();
  const type = String(block.type);
  if (atomTypes.test(type)) return { id, type: type as BlockType, runs: [] };
  const runs = [block.runs].flat().flatMap((run): TextRun[] => {
    if (isSoundRun(run)) return [run];
    const text = isObject(run) ? run.text : run;
    return typeof text === 'string' ? [{ text, marks: plainMarks }] : [];
  });
  return runs.length ? { id, type: isTextBlock({ type }) ? (type as BlockType) : 'paragraph', runs } : null;
}

/** A stored manuscript's blocks as far as they can be read, and how many of them are damaged. */
export function soundBlocks(stored: readonly unknown[]): { blocks: readonly ManuscriptBlock[]; damaged: number } {
  const damaged = stored.filter(block => !isSound(block)).length;
  if (!damaged) return { blocks: stored as readonly ManuscriptBlock[], damaged };
  return { blocks: stored.flatMap(block => (isSound(block) ? block : (mend(block) ?? []))), damaged };
}

/** Whether a stored value is a manuscript of which anything can be read. */
export function isReadableManuscript(stored: unknown): boolean {
  return isObject(stored) && stored.version === 1 && Array.isArray(stored.blocks) && soundBlocks(stored.blocks).blocks.length > 0;
}
