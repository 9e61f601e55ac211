import { activeWorkId } from '../../lib/store/key-value';
import { LongText } from '../../lib/store/long-text';
import { keepSmallCopy, writeOpenPages } from '../page-copies';
import { saves } from '../saving/save';
import { session } from '../session';
import { tellInBanner } from './banner';
import { ChapterModeController } from './chapter-mode';
import { showKeptHeading } from './kept-heading';
import { wireChapterControls } from './menu';
import { ChapterMirror } from './mirror';

const chapterMode = new ChapterModeController(session);

const mirror = new ChapterMirror({
  isMounted: workId => activeWorkId() === workId && chapterMode.isActive() && session.mayCapture(),
  flush: () => chapterMode.flush(),
  persist: () => window.ManuscriptCore?.persistNow() ?? Promise.resolve(false),
  length: () => window.ManuscriptCore?.getMetrics().chars ?? 0,
  wholeBook: () => window.ManuscriptCore?.toLongText() ?? new LongText([]),
  async write(workId, book) {
    if (await writeOpenPages([book])) keepSmallCopy(workId, [book]);
  },
});

const keptHeading = (title: string) =>
  `${title ? `„${title}“` : 'Die Überschrift'} steht wieder da: Im Kapitelmodus behält jedes Kapitel seine Überschrift.`;

export function installChapterMode() {
  window.TintenkateChapterMode = chapterMode;
  saves.onConfirmed((workId, wholeBook) => {
    if (!chapterMode.isActive()) return;
    // What the author has written since is not in the manuscript yet; the next save compares it.
    const heading = saves.hasNewText() ? null : showKeptHeading(chapterMode);
    if (heading !== null) tellInBanner(keptHeading(heading));
    if (!wholeBook) mirror.schedule(workId);
  });
}

export const installChapterMenu = () => wireChapterControls(chapterMode);
