import { activeWorkId } from '../../lib/store/key-value';
import { editors } from './elements';

const emptyText = '<p><br></p>';

/**
 * The manuscript's text as a list of one HTML text. What the sheet holds counts only while it is the open work's text: a
 * placeholder, a failure notice or the work before must never pass for it.
 */
export function serializePages(): string[] {
  const model = window.ManuscriptCore;
  const session = window.TintenkateSession;
  if (window.TintenkateChapterMode?.isActive()) {
    if (session?.mayCapture()) window.TintenkateChapterMode.flush();
    return [model?.toContinuousHtml() || emptyText];
  }
  // Not `mayCapture`: a save by the holder of the lock reads a sheet without editor through here.
  if (session?.workId === activeWorkId()) return [sheetHtml() || emptyText];
  return [(model?.getState() && model.toContinuousHtml()) || emptyText];
}

function sheetHtml(): string {
  return (
    window.EditorBridge?.getEditor()?.getHTML() ??
    editors()
      .map(editor => editor.innerHTML)
      .join('')
  );
}

export function installSerialisation() {
  window.serializePages = serializePages;
  window.getManuscriptModel = () => window.ManuscriptCore?.getState() ?? null;
}
