import type { WorldEntity, WorldEntityType } from '../published';

/** The kinds of world entry: their sign, their name in the head of the form, and their name in its choice. */
export const categories: Record<WorldEntityType, { icon: string; label: string; choice: string }> = {
  place: { icon: '🏰', label: 'Ort & Gebäude', choice: 'Ort & Gebäude' },
  faction: { icon: '🛡️', label: 'Organisation & Gilde', choice: 'Organisation & Gilde' },
  item: { icon: '🗡️', label: 'Gegenstand & Relikt', choice: 'Gegenstand & Relikt' },
  region: { icon: '🗺️', label: 'Land & Region', choice: 'Land, Stadt & Region' },
  magic: { icon: '🔮', label: 'Weltregel & Magie', choice: 'Weltregel & Magiesystem' },
};

/** An entry without a known category is a place. */
export const categoryOf = ({ type }: WorldEntity): WorldEntityType => (type && Object.hasOwn(categories, type) ? type : 'place');
