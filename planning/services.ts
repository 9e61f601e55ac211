import { publish } from '../lib/publish';
import { activeWorkId } from '../lib/store/key-value';
import { codex, plantCodexSeed } from './codex/codex-data';
import { buildWorldCodexContext } from './codex/world-context';
import { ownCodex, storyFacts } from './examples';
import { chapterStrands, followSavedChapters, strandMarks, strandMarksOf, subplots } from './plot/plot-data';
import { addResearchItems } from './research/research-list';
import { followActiveWork } from './shown-work';

/** Offers the active work's plans to the other rooms. None of it needs a panel. */
export function publishPlans() {
  followActiveWork();
  addEventListener('tintenkate:work-changed', plantCodexSeed);
  addEventListener('tintenkate:saved', followSavedChapters);
  for (const plan of [subplots, strandMarks]) plan.onChange(() => window.scanChapters?.());
  publish({
    getCodex: () => codex.read(activeWorkId()),
    getWorldCodexContext: maxLength => buildWorldCodexContext(ownCodex(activeWorkId()), maxLength),
    getStoryFacts: (workId = activeWorkId()) => storyFacts(workId),
    getCurrentSubplots: () => subplots.read(activeWorkId()),
    getChapterSubplotsMap: () => strandMarksOf(activeWorkId()),
    getChapterStrands: chapters => chapterStrands(activeWorkId(), chapters),
    saveChapterSubplotsMap: map =>
      strandMarks.change(stored => {
        for (const position of Object.keys(stored)) delete stored[position];
        Object.assign(stored, map);
      }),
    addResearchNote: (note, workId) => addResearchItems([note], workId),
  });
}
