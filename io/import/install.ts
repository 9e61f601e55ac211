import { readForeignHtmlNow } from '../readers/foreign-html';
import { paragraphsOf } from '../readers/text';
import { editorStatus, importFile } from './import';
import { askAboutLargeManuscript, refocusAfterLoad } from './large-manuscript';
import { cutPages, formattedText, plainText } from './start-pages';

export function installImport() {
  window.handleUniversalImport = importFile;
  window.splitHtmlIntoPageChunks = html => cutPages(readForeignHtmlNow(html), formattedText);
  window.splitPlainTextIntoPageChunks = (text, target = plainText.target) => cutPages(paragraphsOf(text), { target: Math.max(1, target) });
  window.tintenkateLargeManuscriptDialog = askAboutLargeManuscript;
  window.tintenkateRefocusEditorAfterLoad = refocusAfterLoad;
  window.TintenkateImportEditorStatus = editorStatus;
}
