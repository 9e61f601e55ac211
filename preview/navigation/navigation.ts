import { oncePerFrame } from '../../lib/async/once-per-frame';
import { byId, el, isShown } from '../../lib/ui/dom';
import { previewPages } from '../pages/pages';
import type { PageNavigation } from '../published';

const zooms = [50, 67, 75, 90, 100, 110, 125, 150];
/** Pages are shown this far below the upper edge of the view. */
const topGap = 24;

const arrow = (sign: string, title: string, onclick: () => void) =>
  el('button', { type: 'button', class: 'tk-icon', title, 'aria-label': title, onclick }, sign);

/** The bar over the page view: to any page, to any chapter, and nearer or farther. */
class NavigationBar implements PageNavigation {
  #pages: HTMLElement[] = [];
  #active = 1;
  #zoom = 100;
  #building = false;
  /** A page that was asked for before it existed. */
  #pending = 0;

  readonly #view = byId('pagePreviewView')!;
  readonly #stack = byId('pagePreviewStack')!;
  readonly #previous = arrow('‹', 'Vorherige Druckseite', () => this.goToPage(this.#active - 1));
  readonly #next = arrow('›', 'Nächste Druckseite', () => this.goToPage(this.#active + 1));
  readonly #number = el('input', {
    type: 'number',
    min: 1,
    step: 1,
    value: 1,
    'aria-label': 'Zur Druckseite springen',
    onchange: () => this.goToPage(Number(this.#number.value)),
    onkeydown: (event: KeyboardEvent) => event.key === 'Enter' && this.#number.blur(),
    onblur: () => this.#refresh(),
  });
  readonly #count = el('span', { class: 'tk2-preview-count' }, '/ 0');
  readonly #slider = el('input', {
    type: 'range',
    min: 1,
    max: 1,
    value: 1,
    'aria-label': 'Druckseite wählen',
    oninput: oncePerFrame(() => this.goToPage(Number(this.#slider.value))),
  });
  readonly #chapter = el('select', {
    class: 'tk2-preview-chapter',
    'aria-label': 'Zum Kapitelanfang springen',
    onchange: () => this.goToPage(Number(this.#chapter.value)),
  });
  readonly #zoomList = el(
    'select',
    { 'aria-label': 'Vergrößerung der Seitenansicht', onchange: () => this.setZoom(Number(this.#zoomList.value)) },
    ...zooms.map(zoom => el('option', { value: zoom, selected: zoom === 100 }, `${zoom} %`)),
  );
  readonly #bar = el(
    'nav',
    { id: 'tk2PreviewNavigation', 'aria-label': 'Navigation in der Druckseitenansicht' },
    this.#previous,
    el('label', {}, 'Seite', this.#number),
    this.#count,
    this.#next,
    this.#slider,
    el('span', { class: 'tk-sep' }),
    el('label', {}, 'Kapitel', this.#chapter),
    el('label', {}, 'Zoom', this.#zoomList),
    byId('backToWritingBtn'),
  );

  constructor() {
    this.#view.before(this.#bar);
    const follow = oncePerFrame(() => this.#findActive());
    this.#view.addEventListener('scroll', follow, { passive: true });
    window.addEventListener('resize', follow);
    new ResizeObserver(() => {
      if (this.#bar.offsetHeight)
        document.body.style.setProperty('--tk2-preview-dock-height', `${this.#bar.getBoundingClientRect().height}px`);
    }).observe(this.#bar);
    this.#refresh();
  }

  beforeBuild() {
    this.#building = true;
    this.#pending = 0;
    this.#refresh();
  }

  duringBuild() {
    if (this.#building) this.#takePages();
  }

  onPageAdded = this.duringBuild;

  afterBuild() {
    this.#building = false;
    this.#takePages();
    if (this.#pending) this.goToPage(this.#pending);
    else requestAnimationFrame(() => this.#findActive());
  }

  goToPage(page: number): boolean {
    const wanted = Math.trunc(page);
    if (!isShown(this.#view) || !this.#pages.length || !(wanted >= 1) || !Number.isFinite(wanted)) return false;
    if (this.#building && wanted > this.#pages.length) {
      this.#pending = wanted;
      this.#refresh();
      return true;
    }
    this.#pending = 0;
    this.#active = Math.min(wanted, this.#pages.length);
    this.#view.scrollTop += this.#pages[this.#active - 1]!.getBoundingClientRect().top - this.#view.getBoundingClientRect().top - topGap;
    this.#refresh();
    return true;
  }

  setZoom(percent: number): boolean {
    if (!zooms.includes(percent)) return false;
    this.#zoom = percent;
    this.#zoomList.value = String(percent);
    this.#stack.style.zoom = String(percent / 100);
    this.goToPage(this.#active);
    return true;
  }

  getState() {
    return {
      activePage: this.#active,
      totalPages: this.#pages.length,
      zoom: this.#zoom,
      building: this.#building,
      pendingPage: this.#pending,
      chapterCount: Math.max(0, this.#chapter.options.length - 1),
    };
  }

  #takePages() {
    this.#pages = previewPages();
    this.#active = Math.min(Math.max(1, this.#active), Math.max(1, this.#pages.length));
    this.#listChapters();
    if (this.#pending && this.#pending <= this.#pages.length) this.goToPage(this.#pending);
    else this.#refresh();
  }

  #listChapters() {
    const chapters = this.#pages.flatMap(({ dataset }, index) =>
      dataset.chapterStart === '1' ? [[index + 1, (dataset.chapterLines || dataset.chapterTitle || 'Kapitel').slice(0, 90)] as const] : [],
    );
    const wanted = [['', 'Kapitel wählen …'], ...chapters.map(([page, title]) => [String(page), `${page}: ${title}`])] as const;
    // Options that hold stay: whenever the chosen one is replaced, the browser searches the whole page for forms to fill in.
    const present = [...this.#chapter.options];
    const firstNew = wanted.findIndex(([value, text], index) => present[index]?.value !== value || present[index].textContent !== text);
    const kept = firstNew < 0 ? wanted.length : firstNew;
    const chosen = this.#chapter.value;
    for (const option of present.slice(kept)) option.remove();
    this.#chapter.append(...wanted.slice(kept).map(([value, text]) => el('option', { value }, text)));
    if (this.#chapter.value !== chosen) this.#chapter.value = wanted.some(([value]) => value === chosen) ? chosen : '';
  }

  #refresh() {
    const total = this.#pages.length;
    this.#bar.classList.toggle('tk2-ready', total > 0);
    this.#bar.classList.toggle('tk2-building', this.#building);
    this.#previous.disabled = !total || this.#active <= 1;
    this.#next.disabled = !total || this.#active >= total;
    for (const control of [this.#number, this.#slider, this.#chapter]) control.disabled = !total;
    this.#number.max = this.#building ? '' : String(Math.max(1, total));
    if (document.activeElement !== this.#number) this.#number.value = String(this.#pending || this.#active);
    this.#slider.max = String(Math.max(1, total));
    this.#slider.value = String(this.#active);
    this.#slider.style.setProperty('--tk-value', `${total > 1 ? ((this.#active - 1) / (total - 1)) * 100 : 100}%`);
    this.#count.textContent = this.#building ? `/ bisher ${total || '–'} · Seiten werden berechnet …` : `/ ${total || '–'}`;
    this.#count.title = this.#building
      ? 'Du kannst bereits vorhandene Seiten jetzt ansteuern. Noch fehlende Seiten werden beim Erreichen automatisch geöffnet.'
      : '';
  }

  /** The page at the line where the eye rests. Only the pages that the search touches are measured. */
  #findActive() {
    if (!this.#pages.length || !isShown(this.#view)) return;
    const topOf = (index: number) => this.#pages[index]!.getBoundingClientRect().top;
    const line = this.#view.getBoundingClientRect().top + Math.min(480, this.#view.clientHeight * 0.57);
    let low = 0;
    let high = this.#pages.length - 1;
    while (low < high) {
      const middle = Math.ceil((low + high) / 2);
      if (topOf(middle) <= line) low = middle;
      else high = middle - 1;
    }
    if (this.#active === low + 1) return;
    // Of two facing pages the left one counts, unless the other was asked for.
    if (low && topOf(low - 1) === topOf(low)) low--;
    if (this.#active === low + 1) return;
    this.#active = low + 1;
    this.#refresh();
  }
}

export function installPageNavigation() {
  if (byId('pagePreviewView') && byId('pagePreviewStack')) window.TintenkatePageNavigation ??= new NavigationBar();
}
