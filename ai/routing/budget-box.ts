/*
 * Fetches the relay's monthly budget, has describeBudget put it into words and writes the result
 * into the page, with an optional warning dialog. A failed request or unusable figures end in the
 * same box, as dashes and a status line. All refreshes share one guard and ask it again after each
 * wait, so that a slow older answer can't overwrite a newer one.
 */
import { RequestGuard } from '../../lib/async/request-guard';
import { writeText } from '../../lib/store/key-value';
import { studioKeys } from '../../lib/store/stored-keys';
import { reasonOf } from '../../lib/text';
import { byId, setText } from '../../lib/ui/dom';
import { describeBudget } from './budget';
import { setting } from './routes';

type BudgetView = ReturnType<typeof describeBudget>;

const refreshes = new RequestGuard();

function showBudget({ amounts, percent, details, status }: Omit<BudgetView, 'level'>) {
  // The ids follow the order of `amounts`: limit, spent, reserved, remaining. An empty list gives
  // four dashes.
  for (const [index, id] of ['tkBudgetLimit', 'tkBudgetSpent', 'tkBudgetReserved', 'tkBudgetRemaining'].entries())
    setText(id, amounts[index] ?? '—');
  byId('tkBudgetBar')?.setAttribute('value', String(percent));
  setText('tkBudgetDetails', details);
  setText('tkBudgetStatus', status);
}

const clearBudget = (status: string) => showBudget({ amounts: [], percent: 0, details: 'Keine aktuellen Verbrauchsdaten.', status });

/** The relay has one account for an installation, so its address stands for the account. */
async function accountDigest(): Promise<string> {
  const account = new TextEncoder().encode((await window.tintenkateGemini?.domain()) ?? '');
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', account));
  return [...digest].map(byte => byte.toString(16).padStart(2, '0')).join('');
}

async function warnOnce({ level, status }: BudgetView, month: string, isNewest: () => boolean) {
  const name = `${studioKeys.budgetWarning.name}.${await accountDigest()}.${month}`;
  // A stored 75 keeps 75 quiet but lets 90 through; a new month has a key of its own.
  if (!isNewest() || Number(setting({ name })) >= level) return;
  if (writeText(name, String(level))) void window.customAlert?.('KI-Kontingent', status, 'ℹ️', 'GEMINI');
}

/** Fills the budget box; of several refreshes only the newest does. With `notify` it warns once a month at 75 and at 90 %. Never rejects. */
export async function refreshGeminiBudget(notify = false) {
  if (!byId('tkGeminiBudget')) return;
  const isNewest = refreshes.begin();
  const relay = window.tintenkateGemini;
  if (!relay?.budget) return clearBudget('Den Verbrauch zeigt nur die aktuelle Desktop-App.');
  setText('tkBudgetStatus', 'Verbrauch wird aktualisiert …');
  try {
    const budget = await relay.budget();
    if (!isNewest()) return;
    const view = describeBudget(budget);
    showBudget(view);
    // Caught here, because the outer catch would replace the figures just shown with an error.
    if (notify && view.level) await warnOnce(view, budget.month, isNewest).catch(() => {});
  } catch (error) {
    if (isNewest()) clearBudget(`Verbrauch nicht abrufbar: ${reasonOf(error).slice(0, 350)}`);
  }
}
