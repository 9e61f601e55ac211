import { onTextPause } from '../../chapters/published';
import { Debounce } from '../../lib/async/clock';
import { wireHelp } from '../../lib/ui/modal';
import { codex } from '../codex/codex-data';
import { part, whenShown } from '../controls';
import { onWorkShown } from '../shown-work';
import { installTimeline, renderTimeline } from '../timeline/timeline';
import { installTimelineTools } from '../timeline/timeline-tools';
import { installMatrix } from './matrix';
import { storycards, strandMarks, subplots } from './plot-data';
import { installPlotTools } from './plot-tools';
import { installStorycards, renderStorycardFilters, renderStorycards } from './storycards';
import { installSubplots, renderSubplots } from './subplots';

const due = new Set<() => void>();

const performDramaUpdate = new Debounce(() => {
  for (const draw of due) draw();
  due.clear();
});

/** Changes that follow each other quickly are drawn once. */
function requestDramaRender(...parts: (() => void)[]) {
  for (const draw of parts) due.add(draw);
  performDramaUpdate.start(50);
}

function loadAllData() {
  renderSubplots();
  renderStorycardFilters();
  renderStorycards();
  renderTimeline();
}

/** Brings the drama panel to life. */
export function install() {
  const panel = part('dramaSidePanel');
  installSubplots();
  installMatrix();
  installStorycards();
  installPlotTools();
  installTimeline();
  installTimelineTools();
  wireHelp('openDramaHelpBtn', 'dramaHelpModal');
  subplots.onChange(() => requestDramaRender(renderSubplots, renderStorycardFilters, renderStorycards));
  storycards.onChange(() => requestDramaRender(renderStorycards));
  strandMarks.onChange(renderSubplots);
  // Chapters come and go while the author writes, and with them the gaps.
  onTextPause(() => panel.hidden || requestDramaRender(renderSubplots));
  // The dock's board can change an age while the timeline is in sight.
  codex.onChange(() => panel.hidden || requestDramaRender(renderTimeline));
  onWorkShown(loadAllData);
  whenShown(panel, loadAllData);
}
