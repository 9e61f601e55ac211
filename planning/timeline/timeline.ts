import { el, fill } from '../../lib/ui/dom';
import { isHalfWritten, nameDraft, settleDraft } from '../../lib/ui/drafts';
import { leaveForm } from '../../lib/ui/focus';
import { drawRows } from '../../lib/ui/rows';
import { endClick } from '../../lib/ui/second-click';
import { type Choice, filterPills } from '../../lib/ui/tabs';
import { codex } from '../codex/codex-data';
import { appendToBook, confirmDeletion, enterPresses, field, keepDraftWithWork, onClick, part, signButton, tell, typed } from '../controls';
import { freshId, removeFrom } from '../plan';
import type { TimelineEvent } from '../published';
import { shownWork } from '../shown-work';
import { calculateCharacterAgeAtYear, eventsInView, gapText, namesIn, presentYear, type TimelineView, yearOf } from './chronology';
import { eventTypes, soundEvents, timeline } from './timeline-data';

type ShownEvent = TimelineEvent & { people: { name: string; age: string }[] };
type Gap = { id: string; gap: string };

let view: Choice<TimelineView>;

/** Draws the events of the chosen view, each with the ages of its characters. */
export function renderTimeline() {
  const container = part('timelineEventsContainer');
  const events = timeline.read();
  const { chars } = codex.read();
  const present = presentYear(events);
  const rows = eventsInView(events, view.value).flatMap((event, index, shown): (ShownEvent | Gap)[] => {
    const people = namesIn(event).map(name => ({ name, age: calculateCharacterAgeAtYear(name, yearOf(event), chars, present) }));
    const before = view.value === 'chrono' && shown[index - 1];
    return [...(before ? [{ id: `vor ${event.id}`, gap: gapText(yearOf(before), yearOf(event)) }] : []), { ...event, people }];
  });
  if (rows.length) return drawRows(container, rows, row => ('people' in row ? cardOf(row) : el('div', { class: 'timeline-gap' }, row.gap)));
  const hint = el('span', {}, 'Keine Ereignisse für diese Ansicht. Klicke auf ', el('b', {}, '＋ Ereignis'), '!');
  fill(container, el('p', { class: 'tk-empty' }, hint));
}

function cardOf(event: ShownEvent): HTMLElement {
  const { id, title, type, date, year, chapter, desc, people } = event;
  const time = date || (year ? `Jahr ${year}` : 'Zeitpunkt');
  const isWithoutYear = !!date && !!year && !date.includes(String(Math.abs(year)));
  const names = people.map(({ name, age }) => el('span', {}, '👤 ', el('b', {}, name), !!age && el('small', {}, ` ${age}`)));
  return el(
    'article',
    { class: 'timeline-event', 'data-tl-id': id, 'data-type': type },
    el(
      'div',
      { class: 'timeline-event-top' },
      el('span', { class: 'timeline-date' }, `📅 ${time}${isWithoutYear ? ` · ${year}` : ''}`),
      el(
        'span',
        { class: 'timeline-actions' },
        signButton('⬇', 'Ins Buch einfügen', { onclick: () => appendToBook(`\n[${time}: ${title}${desc && ` – ${desc}`}]\n`) }),
        signButton('✏', 'Bearbeiten', { onclick: () => editTimelineEvent(event) }),
        signButton('🗑', 'Löschen', { onclick: () => deleteTimelineEvent(event) }),
      ),
      el('span', { class: 'timeline-type' }, eventTypes[type]),
      !!chapter && el('span', {}, chapter),
    ),
    el('b', {}, title),
    !!desc && el('p', {}, desc),
    names.length > 0 && el('div', { class: 'timeline-names' }, ...names),
  );
}

/** The form's field for each member of an event. The id is empty for a new one. */
const fields = {
  id: 'tlEventIdInput',
  title: 'tlEventTitleInput',
  type: 'tlEventTypeInput',
  date: 'tlEventDateInput',
  year: 'tlEventYearInput',
  chapter: 'tlEventChapterInput',
  chars: 'tlEventCharsInput',
  desc: 'tlEventDescInput',
} satisfies Record<keyof TimelineEvent, string>;

