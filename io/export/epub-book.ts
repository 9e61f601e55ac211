import { Pace } from '../../lib/async/pause';
import { loadDivision } from '../../typesetting/published';
import type { ArchiveEntry } from '../archive-now';
import { type Picture, pictureExtensions } from '../pictures';
import {
  type ContentsEntry,
  container,
  coverPage,
  type EpubBook,
  type ManifestItem,
  navigation,
  ncx,
  packageDocument,
  styleSheet,
  titlePage,
  xhtmlPage,
} from './epub-parts';
import { chapterToXhtml } from './epub-text';
import type { ExportChapter } from './source';

const page = 'application/xhtml+xml';

/** All files of an e-book, in their order in the archive. */
export async function epubEntries(
  book: EpubBook,
  chapters: readonly ExportChapter[],
  pictures: ReadonlyMap<string, Picture>,
  cover: Picture | null,
): Promise<ArchiveEntry[]> {
  const entries: ArchiveEntry[] = [
    { name: 'mimetype', content: 'application/epub+zip', stored: true },
    { name: 'META-INF/container.xml', content: container },
    { name: 'OEBPS/style.css', content: styleSheet(book) },
  ];
  const items: ManifestItem[] = [
    { id: 'css', href: 'style.css', type: 'text/css' },
    { id: 'nav', href: 'nav.xhtml', type: page, properties: 'nav' },
    { id: 'ncx', href: 'toc.ncx', type: 'application/x-dtbncx+xml' },
  ];
  const spine: string[] = [];
  const add = (item: ManifestItem, content: string | Uint8Array, stored = false) => {
    items.push(item);
    entries.push({ name: `OEBPS/${item.href}`, content, stored });
  };
  const addPicture = (id: string, name: string, { type, bytes }: Picture, properties?: string) => {
    const href = `images/${name}.${pictureExtensions[type]}`;
    add({ id, href, type: `image/${type}`, properties }, bytes, true);
    return href;
  };

  if (cover) {
    const href = addPicture('cover-image', 'cover', cover, 'cover-image');
    add({ id: 'coverpage', href: 'cover.xhtml', type: page }, coverPage(href, book.title));
    spine.push('coverpage');
  }
  const divideWords = await loadDivision();
  // The author's own pages may say it already.
  if (!chapters.some(({ saysTitle }) => saysTitle)) {
    add({ id: 'titlepage', href: 'title.xhtml', type: page }, titlePage(book, divideWords));
    spine.push('titlepage');
  }

  const files = new Map<string, string>();
  const pictureFile = (address: string) => {
    const picture = pictures.get(address);
    if (picture && !files.has(address)) {
      const id = `img_${files.size + 1}`;
      files.set(address, addPicture(id, id, picture));
    }
    return files.get(address) ?? null;
  };
  const pace = new Pace();
  const contents: ContentsEntry[] = [];
  for (const chapter of chapters) {
    const { title, isTitlePage } = chapter;
    const id = isTitlePage ? `front_${spine.length}` : `chapter_${contents.length + 1}`;
    if (!isTitlePage) contents.push({ title, file: `${id}.xhtml` });
    // Its pictures come first.
    const text = chapterToXhtml(chapter, pictureFile, divideWords);
    add({ id, href: `${id}.xhtml`, type: page }, xhtmlPage(title, text || '<p><br/></p>'));
    spine.push(id);
    await pace.next();
  }

  entries.push(
    { name: 'OEBPS/nav.xhtml', content: navigation(contents) },
    { name: 'OEBPS/toc.ncx', content: ncx(book, contents) },
    { name: 'OEBPS/content.opf', content: packageDocument(book, items, spine) },
  );
  return entries;
}
