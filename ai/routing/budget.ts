/** The relay's monthly budget in the author's words. */

import type { RelayBudget } from '../../host/published';
import { counted } from '../../lib/text';

const euro = (micros: number) => (micros / 1_000_000).toLocaleString('de-DE', { style: 'currency', currency: 'EUR' });

/** Why the relay would refuse every request now, or null. */
export function budgetBlock({ paused, globalBlocked, remainingMicros }: RelayBudget): string | null {
  if (paused) return 'KI-Kostenkontrolle pausiert. Bitte Betreiber kontaktieren.';
  if (globalBlocked) return 'Betreiber-Gesamtlimit erreicht. Ollama bleibt verfügbar.';
  return remainingMicros === 0 ? 'Monatskontingent ausgeschöpft. Ollama bleibt verfügbar.' : null;
}

/** What the budget box shows, and the highest `level` of warning that is reached. Throws for figures that can't be right. */
export function describeBudget(budget: RelayBudget) {
  const amounts = [budget?.limitMicros, budget?.spentMicros, budget?.reservedMicros, budget?.remainingMicros];
  if (!amounts.every(amount => Number.isSafeInteger(amount) && amount >= 0) || !budget.limitMicros)
    throw new Error('Ungültige Verbrauchsdaten.');
  const percent = Math.min(100, ((budget.spentMicros + budget.reservedMicros) * 100) / budget.limitMicros);
  const level = [90, 75].find(threshold => percent >= threshold) ?? 0;
  const renewal = new Date(budget.resetAt).toLocaleDateString('de-DE', { timeZone: 'Europe/Berlin' });
  const details = [
    `${Math.floor(percent)} % verbraucht/reserviert · ${counted(budget.requests, 'Anfrage', 'Anfragen')} · Erneuerung: ${renewal}`,
    budget.legacyMicros > 0 ? ' · Altverbrauch geschätzt' : '',
    budget.reservedMicros > 0 ? ' · laufende oder unklare Anfragen' : '',
  ].join('');
  const advice = level ? `Hinweis: Mindestens ${level} % des KI-Kontingents sind verbraucht oder reserviert.` : 'KI-Kontingent verfügbar.';
  return { amounts: amounts.map(euro), percent, level, details, status: budgetBlock(budget) ?? advice };
}
