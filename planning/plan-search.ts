/** The search through a work's planning, for the drawer that searches its manuscript. */
import { codex } from './codex/codex-data';
import { characterTabs, type FormTab, textAt, worldTabs } from './codex/form-fields';
import { storycards } from './plot/plot-data';
import type { PlanHit, PlanKind } from './published';
import { shownItem } from './research/items';
import { research } from './research/research-list';
import { shownWork } from './shown-work';
import { timeline } from './timeline/timeline-data';

/** Each brings a place of the planning on the screen and resolves when its controls work. */
export type Places = Record<'codex' | 'drama' | 'research', () => Promise<void>>;

interface Searched {
  id: string;
  name: string;
  /** Each text with the tab of the form on which it stands. */
  texts: { text: string; tab?: string }[];
}

interface Source {
  icon: string;
  place: keyof Places;
  entries: (workId: string) => Searched[] | Promise<Searched[]>;
  open: (id: string, tab?: string) => Promise<void>;
}

const inForm = (tabs: FormTab[]) => (entry: { id: string; name: string }) => ({
  id: entry.id,
  name: entry.name,
  texts: tabs.flatMap(({ name: tab, fields }) =>
    fields.flatMap(({ path, choices }) => (choices ? [] : { text: textAt(entry, path), tab })),
  ),
});

const plain = (id: string, name: string, ...texts: string[]) => ({ id, name, texts: [name, ...texts].map(text => ({ text })) });

const sources: Record<PlanKind, Source> = {
  chars: {
    icon: '👤',
    place: 'codex',
    entries: workId => codex.read(workId).chars.map(inForm(characterTabs)),
    open: async (id, tab) => (await import('./codex/entries')).characterForm.open(id, tab),
  },
  world: {
    icon: '🏰',
    place: 'codex',
    entries: workId => codex.read(workId).worldEntities.map(inForm(worldTabs)),
    open: async (id, tab) => (await import('./codex/entries')).worldForm.open(id, tab),
  },
  research: {
    icon: '📝',
    place: 'research',
    entries: async workId =>
      (await research.of(workId).read()).map(shownItem).map(({ id, title, text, author, url }) => plain(id, title, text, author, url)),
    open: async id => (await import('./research/research-panel')).showItem(id),
  },
  cards: {
    icon: '📌',
    place: 'drama',
    entries: workId => storycards.read(workId).map(({ id, title, text, turningPoint }) => plain(id, title, text, turningPoint)),
    async open(id) {
      const { storycardForm } = await import('./plot/card-dialog');
      const card = storycards.read().find(card => card.id === id);
      if (card) storycardForm.open(card);
    },
  },
  events: {
    icon: '🕐',
    place: 'drama',
    entries: workId => timeline.read(workId).map(({ id, title, desc, chars, date }) => plain(id, title, desc, chars, date)),
    async open(id) {
      const { editTimelineEvent } = await import('./timeline/timeline');
      const event = timeline.read().find(event => event.id === id);
      if (event) editTimelineEvent(event);
    },
  },
};

/** See `window.searchPlans`. */
export async function searchPlans(pattern: RegExp, kinds: readonly PlanKind[], most: number, places: Places): Promise<PlanHit[]> {
  const workId = shownWork();
  const hits: PlanHit[] = [];
  for (const { icon, place, entries, open } of kinds.map(kind => sources[kind])) {
    for (const { id, name, texts } of await entries(workId)) {
      for (const { text, tab } of texts) {
        const openEntry = async () => {
          await places[place]();
          // The examples have the same ids in every work.
          if (shownWork() === workId) await open(id, tab);
        };
        for (const { 0: match, index } of text.matchAll(pattern)) {
          if (hits.length === most) return hits;
          hits.push({ entry: `${icon} ${name || 'Eintrag'}`, text, at: index, length: match.length, open: openEntry });
        }
      }
    }
  }
  return hits;
}
