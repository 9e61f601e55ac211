import { readReport } from '../../ai/published';
import { activeWorkId } from '../../lib/store/key-value';
import { reasonOf } from '../../lib/text';
import { byId } from '../../lib/ui/dom';
import { callAi } from './ai-queue';
import { type Brief, bodyLanguageBrief, headHoppingBrief, repetitionBrief, type StyleCheck, styleBrief } from './briefs';
import { tell, tellNoText } from './notices';
import { showLektorModal } from './result-dialog';
import { getSelectedOrFullText } from './sheet-text';

// The tools whose answer is free text in the result dialog.

async function consult({ title, waiting, resultTitle = title, failurePrefix = 'Fehler: ', prompt, role }: Brief, workId: string) {
  showLektorModal(title, waiting, 'waiting');
  try {
    showLektorModal(resultTitle, readReport(await callAi(prompt, role), [prompt]), true, workId);
  } catch (error) {
    showLektorModal('Fehler', failurePrefix + reasonOf(error), 'failed');
  }
}

/** Consults the model about the selection or the sheet, unless that is blank or `briefFor` declines. */
async function checkText(kicker: string, briefFor: (text: string) => Brief | Promise<Brief | null>) {
  const workId = activeWorkId();
  const text = getSelectedOrFullText();
  if (!text.trim()) return tellNoText(kicker);
  const brief = await briefFor(text);
  if (brief) await consult(brief, workId);
}

/** Runs one of the four style checks. */
export const runStyleCheck = (check: StyleCheck) => checkText('STIL-CHECK', text => styleBrief(check, text));

/** Has the model look for repetitions; the live marks in the sheet have no part in it. */
export const scanRepetitions = () => checkText('WIEDERHOLUNGEN', repetitionBrief);

/** Asks whose view the text takes, then has the model look for breaks of it. */
export const scanHeadHopping = () =>
  checkText('HEAD-HOPPING', async text => {
    const question = 'Aus welcher Perspektive (POV) wird erzählt?\n(z. B. Marcus, Elena oder Ich-Erzähler):';
    const character = await window.customPrompt?.('Head-Hopping Check', question, 'Marcus', 'PERSPEKTIVE');
    return character?.trim() ? headHoppingBrief(text, character) : null;
  });

/** Has the model invent gestures for what the author has described. */
export function findBodyLanguage() {
  const situation = byId<HTMLInputElement>('customBodyInput')?.value.trim();
  if (!situation) return tell('Eingabe fehlt', 'Bitte gib eine Figur oder Situation ein.', '⚠️', 'KÖRPERSPRACHE');
  return consult(bodyLanguageBrief(situation), activeWorkId());
}
