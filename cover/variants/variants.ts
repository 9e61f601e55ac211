import { activeWorkId } from '../../lib/store/key-value';
import { workKeys } from '../../lib/store/stored-keys';
import { isObject } from '../../lib/store/work-record';
import { el, fill } from '../../lib/ui/dom';
import { applyStateSnapshot, renderThumbnail, requireCover } from '../active-cover';
import { control, shortDate } from '../controls';
import { isPicture } from '../design/defaults';
import { randomTail } from '../design/ornaments';
import { ask, blockError, tell } from '../notices';
import { runPrintCheck } from '../print/check';
import type { CoverProject } from '../published';
import { keptList } from './lists';

/** A saved design of one work's cover, to compare and to come back to. */
interface CoverVariant {
  id: string;
  name: string;
  created: number;
  state: Partial<CoverProject>;
  /** The wrap as a small picture; empty when it could not be drawn. */
  preview: string;
}

const most = 8;

const variants = keptList(
  workKeys.coverVariants.key,
  (value): value is CoverVariant =>
    isObject(value) && typeof value.id === 'string' && typeof value.name === 'string' && isObject(value.state),
);

async function applyVariant({ name, state }: CoverVariant, workId: string) {
  const question = `„${name}“ ersetzt das aktuell bearbeitete Cover dieses Buchs. Sicher dir bei Bedarf vorher einen eigenen Entwurf.`;
  if (!(await ask('Coverentwurf übernehmen', question, 'Entwurf übernehmen'))) return;
  if (workId !== activeWorkId()) throw new Error('Aktives Werk wurde gewechselt.');
  await applyStateSnapshot(state);
  await runPrintCheck();
}

async function deleteVariant({ id, name }: CoverVariant, workId: string) {
  if (!(await ask('Coverentwurf löschen', `„${name}“ unwiderruflich aus der Entwurfsliste löschen?`, 'Löschen'))) return;
  showVariants(await variants.change(list => list.filter(each => each.id !== id), workId), workId);
}

function cardOf(variant: CoverVariant, workId: string) {
  const { name, preview, state, created } = variant;
  const hasPreview = /^data:image\/(jpeg|png|webp);base64,/i.test(preview) && isPicture(String(preview));
  const button = (text: string, look: string, deed: typeof applyVariant) =>
    el('button', { type: 'button', class: look, onclick: () => deed(variant, workId).catch(blockError) }, text);
  return el(
    'div',
    { class: 'cp-variant-card' },
    hasPreview ? el('img', { src: preview, alt: `Vorschau ${name}` }) : el('small', { class: 'cp-no-preview' }, 'Kein Vorschaubild'),
    el('b', {}, name),
    el('small', {}, `${state.title || 'Ohne Titel'} · ${shortDate(created)}`),
    button('Übernehmen', 'tk-small', applyVariant),
    button('Löschen', 'tk-small tk-quiet', deleteVariant),
  );
}

function showVariants(list: CoverVariant[], workId: string) {
  if (workId !== activeWorkId()) return;
  const empty = el('div', { class: 'cp-empty' }, 'Noch keine Entwürfe für dieses Buch gespeichert.');
  fill(control('cpVariantGrid'), ...(list.length ? list.map(variant => cardOf(variant, workId)) : [empty]));
}

export async function loadVariants() {
  const workId = activeWorkId();
  showVariants(await variants.read(workId), workId);
}

export async function saveVariant() {
  const workId = activeWorkId();
  const nameField = control('cpVariantName');
  const typed = nameField.value.trim();
  if ((await variants.read(workId)).length >= most) {
    return tell('Coverentwürfe', 'Maximal acht Entwürfe pro Werk. Bitte zuerst einen alten Entwurf löschen.');
  }
  const state = await requireCover().catch(error => (workId === activeWorkId() ? Promise.reject(error) : null));
  if (!state || workId !== activeWorkId()) return;
  const preview = await renderThumbnail(state).catch(error => {
    console.warn('[Cover] Vorschaubild:', error);
    return '';
  });
  if (workId !== activeWorkId()) return;
  const created = Date.now();
  const id = `cv_${created.toString(36)}_${randomTail()}`;
  const saved = await variants.change(
    list => [...list, { id, name: typed || `Entwurf ${list.length + 1}`, created, state, preview }],
    workId,
  );
  nameField.value = '';
  showVariants(saved, workId);
}
