/*
 * Fills one shelf with templates, the author's own saved covers or ornaments, depending on the
 * chosen filter pill. The pill's value goes to renderTemplates, which picks the content, and
 * shelve() swaps it in and scrolls back to the start. A click on a template or saved cover first
 * waits in whenStudied for the picture to be examined and then changes the live cover; an ornament
 * is added at once. Saving stores a copy of the cover and chooses the filter "custom", so that the
 * new entry can be seen.
 */
import { type Child, el, fill } from '../../lib/ui/dom';
import { type Choice, filterPills } from '../../lib/ui/tabs';
import { live } from '../active-cover';
import { control, onClick, shortDate } from '../controls';
import { isEmbedded, isPicture } from '../design/defaults';
import { addOrnament, type CoverOrnamentKind, ORNAMENTS } from '../design/ornaments';
import { completeCover, copyOf } from '../design/record';
import { type AnyTemplate, applyTemplate, smallCopyOf, templatesOf } from '../design/templates';
import { studyPicture } from '../drawing/light';
import { setSource } from '../drawing/pictures';
import { kicker, showCoverStorageError } from '../notices';
import type { CoverZone } from '../published';
import { addCustomTemplate, type CustomCoverTemplate, customTemplates } from './custom-templates';
import { select } from './selection';

const grid = control<HTMLElement>('coverTemplateGrid');
/**
 * Set by installGallery, which must therefore run before resetGallery or a save uses it.
 */
let filter: Choice<string>;

function shelve(isOrnaments: boolean, ...content: Child[]) {
  grid.classList.toggle('ornament-mode', isOrnaments);
  fill(grid, ...content);
  grid.scrollTo(0, 0);
}

function pictureThumb(image: unknown, caption: string) {
  const look = { alt: '', loading: isEmbedded(image) ? null : 'lazy', decoding: 'async' };
  // Gives false in place of an image element when the value is no usable picture; the caption is
  // there in either case.
  const picture = typeof image === 'string' && isPicture(image) && setSource(el('img', look), smallCopyOf(image));
  return el('span', { class: 'cover-template-thumb' }, picture, el('i', {}, caption));
}

function thumbOf(template: AnyTemplate) {
  if ('standard' in template) return pictureThumb(template.image, 'Standardcover');
  const { genre, name, image, bg, back, title, accent } = template;
  // Without a picture the thumbnail shows the genre and the second part of the name: "A · B" gives
  // "B".
  const thumb = image ? pictureThumb(image, genre) : el('span', { class: 'cover-template-thumb' }, genre, el('br'), name.split(' · ')[1]);
  if (!image) Object.assign(thumb.style, { backgroundImage: `linear-gradient(145deg, ${bg}, ${back})`, color: title });
  thumb.style.setProperty('--template-accent', accent);
  return thumb;
}

function card(attributes: Parameters<typeof el>[1], thumb: HTMLElement, name: string, description: string) {
  const button = el('button', { type: 'button', class: 'cover-template-card', title: `${name}: ${description}`, ...attributes });
  fill(button, thumb, el('b', {}, name), el('small', {}, description));
  return button;
}

/** Goes on once it is known how bright the picture is, unless another work has been opened meanwhile. */
async function whenStudied(image: unknown, goOn: () => void) {
  // Remembered before the wait. If another work is loaded by the time the picture has been
  // studied, the click is dropped, as it would otherwise change the wrong cover.
  const workId = live.loadedWorkId;
  if (image) await studyPicture(image);
  if (workId === live.loadedWorkId) goOn();
}

function templateCard(template: AnyTemplate) {
  const onclick = () =>
    whenStudied(template.image, () => {
      select(null);
      void live.change(cover => applyTemplate(cover, template));
    });
  return card({ 'data-template': template.id, onclick }, thumbOf(template), template.name, template.desc);
}

function customCard({ name, created, state }: CustomCoverTemplate, index: number) {
  // Replaces the whole cover, where a template card edits the present one. The flag stands after
  // the spread so that it wins over the value in the saved state.
  const onclick = () => whenStudied(state.image, () => void live.replace(completeCover({ ...state, defaultCoverDismissed: true })));
  const attributes = { class: 'cover-template-card cover-template-card-image', 'data-custom-template': index, onclick };
  return card(attributes, pictureThumb(state.image, 'Eigene Vorlage'), name, shortDate(created));
}

