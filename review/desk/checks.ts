import { askedPassage, type Job } from '../../ai/published';
import { byId } from '../../lib/ui/dom';
import { type Brief, bodyLanguageBrief, headHoppingBrief, repetitionBrief, type StyleCheck, styleBrief } from './briefs';
import { deskJob } from './desk-jobs';
import { tell, tellNoText } from './notices';

// The tools whose answer is free text in the result dialog.

const consult = (job: Job, { prompt, role, ...around }: Brief) => job.consult(around, prompt, role);

/** Consults the model about the selection or the sheet, unless that is blank or `briefFor` declines. */
async function checkText(
  buttonId: string,
  kicker: string,
  briefFor: (...text: Parameters<typeof repetitionBrief>) => Brief | Promise<Brief | null>,
) {
  const job = deskJob(buttonId);
  if (job.reopen()) return;
  const passage = askedPassage();
  if (!passage.text.trim()) return tellNoText(kicker);
  const brief = await briefFor(passage);
  if (brief) await consult(job, brief);
}

/** Runs one of the four style checks. */
export const runStyleCheck = (buttonId: string, check: StyleCheck) => checkText(buttonId, 'STIL-CHECK', text => styleBrief(check, text));

/** Has the model look for repetitions; the live marks in the sheet have no part in it. */
export const scanRepetitions = () => checkText('scanRepetitionsBtn', 'WIEDERHOLUNGEN', repetitionBrief);

/** Asks whose view the text takes, then has the model look for breaks of it. */
export const scanHeadHopping = () =>
  checkText('scanHeadHoppingBtn', 'HEAD-HOPPING', async text => {
    const question = 'Aus welcher Perspektive (POV) wird erzählt?\n(z. B. Marcus, Elena oder Ich-Erzähler):';
    const character = await window.customPrompt?.('Head-Hopping Check', question, 'Marcus', 'PERSPEKTIVE');
    return character?.trim() ? headHoppingBrief(text, character) : null;
  });

/** Has the model invent gestures for what the author has described. */
export function findBodyLanguage() {
  const job = deskJob('findCustomBodyBtn');
  if (job.reopen()) return;
  const situation = byId<HTMLInputElement>('customBodyInput')?.value.trim();
  if (!situation) return tell('Eingabe fehlt', 'Bitte gib eine Figur oder Situation ein.', '⚠️', 'KÖRPERSPRACHE');
  return consult(job, bodyLanguageBrief(situation));
}
