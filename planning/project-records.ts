import { codex } from './codex/codex-data';
import { storycards, strandMarksInFile, subplots } from './plot/plot-data';
import { timeline } from './timeline/timeline-data';

/** A work's plans for its project file. They say what the panels show, also where the author has left the examples as they were. */
export const plansInFile = (workId: string) => ({
  codex: codex.inFile(workId),
  subplots: subplots.inFile(workId),
  chapSubplots: strandMarksInFile(workId),
  storycards: storycards.inFile(workId),
  timeline: timeline.inFile(workId),
});
