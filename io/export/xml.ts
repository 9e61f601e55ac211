import { escapeXml } from '../../lib/text';

/** What no XML document may hold, however it is written. One such character makes a whole chapter unreadable. */
const illegal = /[\0-\x08\x0b\x0c\x0e-\x1f\ufffe\uffff]|\p{Surrogate}/gu;

/** Text for an XML document, attributes included. */
export const xml = (text: unknown): string => escapeXml(String(text ?? '').replace(illegal, ''));

/**
 * Where a link leads outside of the book, or nothing. Signs that an address can't have are encoded: for one of them readers refuse the
 * whole file.
 */
export function linkAddress(element: Element): string {
  const address = element.tagName === 'A' && element.textContent?.trim() ? (element.getAttribute('href') ?? '') : '';
  if (!/^(https?|mailto):./i.test(address) || !URL.canParse(address)) return '';
  return new URL(address).href.replace(/[^!-~]|["<>[\\\]^`{|}]|%(?![\da-f]{2})|(?<=#.*)#/giu, encodeURIComponent);
}

export const declaration = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';
