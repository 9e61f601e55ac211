import { dbGet } from '../../lib/store/indexed-store';
import { activeWorkId, jsonOr, readText, writeText } from '../../lib/store/key-value';
import { workKeys } from '../../lib/store/stored-keys';
import { downloadFile } from '../../lib/ui/download';
import { publisherOfBook, titleAndAuthor } from '../../typesetting/published';
import { openTitle, requireOpenWork } from '../../works/published';
import { packArchive } from '../archive';
import { keepColumns } from '../columns';
import { bookPictures, type Picture, pictureOf } from '../pictures';
import { epubEntries } from './epub-book';
import { namesInFile } from './names';
import { chaptersOf, exportName, takeManuscript } from './source';

/** Writes the whole book as an e-book, with its cover when there is one. */
export async function writeEpub() {
  const title = openTitle();
  const workId = activeWorkId();
  const manuscript = await takeManuscript();
  const authorInBook = titleAndAuthor().author;
  const publisher = publisherOfBook() || 'Die Tintenkate';
  // The e-book has contents of its own, which lead to their places.
  for (const line of manuscript.querySelectorAll('[data-tk-toc-role]')) line.remove();
  keepColumns(manuscript);
  const chapters = chaptersOf(manuscript, title);
  const { title: coverTitle, author, subtitle } = await coverTexts(workId);
  const cover = await coverPicture(workId);
  const isStandardCover = !!cover && (await window.TintenkateCoverStudio?.getStateSnapshot())?.templateId === 'standard-cover';
  requireOpenWork(workId);
  const book = {
    id: `urn:uuid:${identifierOf(workId)}`,
    title,
    subtitle: subtitle?.trim() ?? '',
    author: author?.trim() || authorInBook || 'Unbekannte Autorin / Unbekannter Autor',
    publisher,
    modified: new Date(),
    indentMm: Number.parseFloat(document.documentElement.style.getPropertyValue('--book-indent')) || 0,
  };
  const file = await packArchive(await epubEntries(book, chapters, await bookPictures(manuscript), cover));
  if (!(await downloadFile(exportName(title, 'Mein_Buch', '.epub'), file, 'application/epub+zip'))) return;
  await window.customAlert?.(
    'ePub-Export erfolgreich',
    `✓ ePub „${title}“ wurde als EPUB 3 exportiert.\n\n` +
      `${namesInFile(book, { title: coverTitle, author })}\n\n` +
      `${chapters.filter(chapter => !chapter.isTitlePage).length} Kapitel · klickbares Inhaltsverzeichnis${cover ? ' · Cover eingebettet' : ''}\n\n` +
      (isStandardCover ? 'Es trägt noch das Standardcover der Tintenkate. Dein eigenes gestaltest du unter „Buchcover“.\n\n' : '') +
      'Bilder im Manuskript wurden – soweit sie eingebettet vorlagen – als echte ePub-Bilddateien übernommen.',
    '📱',
    'E-BOOK',
  );
}

/** The same for every export of a work, so that shops and readers know a new edition as the same book. */
function identifierOf(workId: string): string {
  const key = workKeys.epubId.key(workId);
  const stored = readText(key);
  if (stored.state === 'found' && stored.value) return stored.value.replace(/^urn:uuid:/i, '');
  const made = crypto.randomUUID();
  writeText(key, made);
  return made;
}

/** A book without a cover, or with one that can't be read, is written all the same. */
async function coverTexts(workId: string): Promise<{ title?: string; author?: string; subtitle?: string }> {
  try {
    const texts: Record<string, unknown> = {
      ...((await window.TintenkateCoverStudio?.getMetadata()) ?? jsonOr(workKeys.cover.key(workId), {})),
    };
    return Object.fromEntries(Object.entries(texts).filter(([, text]) => typeof text === 'string'));
  } catch (error) {
    console.warn('[EPUB] Angaben zum Cover konnten nicht gelesen werden:', error);
    return {};
  }
}

async function coverPicture(workId: string): Promise<Picture | null> {
  try {
    const studio = window.TintenkateCoverStudio;
    const address = studio ? await studio.getFrontCoverDataUrl() : await dbGet(workKeys.coverPicture.key(workId));
    return typeof address === 'string' ? await pictureOf(address) : null;
  } catch (error) {
    console.warn('[EPUB] Cover konnte nicht geladen werden:', error);
    return null;
  }
}
