import { liveEditor } from '../../core/editor/published';
import { frontElement, silentFrontBlocks } from '../../core/model/published';
import { parseInert } from '../../lib/clean-html';
import { activeWorkId } from '../../lib/store/key-value';
import { headingText } from '../../lib/text';
import { requireOpenWork } from '../../works/published';

export interface AudiobookChapter {
  title: string;
  /** With its heading. */
  html: string;
}

/** What these hold is a label, an ornament or a table of contents, nothing to be read aloud. */
const unspoken =
  'script, style, template, .manual-page-break, [data-manual-page-break], .intentional-blank-page, [data-intentional-blank], [data-tk-toc-role]';

/** Every chapter of the open work, also in chapter mode. Saves first, and rejects with a sentence for the author when that fails. */
export async function getAudiobookChapters(): Promise<AudiobookChapter[]> {
  const workId = activeWorkId();
  const inChapterMode = window.TintenkateChapterMode?.isActive();
  if (!window.saveLocal && inChapterMode) window.TintenkateChapterMode?.flush();
  if ((await window.saveLocal?.()) === false)
    throw new Error('Das Manuskript konnte nicht gespeichert werden. Hörbuch-Export abgebrochen, um unvollständige Kapitel zu vermeiden.');
  requireOpenWork(workId);
  const core = window.ManuscriptCore;
  const chapters = core?.listChapters().map(({ title, key, index }) => ({
    title: title || `Kapitel ${index + 1}`,
    html: core.getChapterHtml(key || index) ?? '',
  }));
  if (chapters?.length) return chapters;
  if (inChapterMode) throw new Error('Der vollständige Manuskripttext ist im Kapitelmodus nicht verfügbar. Bitte das Werk erneut öffnen.');
  return splitHtmlIntoAudiobookChapters(liveEditor()?.getHTML() || (window.serializePages?.() ?? []).join('\n'));
}

/** The chapters of a sheet whose text no manuscript model holds. */
export function splitHtmlIntoAudiobookChapters(html: string): AudiobookChapter[] {
  const chapters: AudiobookChapter[] = [];
  for (const block of parseInert(html).children) {
    if (block.matches('h1, h2, h3')) chapters.push({ title: headingText(block) || `Kapitel ${chapters.length + 1}`, html: '' });
    else if (!chapters.length) chapters.push({ title: 'Auftakt / Prolog', html: '' });
    chapters.at(-1)!.html += block.outerHTML;
  }
  return chapters;
}

/** The words that a narrator reads of some markup, its blocks parted by empty lines. Of the ornament between two scenes one sign is left. */
export function htmlToSpokenText(html: string): string {
  const body = parseInert(html.replace(/<br\s*\/?>/gi, '\n').replace(/<\/(p|div|h[1-6]|li|blockquote|pre|section|article)>/gi, '$&\n\n'));
  const blocks = [...body.children];
  for (const index of silentFrontBlocks(blocks, frontElement, block => block.textContent)) blocks[index]!.remove();
  for (const element of body.querySelectorAll(unspoken)) element.remove();
  for (const divider of body.querySelectorAll('.scene-divider')) divider.textContent = '*\n\n';
  return body.textContent
    .replace(/[ \t\u00a0]+/g, ' ')
    .replace(/\n /g, '\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
}
