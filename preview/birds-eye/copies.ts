import { oncePerFrame } from '../../lib/async/once-per-frame';
import { birdEyePerf, since } from './counters';

// Copies of pages that look like their source wherever they stand.

/** Two neighbouring groups of six. */
const MINIATURE_CACHE_LIMIT = 12;

/** From the least to the most recently used. */
const miniatureTemplates = new Map<HTMLElement, HTMLElement>();

function clearMiniatureCache() {
  if (miniatureTemplates.size) birdEyePerf.invalidations++;
  miniatureTemplates.clear();
  birdEyePerf.cachedPages = 0;
  // Without copies there is nothing to keep true, and a build changes the stack thousands of times.
  sourceObserver.disconnect();
}

const sourceObserver = new MutationObserver(clearMiniatureCache);
window.addEventListener('tintenkate:work-changed', clearMiniatureCache);
document.fonts.addEventListener('loadingdone', clearMiniatureCache);

/** A new copy of a page of the stack, to be put into a wrapper and fitted. */
export function clonePage(source: HTMLElement): HTMLElement {
  const start = performance.now();
  // The observer tells only later of what has changed in this very turn.
  if (sourceObserver.takeRecords().length) clearMiniatureCache();
  const known = source.isConnected ? miniatureTemplates.get(source) : undefined;
  birdEyePerf[known ? 'cacheHits' : 'cacheMisses']++;
  const template = known ?? prepare(source);
  miniatureTemplates.delete(source);
  miniatureTemplates.set(source, template);
  if (miniatureTemplates.size > MINIATURE_CACHE_LIMIT) miniatureTemplates.delete(miniatureTemplates.keys().next().value!);
  if (source.parentElement) {
    sourceObserver.observe(source.parentElement, { subtree: true, childList: true, attributes: true, characterData: true });
  }
  const copy = template.cloneNode(true) as HTMLElement;
  birdEyePerf.cachedPages = miniatureTemplates.size;
  birdEyePerf.lastCloneMs = since(start);
  return copy;
}

const mirrored = `display font-family font-size font-weight font-style font-stretch font-variant font-kerning font-feature-settings
  font-variation-settings line-height letter-spacing word-spacing text-align text-align-last text-indent text-transform
  text-decoration-line text-decoration-style text-decoration-color white-space word-break overflow-wrap hyphens tab-size direction
  vertical-align float clear color margin-top margin-right margin-bottom margin-left padding-top padding-right padding-bottom
  padding-left`.split(/\s+/);

/** What a page inherits from the stack; the height of its pictures and the place of its heads depend on it. */
const geometry = ['--page-w', '--page-h', '--page-margin-top', '--page-margin-bottom'];

const withDescendants = (root: HTMLElement) => [root, ...root.querySelectorAll<HTMLElement>('*')];

/** axe-core takes an important one of these for spacing that the reader can't change. No rule of the view contests them. */
const spacing = /^(line-height|letter-spacing|word-spacing)$/;

function insist(element: HTMLElement, declarations: Record<string, string>) {
  for (const [name, value] of Object.entries(declarations))
    if (value) element.style.setProperty(name, value, spacing.test(name) ? '' : 'important');
}

const valuesOf = (style: CSSStyleDeclaration, names: readonly string[]) =>
  Object.fromEntries(names.map(name => [name, style.getPropertyValue(name)]));

function prepare(source: HTMLElement): HTMLElement {
  const copy = source.cloneNode(true) as HTMLElement;
  const copies = withDescendants(copy);
  withDescendants(source).forEach((original, index) => {
    copies[index]!.removeAttribute('id');
    const style = getComputedStyle(original);
    const values = valuesOf(style, mirrored);
    // What floats over the text says "block" here, and would begin a new line if it were told so.
    if (style.position === 'absolute') delete values.display;
    insist(copies[index]!, values);
  });

  // Not `offsetWidth`: it is rounded, and a fraction of a pixel moves a word to the next line.
  const style = getComputedStyle(source);
  const width = Number.parseFloat(style.width) || 560;
  const height = Number.parseFloat(style.height) || 794;
  insist(copy, {
    ...valuesOf(style, geometry),
    width: `${width}px`,
    height: `${height}px`,
    margin: '0',
    background: style.backgroundColor,
    overflow: 'hidden',
    position: 'absolute',
  });
  copy.classList.add('be-paper');
  copy.dataset.beOriginalWidth = String(width);
  copy.dataset.beOriginalHeight = String(height);
  return copy;
}

interface Fit {
  frame: HTMLElement;
  copy: HTMLElement;
  /** A page that is shown alone may be larger than on paper. */
  focused: boolean;
}

const pendingFits: Fit[] = [];

function measure({ frame, copy, focused }: Fit) {
  const [allowance, cap] = focused ? [88, 1.25] : [28, 0.8];
  const [width, height] = [Number(copy.dataset.beOriginalWidth), Number(copy.dataset.beOriginalHeight)];
  const room = (length: number) => Math.max(80, length - allowance);
  const scale = Math.max(0.05, Math.min(cap, room(frame.clientWidth) / width, room(frame.clientHeight) / height));
  return { copy, scale, width: width * scale, height: height * scale };
}

/** All sizes are read before any is written, so that no page forces a layout of its own. */
const fitPending = oncePerFrame(() => {
  const fits = pendingFits.splice(0).filter(({ frame }) => frame.isConnected);
  for (const { copy, scale, width, height } of fits.map(measure)) {
    Object.assign(copy.parentElement!.style, { width: `${width}px`, height: `${height}px` });
    copy.style.scale = String(scale);
  }
});

/** Scales a copy, which stands in a wrapper inside the frame, with the next animation frame. */
export function fitCopy(frame: HTMLElement, copy: HTMLElement, focused: boolean) {
  pendingFits.push({ frame, copy, focused });
  fitPending();
}