async function renderCustomTemplates() {
  const list = await customTemplates();
  // The list is read asynchronously, and the author may have chosen another pill by now. Without
  // this check the late list would push out what that pill has put on the shelf.
  if (filter.value !== 'custom') return;
  const empty = el('p', { class: 'cover-empty-templates' }, 'Noch keine eigene Vorlage gespeichert.');
  shelve(false, ...(list.length ? list.map(customCard) : [empty]));
}

function renderOrnamentLibrary(category = 'all') {
  const pills = ['all', 'Ornamente', 'Rahmen', 'Linien', 'Symbole', 'Ecken'].map(each =>
    el(
      'button',
      { type: 'button', class: `tk-pill${each === category ? ' active' : ''}`, 'data-ornament-cat': each },
      each === 'all' ? 'Alle' : each,
    ),
  );
  const categories = el('div', { class: 'tk-pills' }, ...pills);
  filterPills(categories, {
    attribute: 'data-ornament-cat',
    onChoose(chosen) {
      renderOrnamentLibrary(chosen);
      // Rendering has replaced the pills, and the focus went with the old one. It is put on the
      // new active pill so that keyboard use can go on from there.
      grid.querySelector<HTMLElement>('.tk-pill.active')?.focus();
    },
  });
  const zones = Object.entries({ front: 'Vorderseite', back: 'Rückseite', spine: 'Buchrücken' });
  const target = el('select', { id: 'coverOrnamentTarget' }, ...zones.map(([value, name]) => el('option', { value }, name)));
  // The target page is read at the click, not when the buttons are built. addOrnament returns the
  // new ornament, whose id is selected within the same change.
  const place = (kind: CoverOrnamentKind) =>
    live.change(cover => select({ ornament: addOrnament(cover, kind, target.value as CoverZone).id }));
  const kinds = ORNAMENTS.filter(({ cat }) => category === 'all' || cat === category).map(kind =>
    el('button', { type: 'button', title: kind.name, onclick: () => place(kind) }, el('span', {}, kind.glyph), el('span', {}, kind.name)),
  );
  shelve(
    true,
    categories,
    el('label', { class: 'cover-ornament-target' }, 'Zielseite', target),
    el(
      'small',
      {},
      'Ornament anklicken, um es einzufügen. Danach kannst du es direkt auf dem Cover verschieben und über Ebenen oder Entf wieder löschen.',
    ),
    el('div', { class: 'cover-ornament-palette' }, ...kinds),
  );
}

function renderTemplates(chosen: string) {
  if (chosen === 'ornaments') renderOrnamentLibrary();
  else if (chosen === 'custom') void renderCustomTemplates();
  else shelve(false, ...templatesOf(chosen).map(templateCard));
}

async function saveCustomTemplate() {
  // Copied before the dialog opens, so the template holds the cover as it was at the click,
  // whatever happens while the name is being typed.
  const state = copyOf(live.record);
  const proposal = state.title ? `${state.title} – Vorlage` : 'Meine Covervorlage';
  const name = (await window.customPrompt?.('Covervorlage speichern', 'Name für deine Vorlage:', proposal, kicker))?.trim();
  // A cancelled dialog, a name of blanks and a missing customPrompt all end here, with nothing
  // stored.
  if (!name) return;
  await addCustomTemplate({ name, created: Date.now(), state });
  // Reached only after the store has taken the template; a rejection goes to showCoverStorageError
  // and leaves the filter as it was.
  filter.choose('custom');
}

/** A plain wheel moves the shelf sideways. */
function onWheel(event: WheelEvent) {
  // Left to the browser are zooming with Ctrl, a wheel or touchpad that already moves sideways,
  // and a shelf whose content fits without scrolling.
  if (event.ctrlKey || event.deltaX || grid.scrollWidth <= grid.clientWidth) return;
  event.preventDefault();
  grid.scrollLeft += event.deltaY;
}

export function installGallery() {
  filter = filterPills(document.querySelector<HTMLElement>('.cover-library > .tk-pills')!, {
    attribute: 'data-template-filter',
    onChoose: renderTemplates,
  });
  // Must not be passive, or the browser would ignore preventDefault() and scroll the page along
  // with the shelf.
  grid.addEventListener('wheel', onWheel, { passive: false });
  onClick('coverSaveTemplateBtn', () => saveCustomTemplate().catch(showCoverStorageError));
}

/** The gallery as the studio opens with it. */
export const resetGallery = () => filter.choose('standard');
