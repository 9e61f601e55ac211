import { Queue } from '../lib/async/queue';
import { beginDraft, type Draft, writable } from './files';

/** The files that the page is writing piece by piece. After a failed step a file is gone, so one with a gap can never be finished. */
export function makeDrafts() {
  const drafts = new Map<unknown, { draft: Draft; steps: Queue }>();
  let count = 0;

  async function discard(id: unknown): Promise<true> {
    const open = drafts.get(id);
    drafts.delete(id);
    await open?.draft.discard();
    return true;
  }

  async function step(id: unknown, work: (draft: Draft) => Promise<void>): Promise<true> {
    const find = () => {
      const open = drafts.get(id);
      if (!open) throw new Error('Das Schreiben der Datei wurde abgebrochen.');
      return open;
    };
    await find().steps.add(async () => {
      try {
        await work(find().draft);
      } catch (error) {
        await discard(id);
        throw error;
      }
    });
    return true;
  }

  return {
    async begin(file: string): Promise<number> {
      const draft = await beginDraft(file);
      drafts.set(++count, { draft, steps: new Queue() });
      return count;
    },
    append: (id: unknown, data: unknown) => step(id, draft => draft.append(writable(data))),
    finish: (id: unknown) => step(id, draft => draft.finish()).then(() => discard(id)),
    discard,
    /** For when the page that was writing is gone. */
    discardAll: () => Promise.all([...drafts.keys()].map(discard)),
  };
}

export type Drafts = ReturnType<typeof makeDrafts>;
