export type Child = Node | string | number | null | undefined | false;
type Attributes = Record<string, string | number | boolean | null | undefined | ((event: never) => void)>;

/**
 * Builds an element. Text children stay text, whatever they hold. `true` sets an empty attribute; false, null and undefined
 * set none; a function under `onclick` and its like becomes a listener.
 */
export function el<K extends keyof HTMLElementTagNameMap>(
  tag: K,
  attributes: Attributes = {},
  ...children: Child[]
): HTMLElementTagNameMap[K] {
  const element = document.createElement(tag);
  for (const [name, value] of Object.entries(attributes)) {
    if (typeof value === 'function') element.addEventListener(name.slice(2), value as EventListener);
    else if (value === true) element.setAttribute(name, '');
    else if (value !== false && value != null) element.setAttribute(name, String(value));
  }
  fill(element, ...children);
  return element;
}

/** Builds an element of a drawing. Text children stay text. */
export function svg(tag: string, attributes: Record<string, string | number> = {}, ...children: Child[]): SVGElement {
  const element = document.createElementNS('http://www.w3.org/2000/svg', tag);
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, String(value));
  fill(element, ...children);
  return element;
}

/** Replaces everything inside the element by these children. */
export function fill(element: Element, ...children: Child[]) {
  element.replaceChildren(
    ...children.filter(child => child !== false && child != null).map(child => (child instanceof Node ? child : String(child))),
  );
}

/** The element with this id, or null. */
export function byId<T extends HTMLElement = HTMLElement>(id: string): T | null {
  return document.getElementById(id) as T | null;
}

/** Shows an element whatever hid it: hidden flag, accessibility mark and display together. */
export function show(element: HTMLElement | null, display = '') {
  if (!element) return;
  element.hidden = false;
  element.removeAttribute('aria-hidden');
  element.style.display = display;
}

/** Hides an element so that no later style rule can show it again. */
export function hide(element: HTMLElement | null) {
  if (!element) return;
  element.hidden = true;
  element.setAttribute('aria-hidden', 'true');
  element.style.display = 'none';
}

/** Whether the author can see the element at all. */
export function isShown(element: HTMLElement | null): boolean {
  return !!element && !element.hidden && element.isConnected && element.getClientRects().length > 0;
}

/** Writes text into the element with this id, when there is one. */
export function setText(id: string, text: string) {
  const element = byId(id);
  if (element && element.textContent !== text) element.textContent = text;
}

/** The interface zoom: 1 unless the author enlarged the window's controls. */
export function interfaceZoom(): number {
  const zoom = Number.parseFloat(getComputedStyle(document.documentElement).getPropertyValue('--kt-zoom'));
  return zoom > 0 ? zoom : 1;
}

/** Lets Enter in a field send what stands there. Shift+Enter stays a line break. */
export function onEnter(field: HTMLElement | null, send: () => unknown) {
  field?.addEventListener('keydown', event => {
    if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return;
    event.preventDefault();
    send();
  });
}

/** Gives the page's style element with this id these rules; null takes it away. */
export function setRules(id: string, rules: string | null) {
  if (rules === null) return byId(id)?.remove();
  const style = byId(id) ?? document.head.appendChild(el('style', { id }));
  if (style.textContent !== rules) style.textContent = rules;
}

/** Sets custom properties of the root element, but not to the value that they have: each change has every element styled anew. */
export function setRootProperties(values: Record<string, string>) {
  const root = document.documentElement;
  const present = getComputedStyle(root);
  const changes = Object.entries(values).filter(([name, value]) => present.getPropertyValue(name) !== value);
  for (const [name, value] of changes) root.style.setProperty(name, value);
}
