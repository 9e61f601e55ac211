import { Fragment } from 'prosemirror-model';
import { asUndoStep, type EditorView, holdSheet, liveEditor, whyNoRoom } from '../../core/editor/published';
import { readDataUrl } from '../../lib/data-url';
import { byId, el } from '../../lib/ui/dom';
import { runPlainCommand } from '../plain-sheet/tools';
import { insertBlocks } from './insert-blocks';
import { sheetHasChanged } from './sheet-tools';

const types = 'image/(png|jpeg|webp|gif|bmp|avif)';
const largestFile = 15 * 1024 * 1024;

let busy = false;

const inPageView = () => document.body.classList.contains('page-preview-mode');

/** Lets the author choose a picture and puts it into the manuscript. */
export function installImageInsertion() {
  const input = byId<HTMLInputElement>('imageFileInput')!;
  byId('insertImageBtn')!.addEventListener('click', () => {
    if (inPageView()) refuse(new Error('Bitte zuerst zur bearbeitbaren Schreibblatt-Ansicht wechseln.'));
    else if (!busy) input.click();
  });
  input.addEventListener('change', async () => {
    const file = input.files?.[0];
    // The same file may be chosen again.
    input.value = '';
    if (!file || busy) return;
    busy = true;
    try {
      await insertImage(file);
    } catch (error) {
      refuse(error as Error);
    } finally {
      busy = false;
    }
  });
}

function refuse(error: Error) {
  console.warn('[Tintenkate] Bild einfügen:', error);
  window.customAlert?.('Bild einfügen', error.message || String(error), '⚠️', 'EINFÜGEN');
}

/** A photo whose ending was changed by hand is none that its type names. */
const canShow = (src: string) =>
  new Promise<boolean>(resolve => el('img', { src, onload: () => resolve(true), onerror: () => resolve(false) }));

async function insertImage(file: File) {
  if (!new RegExp(`^${types}$`, 'i').test(file.type)) {
    throw new Error(
      'Bitte ein PNG-, JPG-, WebP-, GIF-, BMP- oder AVIF-Bild wählen. SVG wird aus Sicherheitsgründen nicht direkt eingebettet.',
    );
  }
  if (file.size > largestFile) {
    throw new Error('Das Bild ist größer als 15 MB. Bitte vor dem Einfügen verkleinern, damit große Manuskripte stabil bleiben.');
  }
  const isSameSheet = holdSheet();
  const unreadable = 'Die Bilddatei konnte nicht gelesen werden.';
  const src = await readDataUrl(file, unreadable);
  if (!new RegExp(`^data:${types};base64,`, 'i').test(src)) throw new Error('Ungültige Bilddatei.');
  const isPicture = await canShow(src);
  if (inPageView()) throw new Error('Bitte zur Schreibblatt-Ansicht zurückkehren und das Bild erneut auswählen.');
  if (!isSameSheet()) throw new Error(sheetHasChanged);
  if (!isPicture) throw new Error(unreadable);

  const alt = file.name || 'Bild';
  const editor = liveEditor();
  if (!editor) {
    if (!window.currentEd?.()?.isContentEditable) throw new Error('Kein bearbeitbares Manuskript geöffnet.');
    runPlainCommand('insertHTML', el('img', { class: 'editor-image', src, alt }).outerHTML);
    return;
  }
  const refusal = whyNoRoom(editor.state.doc, src.length);
  if (refusal) throw new Error(refusal);
  const { image, paragraph } = editor._schema.nodes;
  const blocks = Fragment.from(image!.create({ src, alt }));
  const change = insertBlocks(editor.state, blocks);
  // Below a picture at the book's end there has to be a place to write on.
  if (change.doc.lastChild?.type === image) {
    const end = change.doc.content.size;
    change.insert(end, paragraph!.create());
    change.setSelection(window.EditorKit!.TextSelection.create(change.doc, end + 1)).scrollIntoView();
  }
  asUndoStep(() => editor.view.dispatch(change));
  editor.view.focus();
  await showPicture(editor.view, src);
}

/** A picture has its height only once it is decoded. The caret behind it is shown with it, as far as both fit. */
async function showPicture(view: EditorView, src: string) {
  const { doc, selection } = view.state;
  const picture = [...view.dom.querySelectorAll('img')].findLast(image => image.src === src && view.posAtDOM(image, 0) <= selection.from);
  await picture?.decode().catch(() => {});
  if (view.isDestroyed || view.state.doc !== doc) return;
  view.dispatch(view.state.tr.scrollIntoView());
  picture?.scrollIntoView({ block: 'nearest' });
}