const members = Object.keys(fields) as (keyof TimelineEvent)[];

type EventTexts = Partial<Record<keyof TimelineEvent, unknown>>;

const textsInForm = () => Object.fromEntries(members.map(member => [member, typed(fields[member])])) as Record<keyof TimelineEvent, string>;

function fillForm(event: EventTexts) {
  for (const member of members) field(fields[member]).value = String(event[member] ?? '');
}

/** For each work what is half written about events, or a new one, while the form shows another. */
const putAside = new Map<string, Map<string, EventTexts>>();

function asideInWork() {
  const aside = putAside.get(shownWork()) ?? new Map<string, EventTexts>();
  putAside.set(shownWork(), aside);
  return aside;
}

const isFormHalfWritten = () => isHalfWritten(part('timelineEventInputWrap'));

/** Puts an event into the form. What is half written there waits until the form comes back to it. */
function turnTo(event: EventTexts) {
  const aside = asideInWork();
  if (isFormHalfWritten()) aside.set(typed(fields.id), textsInForm());
  fillForm(event);
  settleDraft(part('timelineEventInputWrap'));
  const id = String(event.id ?? '');
  fillForm(aside.get(id) ?? event);
  aside.delete(id);
}

/** The type stays chosen for the next event. */
const newEvent = () => ({ type: typed(fields.type) });

function showForm() {
  endClick();
  part('timelineEventInputWrap').hidden = false;
  part('timelineEventInputWrap').scrollIntoView({ block: 'nearest' });
  field(fields.title).focus();
}

/** Opens the form for an event. */
export function editTimelineEvent(event: TimelineEvent) {
  turnTo(event);
  showForm();
}

function hideForm() {
  leaveForm(part('addTimelineEventBtn'), { preventScroll: true });
  part('timelineEventInputWrap').hidden = true;
}

function closeForm() {
  fillForm(newEvent());
  hideForm();
}

/** A new event that was put away half written is still there. */
function toggleForm() {
  if (!part('timelineEventInputWrap').hidden) return hideForm();
  if (typed(fields.id) || !isFormHalfWritten()) turnTo(newEvent());
  showForm();
}

function saveEvent() {
  const texts = textsInForm();
  if (!texts.title) return tell('Eingabe fehlt', 'Bitte gib einen Titel für das Ereignis ein.', '⚠️', 'TIMELINE');
  const event = soundEvents([texts])[0]!;
  let { id } = texts;
  const isStored = timeline.change(events => {
    const edited = events.find(each => each.id === id);
    if (edited) return Object.assign(edited, event);
    // Also what was written about an event that has been deleted meanwhile.
    id = freshId('tl_', events);
    return events.push({ ...event, id });
  });
  if (!isStored) return;
  closeForm();
  // The view may hide it, and its year may have put it far down the list.
  if (!eventsInView(timeline.read(), view.value).some(each => each.id === id)) view.choose('chrono');
  part('timelineEventsContainer')
    .querySelector(`[data-tl-id="${CSS.escape(id)}"]`)
    ?.scrollIntoView({ block: 'nearest' });
}

async function deleteTimelineEvent({ id, title }: TimelineEvent) {
  const question = `Möchtest du das Ereignis „${title}“ wirklich von der Timeline löschen?`;
  if (!(await confirmDeletion('Ereignis löschen', question, 'Löschen', 'TIMELINE'))) return;
  if (timeline.change(events => removeFrom(events, event => event.id === id))) asideInWork().delete(id);
}

export function installTimeline() {
  const form = part('timelineEventInputWrap');
  onClick({
    addTimelineEventBtn: toggleForm,
    cancelTimelineEventBtn: closeForm,
    saveTimelineEventBtn: saveEvent,
  });
  enterPresses('saveTimelineEventBtn', form);
  keepDraftWithWork(form);
  nameDraft(form, 'Angefangenes Ereignis der Zeitleiste', workId => !!putAside.get(workId)?.size);
  view = filterPills(part('timelineViewRow'), { attribute: 'data-tlview', onChoose: renderTimeline });
  timeline.onChange(renderTimeline);
}
