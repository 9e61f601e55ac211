import { readObject, replyText, withoutMarks } from '../../ai/published';
import type { CodexCharacter, WorldEntity } from '../published';
import { categoryOf } from './categories';
import { characterTabs, textAt } from './form-fields';

/** What a model is asked to invent: the member of the entry, and the hint that stands for it in the template. */
export type Wishes = Record<string, string>;

/** In a reply a member goes without its group. */
const keyOf = (path: string) => path.slice(path.indexOf('.') + 1);

const formOf = (wishes: Wishes) => Object.fromEntries(Object.entries(wishes).map(([path, hint]) => [keyOf(path), hint]));

const template = (wishes: Wishes) => `Antworte STRENG als valides JSON im Format:\n${JSON.stringify(formOf(wishes), null, 2)}`;

/** The texts of a reply by the member they are for, without empty ones and copies of the hints. Throws when it has none. */
export function readInventions(reply: string, wishes: Wishes): [path: string, text: string][] {
  return readObject(
    reply,
    fields => {
      const texts = Object.keys(wishes)
        .map((path): [string, string] => [path, withoutMarks(replyText(fields[keyOf(path)]) || textAt(fields, path).trim())])
        .filter(([, text]) => text);
      return texts.length ? texts : null;
    },
    formOf(wishes),
  );
}

export const worldWishes: Wishes = {
  desc: 'Einzeiler-Zusammenfassung',
  'senses.smell': 'Gerüche und Luft',
  'senses.light': 'Licht und Schattenstimmung',
  'senses.sound': 'Akustik und Geräusche',
  'senses.touch': 'Haptik, Temperatur und Wetter',
  history: 'Entstehung und Geschichte (2-3 Sätze)',
  secrets: 'Dunkles Geheimnis oder Legende',
  rules: 'Gesetze oder magische/technische Regeln',
};

export function worldPrompt(entry: WorldEntity): string {
  return [
    'Erfinde atmosphärische Worldbuilding-Details für folgenden Roman-Schauplatz / Gegenstand / Orden:',
    `Name: "${entry.name}"`,
    `Kategorie: "${categoryOf(entry)}"`,
    `Standort: "${entry.location || '–'}"`,
    '',
    template(worldWishes),
  ].join('\n');
}

const characterFields = characterTabs.flatMap(({ fields }) => fields);

/** The fields of a character's looks, psychology and background that are still empty. */
export function profileWishes(character: CodexCharacter): Wishes {
  const gaps = characterFields.filter(({ path }) => /^(appearance|psychology|background)\./.test(path) && !textAt(character, path).trim());
  return Object.fromEntries(gaps.map(({ path, label }) => [path, label.replace(/:$/, '')]));
}

export function profilePrompt(character: CodexCharacter, wishes: Wishes): string {
  const known = characterFields.map(({ label, path }) => [label, textAt(character, path)]).filter(([, text]) => text && text !== '–');
  return [
    'Ergänze den Steckbrief dieser Romanfigur. Erfinde, was noch fehlt: konkret, auf Deutsch, je Feld ein bis zwei kurze Sätze.',
    'Widersprich nichts von dem, was schon feststeht:',
    ...known.map(fact => fact.join(' ')),
    '',
    template(wishes),
  ].join('\n');
}

/** A few sentences about a world entry for the manuscript. */
export function atmosphereOf(entry: WorldEntity): string {
  // In the author's own words: behind a preposition most of them would need another ending.
  const senses = ['smell', 'light', 'sound'].map(sense => textAt(entry.senses, sense).trim()).filter(Boolean);
  const sentences = senses.map(text => text.charAt(0).toUpperCase() + text.slice(1) + (/[.!?…]$/.test(text) ? '' : '.'));
  return `${entry.name}: ${entry.desc}\n${sentences.join(' ')}`.trim();
}
