import { type ManuscriptBlock, runsText } from '../../core/model/published';

export interface BookSection {
  title: string;
  text: string;
}

/** So much of a section as one request carries; `part` counts within the section, from 1. */
export interface BookPart extends BookSection {
  part: number;
}

/** The book, cut at every heading of level 1 to 3. A heading opens its own section's text; sections without text are left out. */
export function getBookSections(blocks: readonly ManuscriptBlock[]): BookSection[] {
  const sections: BookSection[] = [{ title: 'Buchanfang', text: '' }];
  for (const block of blocks) {
    const text = runsText(block.runs);
    if (/^h[123]$/.test(block.type) && text.trim()) sections.push({ title: text.trim(), text: '' });
    sections.at(-1)!.text += `${text}\n\n`;
  }
  return sections.filter(({ text }) => text.trim());
}

function endOfPart(text: string, start: number, size: number): number {
  const end = start + size;
  if (end >= text.length) return text.length;
  const space = text.slice(start, end + 1).lastIndexOf(' ');
  if (space > size * 0.65) return start + space + 1;
  return text.codePointAt(end - 1)! > 0xffff ? end - 1 : end;
}

/** Cuts sections into parts of about `size` characters, behind a blank where there is one late enough. Nothing is left out. */
export function splitSections(sections: readonly BookSection[], size = 8500): BookPart[] {
  const parts: BookPart[] = [];
  for (const { title, text } of sections) {
    for (let start = 0, part = 1; start < text.length; part++) {
      const end = endOfPart(text, start, size);
      parts.push({ title, part, text: text.slice(start, end) });
      start = end;
    }
  }
  return parts;
}
