import { askedPassage, callAi } from '../../ai/published';
import { activeWorkId } from '../../lib/store/key-value';
import { reasonOf } from '../../lib/text';
import { busy } from '../../lib/ui/busy';
import { byId } from '../../lib/ui/dom';
import { type Choice, filterPills } from '../../lib/ui/tabs';
import { type ContinuityReport, renderContinuityReport } from './continuity-report';
import { CONTINUITY_ROLE, continuityPrompt, readContinuityReply } from './continuity-request';
import { bindReport } from './findings';
import { tell, tellNoText } from './notices';
import { storyFacts } from './work-facts';

const LIMIT = 8000;
const KICKER = '5-SÄULEN-SCAN';

let report: ContinuityReport | undefined;
let activePillarFilter: Choice<string> | undefined;

function draw() {
  const row = byId('continuityFilterRow');
  if (row) activePillarFilter ??= filterPills(row, { attribute: 'data-pillar', onChoose: draw });
  if (report) renderContinuityReport(report, activePillarFilter?.value ?? 'all');
}

/** Has the model compare the text with codex and timeline. After a failure the earlier report stays, bound to its own work. */
export async function scanContinuity() {
  const workId = activeWorkId();
  const passage = askedPassage();
  if (!passage.text.trim()) return tellNoText(KICKER);
  try {
    await busy(byId<HTMLButtonElement>('checkContinuityBtn'), '⏳ Scannt 5 Säulen …', async () => {
      const excerpt = passage.excerpt(LIMIT);
      const prompt = continuityPrompt(excerpt, storyFacts(workId));
      let note = '';
      const onCutOff = (said: string) => {
        note = ` ${said}`;
      };
      const found = readContinuityReply(await callAi('lektor', prompt, CONTINUITY_ROLE, { onCutOff }), prompt);
      report = { workId, read: passage.readNote(excerpt) + note, isWhole: !note && passage.isBook(excerpt), ...found };
      bindReport('checkContinuityBtn', workId);
      draw();
    });
  } catch (error) {
    await tell('Fehler', reasonOf(error), '❌', KICKER);
  }
}
