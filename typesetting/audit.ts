import { joinLists, toLongText } from '../core/model/published';
import { parseInert } from '../lib/clean-html';
import type { BookMatterSettings, BooksetFinding, BooksetSettings } from './published';
import { bookset, loadBookMatter } from './records';

/** Looks through the open book. In chapter mode the sheet holds too little of it, so a copy of the manuscript is examined. */
export function runBooksetAuditV46(): BooksetFinding[] {
  const model = window.TintenkateChapterMode?.isActive() ? window.ManuscriptCore?.syncFromEditor() : null;
  const copy = model && parseInert(toLongText(model.blocks));
  if (copy) joinLists(copy);
  const sheets = window.editors?.() ?? [];
  return [...matterFindings(loadBookMatter(), sheets[0] ?? document.body), ...textFindings(copy ? [copy] : sheets, bookset())];
}

/** Pages that are switched on but have nothing to say. They have no place in the text, so they point at the whole sheet. */
export function matterFindings(matter: BookMatterSettings, sheet: Element): BooksetFinding[] {
  const checks = [
    [matter.titlePageEnabled, matter.author, 'Titelseite', 'Für die Titelseite ist noch kein Autorenname eingetragen.'],
    [
      matter.imprintEnabled,
      matter.imprintText,
      'Impressum',
      'Das Impressum verwendet derzeit nur den automatisch erzeugten Platzhaltertext.',
    ],
    [matter.dedicationEnabled, matter.dedicationText, 'Widmung', 'Widmung ist aktiviert, enthält aber noch keinen Text.'],
  ] as const;
  return checks.filter(([isOn, content]) => isOn && !content.trim()).map(([, , type, text]) => ({ type, text, el: sheet }));
}

const chapters = 'h1, h2, h3';
const shortParagraph = 18;

/** What a printed book would show of a text's structure, check by check and within each from front to back. */
export function textFindings(texts: readonly ParentNode[], rules: Pick<BooksetSettings, 'keepSceneDividerWithNext'>): BooksetFinding[] {
  const found: BooksetFinding[] = [];
  const report = (type: string, text: string, el: Element) => found.push({ type, text, el });

  for (const divider of rules.keepSceneDividerWithNext ? texts.flatMap(text => [...text.querySelectorAll('.scene-divider')]) : []) {
    if (!nextWithText(divider)) report('Seitenwechsel', 'Szenentrenner am Manuskriptende hat keinen folgenden Absatz.', divider);
  }
  for (const text of texts) {
    let blankLines = 0;
    for (const block of text.children) {
      blankLines = isBlankLine(block) ? blankLines + 1 : 0;
      if (blankLines === 2) report('Leerzeilen', 'Mehrere aufeinanderfolgende Leerzeilen gefunden.', block);
    }
    for (const heading of text.querySelectorAll(chapters)) {
      if (!nextWithText(heading)) report('Kapitel', `„${textOf(heading) || 'Überschrift'}“ hat keinen folgenden Absatz.`, heading);
    }
    for (const divider of text.querySelectorAll('.scene-divider')) {
      const next = nextWithText(divider);
      if (!next || next.matches(chapters)) report('Szenentrenner', 'Szenentrenner steht ohne folgenden Szenenabsatz.', divider);
    }
    for (const heading of text.querySelectorAll(chapters)) {
      const before = heading.previousElementSibling;
      const length = before?.tagName === 'P' ? textOf(before).length : 0;
      if (length && length < shortParagraph) report('Kurzer Absatz', 'Sehr kurzer Absatz direkt vor einer Kapitelüberschrift.', before!);
    }
  }
  return found;
}

/** The label of a page break is no text of the book. */
const textOf = (block: Element) => (block.hasAttribute('data-manual-page-break') ? '' : block.textContent!.trim());

/** Unlike an empty line of the book it may be a page break, beside which one more is too many. */
const isBlankLine = (block: Element) => block.matches('p, div') && !textOf(block) && !block.querySelector('img, hr, .scene-divider');

function nextWithText(block: Element): Element | null {
  let next = block.nextElementSibling;
  while (next && !textOf(next)) next = next.nextElementSibling;
  return next;
}
