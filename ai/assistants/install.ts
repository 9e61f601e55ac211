/** Wires coach, curves, twists and help chat. Each is loaded, with its prompts, when it is first used. */
import { publish } from '../../lib/publish';
import { byId, onEnter } from '../../lib/ui/dom';
import { keepDraftWithWork } from '../../lib/ui/drafts';
import { wireHelp } from '../../lib/ui/modal';
import { keepSelectionFor } from '../selection';

/**
 * The tuple is the one source of the button ids. `as const` turns it into the union CoachButton,
 * which makes the compiler demand an entry in coachRequests for a newly added id.
 */
const coachButtons = ['coachLektorBtn', 'coachContinueBtn', 'coachAtmosphereBtn', 'coachDialogBtn', 'coachSendBtn'] as const;
export type CoachButton = (typeof coachButtons)[number];

function wireCoach() {
  // Repeated imports give the same module instance, so the insert button finds the answer box and
  // the chapter that an earlier request has set.
  const coach = () => import('./coach');
  const field = byId('coachPromptInput');
  for (const id of coachButtons) byId(id)?.addEventListener('click', async () => (await coach()).pressCoachButton(id));
  keepSelectionFor(field, coachButtons.map(byId));
  // Goes through the button's click, so that Enter and the button take the same path.
  onEnter(field, () => byId('coachSendBtn')?.click());
  if (field) keepDraftWithWork(field);
  byId('coachInsertBtn')?.addEventListener('click', async () => (await coach()).insertCoachAnswer());
  wireHelp('openCoachHelpBtn', 'coachHelpModal');
}

export function installAssistants() {
  // Shared by the published function and the reroll button.
  const generatePlotTwists = async () => (await import('./twists')).generatePlotTwists();
  publish({
    generatePlotTwists,
    openTensionCurve: async () => (await import('./tension')).openTensionCurve(),
    openHelpChat: async () => (await import('./help-chat')).openHelpChat(),
  });
  wireCoach();
  byId('rerollTwistsBtn')?.addEventListener('click', generatePlotTwists);
  byId('coachPacingCurveBtn')?.addEventListener('click', async () => (await import('./pacing')).openPacingCurve());
}
