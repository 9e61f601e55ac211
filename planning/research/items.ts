import { holdsSearched } from '../../lib/text';
import { storedText } from '../plan';
import type { NewResearchItem, ResearchItem } from '../published';

const icons = new Map(Object.entries({ idea: '💡', note: '📝', quote: '❝', link: '🔗', source: '📚', image: '🖼', file: '📄' }));

/** What a note is called that the author gave no title. */
export const defaultTitles = { idea: 'Idee', note: 'Notiz', quote: 'Zitat' };

const textMembers = ['id', 'type', 'title', 'text', 'url', 'author', 'year', 'name', 'mime'] as const;

/** An item of any kind and from any writer, with every member there. Only a real Blob counts as content. */
export type ShownItem = Record<(typeof textMembers)[number] | 'icon', string> & { blob: Blob | null };

export function shownItem(item: ResearchItem | NewResearchItem): ShownItem {
  const stored = item as unknown as Record<string, unknown>;
  const texts = Object.fromEntries(textMembers.map(name => [name, storedText(stored[name])])) as Omit<ShownItem, 'blob'>;
  return { ...texts, icon: icons.get(texts.type) ?? '📌', blob: stored.blob instanceof Blob ? stored.blob : null };
}

/** Whether an item passes the filter ("all" or a kind) and holds the search text in any letter case. */
export function isFound({ type, title, text, author, url }: ShownItem, filter: string, search: string): boolean {
  return (filter === 'all' || filter === type) && holdsSearched([title, text, author, url].join(' '), search);
}

export const isWebAddress = (address: string) => /^https?:\/\//i.test(address);

/** A link to what the author typed, named after its host unless it has a title. */
export function newLink(address: string, title: string): NewResearchItem {
  const url = isWebAddress(address) ? address : `https://${address}`;
  return { type: 'link', title: title || url.replace(/^https?:\/\/(www\.)?/i, '').split('/')[0]!, url };
}

export function newFile(file: File): NewResearchItem {
  const { name, size, type } = file;
  return {
    type: type.startsWith('image/') ? 'image' : 'file',
    title: name,
    name,
    mime: type || 'application/octet-stream',
    size,
    blob: file,
  };
}

/** What "In Text" appends to the manuscript. */
export function textToInsert({ type, title, text, url, author, year }: ShownItem): string {
  if (type === 'quote') return `\n> „${text}“\n`;
  if (type === 'link') return ` ${title}: ${url} `;
  if (type === 'source') return ` (${author && `${author}, `}${title}${year && ` ${year}`}) `;
  return text || title;
}

/**
 * The media type under which a file may be shown, or null when it can only be handed out. An object URL has the origin of the
 * studio, so whatever could hold a script is shown as its source text.
 */
export function harmlessType({ mime, name }: Pick<ShownItem, 'mime' | 'name'>): string | null {
  const type = mime.split(';')[0]!.trim().toLowerCase();
  if (/^(image\/(png|apng|jpeg|gif|webp|avif|bmp)|application\/pdf)$/.test(type)) return type;
  const isText = /^text\/(?!rtf)|[/+](xml|json)$/.test(type) || /\.(txt|md)$/i.test(name);
  return isText ? 'text/plain;charset=utf-8' : null;
}
