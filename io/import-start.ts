import { readForeignHtmlNow } from './foreign-html';
import { editorStatus, importFile } from './import';
import { askAboutLargeManuscript, refocusAfterLoad } from './large-manuscript';
import { paragraphsOf } from './read-text';
import { cutPages } from './start-pages';

export function installImport() {
  window.handleUniversalImport = importFile;
  window.splitHtmlIntoPageChunks = html => cutPages(readForeignHtmlNow(html));
  window.splitPlainTextIntoPageChunks = (text, targetWords = 280) => cutPages(paragraphsOf(text), targetWords);
  window.tintenkateLargeManuscriptDialog = askAboutLargeManuscript;
  window.tintenkateRefocusEditorAfterLoad = refocusAfterLoad;
  window.TintenkateImportEditorStatus = editorStatus;
}
