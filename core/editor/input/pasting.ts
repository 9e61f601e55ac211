import { Slice } from 'prosemirror-model';
import { type EditorState, Selection, type Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { readDataUrl } from '../../../lib/data-url';
import { el } from '../../../lib/ui/dom';
import { isEmptyLine } from '../formatting/chosen-look';
import { layOut, lookAtCaret, setInLook } from '../formatting/look';
import { beginParagraph } from '../sheet/first-words';
import { holdSheet } from '../sheet/live-tools';
import { foreignText } from './foreign-text';
import { isFromOtherBook, withoutLook } from './own-text';
import { picturesIn, whyNoRoom } from './picture-room';
import { putIn } from './placing';

// Whatever is pasted or dropped comes here, once the framework has read it: markup by `pasted-html.ts`, plain text by `foreign-text.ts`. A picture
// alone has a way of its own. Text is read for its place by where it was copied, and then `placing.ts` puts it there.

type Source = 'this book' | 'another book' | 'another program';

/** `moving` has taken out what is dragged where it stood. */
export function pasteBlocks(
  view: EditorView,
  { clipboardData }: Pick<ClipboardEvent, 'clipboardData'>,
  pasted: Slice,
  moving?: Transaction,
): boolean {
  if (!pasted.size) return pastePicture(view, clipboardData);
  const source = sourceOf(view.state, clipboardData, moving);
  // A photo that was cut out of a book comes back in any case.
  const refusal = source === 'another program' ? whyNoRoom(view.state.doc, picturesIn(pasted.content)) : null;
  if (refusal) {
    tell(refusal, '⚠️');
    return true;
  }
  if (!moving) beginParagraph(view.state, view.dispatch);
  const tr = moving ?? view.state.tr;
  if (tr.selection.$from.parent.type.spec.code) return false;
  putIn(tr, readHere(view.state, tr, pasted, source, clipboardData?.getData('text/plain') ?? ''));
  view.dispatch(
    tr
      .scrollIntoView()
      .setMeta('paste', true)
      .setMeta('uiEvent', moving ? 'drop' : 'paste'),
  );
  return true;
}

function sourceOf({ doc }: EditorState, clipboardData: DataTransfer | null, moving?: Transaction): Source {
  if (!clipboardData?.getData('text/html').includes('data-pm-slice')) return 'another program';
  return !moving && isFromOtherBook(doc) ? 'another book' : 'this book';
}

/** Copied text as it stands at this place: that of this book as it is, any other like the text around. `plain` is the same as plain text. */
function readHere(state: EditorState, tr: Transaction, copied: Slice, source: Source, plain: string): Slice {
  if (source === 'this book') return copied;
  const { content, openStart, openEnd } = source === 'another book' ? withoutLook(copied) : foreignText(copied, plain, tr.selection);
  const { $from } = tr.selection;
  // The first line joins this one.
  if (isEmptyLine($from.parent)) layOut(tr, $from, lookAtCaret(state));
  return new Slice(setInLook(state, content), openStart, openEnd);
}

const tell = (message: string, icon: string) => void window.customAlert?.('Bild einfügen', message, icon, 'EINFÜGEN');

/**
 * Pastes a picture that was copied alone, as a screenshot or on a web page. It comes as a file, or as an address that the book can't keep. What
 * brings nothing deletes nothing.
 */
function pastePicture(view: EditorView, clipboardData: DataTransfer | null): true {
  const file = [...(clipboardData?.files ?? [])].find(({ type }) => /^image\/(?!svg)/.test(type));
  const address = 'Von diesem Bild ist nur die Adresse kopiert: Speichere es und hol es mit „Einfügen“ → „Bild einfügen“ in deinen Text.';
  if (file) {
    const isSameSheet = holdSheet();
    const paste = (src: string) => isSameSheet() && view.pasteHTML(el('img', { src }).outerHTML);
    readDataUrl(file, 'Die Bilddatei konnte nicht gelesen werden.').then(paste, ({ message }) => tell(message, '⚠️'));
  } else if (/<img\b/i.test(clipboardData?.getData('text/html') ?? '')) tell(address, '▧');
  return true;
}

/**
 * Pastes what is dragged here from another program, at the pointer, and several lines of this sheet, which would join the words of a title. Other
 * text of the sheet the framework moves.
 */
export function dropBlocks(view: EditorView, event: DragEvent, dropped: Slice, isMoved: boolean): boolean {
  const { clientX, clientY, dataTransfer } = event;
  if (!dropped.size || (view.dragging && dropped.content.childCount === 1)) return false;
  const place = view.posAtCoords({ left: clientX, top: clientY });
  if (!place) return false;
  const { tr, selection } = view.state;
  if (view.dragging && isMoved) {
    // Dropped on itself it stays.
    if (place.pos >= selection.from && place.pos <= selection.to) return true;
    tr.deleteSelection();
  }
  tr.setSelection(Selection.near(tr.doc.resolve(tr.mapping.map(place.pos))));
  view.focus();
  if (view.dragging) return pasteBlocks(view, { clipboardData: dataTransfer }, dropped, tr);
  view.dispatch(tr);
  return pasteBlocks(view, { clipboardData: dataTransfer }, dropped);
}
