import type { EditorFacade } from '../../core/editor/published';
import { liveEditor, runningTextSize } from '../../core/editor/published';
import { byId } from '../../lib/ui/dom';
import { stylePlainBlocks } from '../plain-sheet/tools';
import { sheetAround } from '../sheet/elements';
import { installColourPalettes } from './colour-palettes';
import { checkSelection, elementAround, watchSelection } from './selection-watch';
import { formatAtSelection, isMixed } from './sheet-format';
import {
  alignments,
  applyBlockFormat,
  applyFontFamily,
  applyFontSize,
  applyLineHeight,
  applyMarker,
  applyTextColour,
  keepFocus,
  keepSelection,
  runCommand,
} from './sheet-tools';

const selects: Record<string, (value: string) => void> = {
  fontFamily: applyFontFamily,
  fontSize: applyFontSize,
  blockStyle: applyBlockFormat,
  lineHeight: applyLineHeight,
  paragraphSpacing: value => !liveEditor() && stylePlainBlocks('margin-bottom', `${value}pt`),
};

/** The tools of the Start tab. Each works on exactly the selection that the author sees, and shows how the text there is set. */
export function installStartTools() {
  const panel = document.querySelector<HTMLElement>('[data-ribbon-panel=start]')!;
  panel.addEventListener('mousedown', keepFocus);
  panel.addEventListener('click', event => {
    const command = (event.target as Element).closest<HTMLElement>('button[data-cmd]')?.dataset.cmd;
    if (!command) return;
    runCommand(command);
    checkSelection();
  });
  for (const [id, apply] of Object.entries(selects)) {
    const select = byId<HTMLSelectElement>(id);
    if (select) wireSelect(select, apply);
  }
  installColourPalettes({ text: applyTextColour, marker: applyMarker });

  const buttons = [...panel.querySelectorAll<HTMLElement>('.start-fmt-btn')];
  watchSelection(() => showFormat(buttons));
  // Another sheet has other formats before anybody has clicked into it.
  const stack = byId('pagesStack');
  if (stack) new MutationObserver(checkSelection).observe(stack, { childList: true });
}

function wireSelect(select: HTMLSelectElement, apply: (value: string) => void) {
  let byKeys = false;
  // A list shows how the selection begins. To choose just that for all of it has to be a change as well.
  const leaveOpen = () => {
    const state = liveEditor()?.state;
    if (state && isMixed(state, select.id)) select.selectedIndex = -1;
  };
  select.addEventListener('pointerdown', () => {
    byKeys = false;
    keepSelection();
    leaveOpen();
  });
  select.addEventListener('keydown', event => {
    byKeys = true;
    if (event.key === ' ' || event.altKey) leaveOpen();
    if (event.key !== 'Enter') return;
    event.preventDefault();
    liveEditor()?.view.focus();
  });
  select.addEventListener('change', () => {
    if (!select.value) return;
    apply(select.value);
    // Whoever walks through the choices with the arrow keys stays in the list until Enter.
    if (byKeys) select.focus();
    else liveEditor()?.view.focus();
    checkSelection();
  });
  select.addEventListener('blur', checkSelection);
}

const markCommands: Record<string, string> = { bold: 'strong', italic: 'em', underline: 'underline', strikeThrough: 'strike' };

/** Shows the format at the selection, so that every choice is a change there. A selection outside the sheet changes nothing. */
function showFormat(buttons: readonly HTMLElement[]) {
  const editor = liveEditor();
  showParagraphSpacing(!!editor);
  const anchor = getSelection()?.anchorNode;
  if (!editor) return showPlainFormat(anchor);
  if (!anchor || !editor.view.dom.contains(anchor)) return;
  const format = formatAtSelection(editor.state);
  const style = getComputedStyle(elementAt(anchor, editor));
  const align = format.align ?? { start: 'left', end: 'right' }[style.textAlign] ?? style.textAlign;
  for (const button of buttons) {
    const command = button.dataset.cmd!;
    button.ariaPressed = String(alignments[command] ? alignments[command] === align : format.marks.has(markCommands[command]!));
  }
  showChoice('blockStyle', format.block);
  const size = runningTextSize(editor.view) ?? Number(pointsOf(format.size) ?? Number.parseFloat(style.fontSize) * 0.75);
  showChoice('fontSize', String(Math.round(size * 10) / 10));
  showChoice(
    'lineHeight',
    format.lineHeight ?? String(Math.round((100 * Number.parseFloat(style.lineHeight)) / Number.parseFloat(style.fontSize)) / 100),
  );
}

/** The element whose look the author sees at the start of the selection. With everything selected the anchor is the sheet itself. */
function elementAt(anchor: Node, { view }: EditorFacade): Element {
  return elementAround(anchor === view.dom ? (view.dom.firstElementChild ?? anchor) : anchor);
}

/** No paragraph of the manuscript has a spacing of its own, so beside the live sheet the select only tells the one of all. */
function showParagraphSpacing(live: boolean) {
  const select = byId<HTMLSelectElement>('paragraphSpacing');
  if (!select) return;
  select.disabled = live;
  select.title = live ? 'Absatzabstand: gilt für das ganze Schreibblatt, einstellbar unter Layout › Buchsatz-Editor' : 'Absatzabstand';
  const points = Number.parseFloat(getComputedStyle(document.documentElement).getPropertyValue('--tk-default-space-after')) || 0;
  if (live) showChoice('paragraphSpacing', String(points), `${points} pt Absatzabstand`);
}

function showPlainFormat(anchor: Node | null | undefined) {
  if (!sheetAround(anchor)) return;
  const element = anchor instanceof Element ? anchor : anchor!.parentElement!;
  const tag = element.closest('blockquote') ? 'blockquote' : element.closest('h1,h2,h3,h4,h5,h6,p,li')?.localName;
  showChoice('blockStyle', tag && /^(h[123]|blockquote)$/.test(tag) ? tag : 'p');
}

function pointsOf(size: string | null): string | null {
  const points = /^([\d.]+)pt$/.exec(size ?? '')?.[1];
  return points ? String(Number(points)) : null;
}

/** Sets a select without a change event; a value that it does not offer is shown all the same, as long as it holds. */
function showChoice(id: string, value: string, text = value.replace('.', ',')) {
  const select = byId<HTMLSelectElement>(id);
  if (!select || select === document.activeElement || select.value === value) return;
  select.querySelector('option[hidden]')?.remove();
  if (![...select.options].some(option => option.value === value)) {
    const other = new Option(text, value);
    other.hidden = true;
    select.add(other);
  }
  select.value = value;
}
