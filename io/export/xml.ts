import { escapeXml } from '../../lib/text';

/** What no XML document may hold, however it is written. One such character makes a whole chapter unreadable. */
const illegal = /[\0-\x08\x0b\x0c\x0e-\x1f\ufffe\uffff]|\p{Surrogate}/gu;

/** Text for an XML document, attributes included. */
export const xml = (text: unknown): string => escapeXml(String(text ?? '').replace(illegal, ''));

export const declaration = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';
