import { activeWorkId, readText, writeJson } from '../../lib/store/key-value';
import { workKeys } from '../../lib/store/stored-keys';
import { isObject } from '../../lib/store/work-record';
import { Plan, storedEntries } from '../plan';
import type { CodexCharacter, CodexData, CodexRelation, WorldEntity } from '../published';

/** Whatever has a card on the board. */
export type CodexObject = CodexCharacter | WorldEntity;

const seedWorldEntities = (): WorldEntity[] => [
  {
    id: 'we_1',
    type: 'place',
    name: 'Schloss Ravencrest',
    location: 'Hochland-Klippen',
    desc: 'Uralte Festung über den tosenden Wellen.',
    tags: 'Festung, Geheimnis',
    senses: {
      smell: 'Feuchtes Moos und Meersalz',
      light: 'Fahles Mondlicht durch Buntglas',
      sound: 'Tosende Brandung und Wind',
      touch: 'Eiskalter, rauer Sandstein',
    },
    history: 'Erbaut im 14. Jahrhundert.',
    secrets: 'Verborgene Katakomben unter dem Nordflügel.',
    rules: 'Betreten nach Sonnenuntergang untersagt.',
    leader: 'Lord Alistair',
    x: 160,
    y: 40,
  },
];

/** The example as older works still have it, before its German was mended. */
export const earlierWorldEntities = (): WorldEntity[] =>
  seedWorldEntities().map(({ senses, ...entry }) => ({
    ...entry,
    senses: { ...senses, light: 'Fahlen Mondlicht durch Buntglas', touch: 'Eiskalter rauer Sandstein' },
  }));

/** What the codex of a new work shows. */
export const seedCodex = (): CodexData => ({
  chars: [
    {
      id: 'c_1',
      name: 'Marcus',
      role: 'Hauptfigur / Detektiv',
      age: '34 Jahre',
      desc: 'Scharfsinniger Ermittler.',
      notes: '',
      tags: 'Protagonist',
      x: 20,
      y: 30,
    },
  ],
  worldEntities: seedWorldEntities(),
  relations: [{ from: 'c_1', to: 'we_1', label: 'Ermittelt in' }],
});

const placed = <T extends CodexObject>(object: T): T => ({
  ...object,
  x: Number.isFinite(object.x) ? object.x : 20,
  y: Number.isFinite(object.y) ? object.y : 20,
});

function storedWorldEntities(list: unknown): WorldEntity[] {
  const texts = ['id', 'name', 'location', 'desc', 'tags', 'history', 'secrets', 'rules', 'leader'] as const;
  return storedEntries<WorldEntity>(list, texts).map(entry => placed({ ...entry, senses: isObject(entry.senses) ? entry.senses : {} }));
}

/** The characters, world entries and relations of a work. */
export const codex = new Plan<CodexData>({
  key: workKeys.codex.key,
  what: 'deine Figuren und deine Welt',
  isShape: stored => isObject(stored) && [stored.chars, stored.worldEntities, stored.relations].every(list => !list || Array.isArray(list)),
  normalise: (stored: Partial<CodexData>) => ({
    chars: storedEntries<CodexCharacter>(stored.chars, ['id', 'name', 'role', 'age', 'desc']).map(placed),
    worldEntities: stored.worldEntities ? storedWorldEntities(stored.worldEntities) : seedWorldEntities(),
    relations: storedEntries<CodexRelation>(stored.relations, ['from', 'to', 'label']),
  }),
  seed: seedCodex,
  unreadable: () => ({ chars: [], worldEntities: [], relations: [] }),
  keepsRefused: true,
});

/** Stores the seed for an active work without a codex, so that its project file says the same as its board. */
export function plantCodexSeed() {
  const key = workKeys.codex.key(activeWorkId());
  if (readText(key).state === 'missing') writeJson(key, seedCodex());
}
