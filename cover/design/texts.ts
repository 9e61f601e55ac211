import type { CoverLayerName } from '../published';
import { defaults } from './defaults';
import type { Cover } from './record';

const placeholders = {
  backTagline: defaults.backTagline,
  title: 'DEIN BUCHTITEL',
  subtitle: 'Dein Untertitel',
  author: 'AUTOR:IN',
  blurb: 'Hier erscheint dein Klappentext. Erzähle neugierig machend, worum es in deinem Buch geht – ohne zu viel zu verraten.',
  imprint: 'Dein Verlag',
  price: '',
  genre: defaults.genre,
};

/** A text that may be set in several lines, for a place that has only one. */
export const inOneLine = (text: string) => text.replace(/\s*\n\s*/g, ' ');

/** The field that gives a layer its text. */
const fieldOf = (name: CoverLayerName) => (name === 'spineTitle' ? 'title' : name === 'spineAuthor' ? 'author' : name);

/** What a layer shows: its field, or a placeholder while that is empty. */
export function displayText(cover: Cover, name: CoverLayerName): string {
  const field = fieldOf(name);
  if (field === 'isbn') return cover.isbn ? `ISBN ${cover.isbn}` : 'ISBN';
  if (field === 'series') return [cover.series, cover.volume && `Band ${cover.volume}`].filter(Boolean).join(' · ');
  const text = cover[field] || placeholders[field];
  return field === 'genre' ? text.toUpperCase() : text;
}

/** Whether a layer shows a sample text: its field is empty. */
export function showsSample(cover: Cover, name: CoverLayerName): boolean {
  const field = fieldOf(name);
  return field in placeholders && field !== 'genre' && !cover[field as keyof typeof placeholders] && !!displayText(cover, name);
}

function withoutVolume(text: string, volume: string): string {
  if (!volume) return text;
  const tail = `Band ${volume}`;
  return text.endsWith(tail) ? text.slice(0, -tail.length).replace(/ ?· ?$/, '') : text.replace(/(^| · )Band( [^·]*)?$/, '');
}

/** Takes a layer's edited text back into its field, without what `displayText` has added. */
export function setTextFromInspector(cover: Cover, name: CoverLayerName, text: string) {
  const field = fieldOf(name);
  if (field === 'isbn') cover.isbn = text.replace(/^ISBN\s*|^ISB$/i, '');
  else if (field === 'series') cover.series = withoutVolume(text, cover.volume);
  else if (field !== 'genre' || text.toUpperCase() !== cover.genre.toUpperCase()) cover[field] = text;
}
