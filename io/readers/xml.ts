import { strFromU8, type Unzipped } from 'fflate';

/** A part of an office document; null when it has none of this name. */
export function parsePart(entries: Unzipped, name: string): Document | null {
  const part = entries[name];
  if (!part) return null;
  const document = new DOMParser().parseFromString(strFromU8(part), 'application/xml');
  if (document.getElementsByTagName('parsererror').length) throw new Error('Das Dokument ist beschädigt.');
  return document;
}

// By local name: documents are free in their prefixes.

export function attribute(element: Element, name: string): string {
  for (const each of element.attributes) if (each.localName === name) return each.value;
  return '';
}

export function child(parent: Element | undefined, name: string): Element | undefined {
  for (const each of parent?.children ?? []) if (each.localName === name) return each;
  return undefined;
}

export const allOf = (document: Document | null, name: string) => [...(document?.getElementsByTagNameNS('*', name) ?? [])];
