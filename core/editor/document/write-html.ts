import type { DOMOutputSpec, Node } from 'prosemirror-model';
import type { SheetBlock } from '../published';

/**
 * Identity works as the key because document nodes are immutable: a changed block is a new node.
 * Being weak, the map does not keep old nodes alive.
 */
const written = new WeakMap<Node, SheetBlock>();

/** A document's top-level blocks as HTML; a block that has been written before comes back as the same object. */
export function writeBlocks(doc: Node): SheetBlock[] {
  return doc.children.map(node => {
    let block = written.get(node);
    if (!block) written.set(node, (block = { html: writeNode(node) }));
    return block;
  });
}

export function writeHtml(doc: Node): string {
  return (
    writeBlocks(doc)
      .map(block => block.html)
      .join('') || '<p><br></p>'
  );
}

function writeNode(node: Node): string {
  const content = node.isTextblock ? writeText(node) : node.children.map(writeNode).join('');
  return writeElement(node.type.spec.toDOM!(node), content);
}

/** HTML shows no line after the last `<br>`, so a block that holds nothing else needs one more than it has line breaks. */
function writeText(block: Node): string {
  const html = writeInline(block.children, 0);
  // A hard break counts as `\n` in `textContent`, so an empty block gets `<br>` and one with a
  // single break `<br><br>`.
  return /[^\n]/.test(block.textContent) ? html : `${html}<br>`;
}

/** Neighbours that share their outer marks share those elements. */
function writeInline(nodes: readonly Node[], depth: number): string {
  let html = '';
  for (let start = 0, end: number; start < nodes.length; start = end) {
    const mark = nodes[start]!.marks[depth];
    end = start + 1;
    if (!mark) {
      html += writeLeaf(nodes[start]!);
      continue;
    }
    // With `a` in em and `b` in em and strong, depth 0 opens one em around both; depth 1 then
    // writes `a` bare and `b` in strong.
    while (nodes[end]?.marks[depth]?.eq(mark)) end++;
    html += writeElement(mark.type.spec.toDOM!(mark, true), writeInline(nodes.slice(start, end), depth + 1));
  }
  return html;
}

function writeLeaf(node: Node): string {
  // Escaping comes first, or the inserted `<br>` would be escaped too.
  return node.isText ? escapeText(node.text!).replaceAll('\n', '<br>') : writeElement(node.type.spec.toDOM!(node), '');
}

const emptyElements = new Set(['br', 'hr', 'img']);

/**
 * Null attributes, such as the title of a link without one, are left out.
 */
function writeElement(spec: DOMOutputSpec, content: string): string {
  const [tag, ...parts] = spec as [string, ...(string | 0 | DOMOutputSpec | Record<string, unknown>)[]];
  let attributes = '';
  let inside = '';
  for (const part of parts) {
    if (part === 0) inside += content;
    else if (typeof part === 'string') inside += escapeText(part);
    else if (Array.isArray(part)) inside += writeElement(part as DOMOutputSpec, content);
    else for (const [name, value] of Object.entries(part)) if (value != null) attributes += ` ${name}="${escapeAttribute(String(value))}"`;
  }
  return emptyElements.has(tag) ? `<${tag}${attributes}>` : `<${tag}${attributes}>${inside}</${tag}>`;
}

const signs: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', '\u00a0': '&nbsp;' };

function escapeText(text: string): string {
  return /[&<>\u00a0]/.test(text) ? text.replace(/[&<>\u00a0]/g, sign => signs[sign]!) : text;
}

function escapeAttribute(text: string): string {
  return text.replace(/[&<>"\u00a0]/g, sign => signs[sign]!);
}
