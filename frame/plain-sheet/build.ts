import { Pace } from '../../lib/async/pause';
import { cleanHtml, parseInert } from '../../lib/clean-html';
import { escapeXml } from '../../lib/text';
import { byId, el } from '../../lib/ui/dom';
import { editors, papers } from '../sheet/elements';
import { groupIntoSegments } from './segments';

// The sheet without its editor: ordinary editable elements, which last until the editor is mounted again.

const emptyText = '<p><br></p>';
const nodesPerStep = 50;

/** Adds HTML at the end of the sheet's first editor element, or a page box when there is none yet. */
export function pageTemplate(html = ''): HTMLElement | null {
  if (!byId('pagesStack')) return null;
  const first = editors()[0];
  const live = window.EditorBridge?.getEditor();
  if (first && live?.view.dom === first) {
    live.commands.appendHtml(html || emptyText);
    return first;
  }
  const editor = first ?? addBox();
  editor.append(cleaned(html || emptyText));
  if (!first) renumberPages();
  return editor;
}

/** Stored versions may come out of a project file from elsewhere, so nothing of them is trusted. */
function cleaned(html: string): DocumentFragment {
  const fragment = document.createDocumentFragment();
  fragment.append(...[...cleanHtml(html).childNodes].map(node => document.importNode(node, true)));
  return fragment;
}

function addBox(): HTMLElement {
  const editor = el('div', { class: 'page-editor continuous-editor', contenteditable: 'true', spellcheck: 'false', lang: 'de' });
  const paper = el('article', { class: 'paper continuous-paper' }, editor, el('div', { class: 'page-number' }));
  byId('pagesStack')!.append(paper);
  window.wireEditorOnce?.(editor);
  return editor;
}

/** Numbers the page boxes and draws their heads anew. */
export function renumberPages() {
  const boxes = papers();
  boxes.forEach((paper, index) => {
    paper.dataset.page = String(index + 1);
    const number = paper.querySelector(':scope > .page-number');
    if (number) number.textContent = `Seite ${index + 1}`;
  });
  document.body.classList.toggle('single-page', boxes.length <= 1);
  window.applyHeaderFooterSettings?.();
}

/** Fills the emptied sheet step by step, so that the window goes on answering, and tells the loading display how far it is. */
export async function buildContinuousEditorChunked(html: string): Promise<HTMLElement[]> {
  if (!byId('pagesStack')) return [];
  const pieces = [...parseInert(html || emptyText).childNodes].map(node => ({
    html: node instanceof Element ? node.outerHTML : escapeXml(node instanceof Text && node.data),
    words: node.textContent?.match(/\S+/g)?.length ?? 0,
    isHeading: /^H[123]$/.test(node.nodeName),
  }));
  const segments = groupIntoSegments(pieces);
  const built: HTMLElement[] = [];
  const pace = new Pace();
  let done = 0;
  for (const [index, segment] of segments.entries()) {
    const editor = addBox();
    if (segments.length > 1) editor.parentElement!.classList.add('continuous-segment');
    built.push(editor);
    for (let start = 0; start < segment.length; start += nodesPerStep) {
      const step = segment.slice(start, start + nodesPerStep);
      editor.append(cleaned(step.map(piece => piece.html).join('')));
      done += step.length;
      const percent = Math.round((done / pieces.length) * 100);
      const place = segments.length > 1 ? ` (Kapitel ${index + 1}/${segments.length})` : '';
      window.updateManuscriptLoadingOverlay?.(`Manuskript wird geladen … ${percent}%${place}`, percent);
      await pace.next();
    }
    if (!editor.firstElementChild) editor.append(cleaned(emptyText));
  }
  renumberPages();
  return built;
}
