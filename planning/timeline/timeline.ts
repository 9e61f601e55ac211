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

const form = () => part('timelineEventInputWrap');

/** Stores what stands in the form and answers the event's id; null when the store has refused it. */
function store(): string | null {
  const texts = Object.fromEntries(members.map(member => [member, typed(fields[member])])) as Record<keyof TimelineEvent, string>;
  const event = soundEvents([texts])[0]!;
  let { id } = texts;
  const isStored = timeline.change(events => {
    const edited = events.find(each => each.id === id);
    if (edited) return Object.assign(edited, event);
    // Also what she saves about an event that she has deleted.
    id = freshId('tl_', events);
    return events.push({ ...event, id });
  });
  return isStored ? id : null;
}

/**
 * Puts an event into the form, or a new one, whose type is that of the last. What was half written there about another one is stored, unless
 * the author has deleted that.
 */
function turnTo(event: Partial<TimelineEvent> = { type: typed(fields.type) as TimelineEvent['type'] }) {
  const id = typed(fields.id);
  const isDeleted = !!id && !timeline.read().some(each => each.id === id);
  if (!isDeleted && isHalfWritten(form()) && store() === null) return;
  for (const member of members) field(fields[member]).value = String(event[member] ?? '');
  settleDraft(form());
}

function showForm() {
  endClick();
  form().hidden = false;
  form().scrollIntoView({ block: 'nearest' });
  field(fields.title).focus();
}

/** Opens the form for an event. */
export function editTimelineEvent(event: TimelineEvent) {
  turnTo(event);
  showForm();
}

function hideForm() {
  leaveForm(part('addTimelineEventBtn'), { preventScroll: true });
  form().hidden = true;
}

function closeForm() {
  settleDraft(form());
  turnTo();
  hideForm();
}

/** A new event that was put away half written is still there. */
function toggleForm() {
  if (!form().hidden) return hideForm();
  if (typed(fields.id) || !isHalfWritten(form())) turnTo();
  showForm();
}

function saveEvent() {
  if (!typed(fields.title)) return tell('Eingabe fehlt', 'Bitte gib einen Titel für das Ereignis ein.', '⚠️', 'TIMELINE');
  const id = store();
  if (id === null) return;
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
  timeline.change(events => removeFrom(events, event => event.id === id));
}

export function installTimeline() {
  onClick({ addTimelineEventBtn: toggleForm, cancelTimelineEventBtn: closeForm, saveTimelineEventBtn: saveEvent });
  enterPresses('saveTimelineEventBtn', form());
  keepDraftWithWork(form());
  nameDraft(form(), 'Angefangenes Ereignis der Zeitleiste');
  view = filterPills(part('timelineViewRow'), { attribute: 'data-tlview', onChoose: renderTimeline });
  timeline.onChange(renderTimeline);
}
