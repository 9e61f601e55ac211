import { counted } from '../../lib/text';
import { byId, el, hide, show } from '../../lib/ui/dom';
import { openLayer } from '../../lib/ui/layers';
import { placeBeside } from '../../lib/ui/popover';
import { keepFocus } from './popover';

const menus = [
  {
    key: 'Repetition',
    label: 'Wortwiederholungen',
    short: 'Wdh.',
    icon: '🔁',
    strip: 'repetitionStripWrap',
    list: 'repetitionBadgesList',
    badge: 'rep-word-badge',
    empty: 'keine Wiederholungen',
    hint: 'Klicke auf ein Wort für Synonyme. „Buch prüfen“ prüft das gesamte Werk.',
  },
  {
    key: 'Spelling',
    label: 'Rechtschreibung',
    short: 'Prüfung',
    icon: '✍️',
    strip: 'spellStripWrap',
    list: 'spellBadgesList',
    badge: 'spell-error-badge',
    empty: 'keine Hinweise',
    hint: 'Klicke auf einen Hinweis für Korrekturvorschläge.',
  },
] as const;

type Menu = (typeof menus)[number];

let closeOpenPanel = () => {};

/** Unlike other popovers it stays open while the author works through its findings in the word popover and on the marks. */
function openPanel(panel: HTMLElement, trigger: HTMLElement) {
  const listeners = new AbortController();
  const whileOpen = { capture: true, passive: true, signal: listeners.signal };
  const place = () => placeBeside(panel, trigger, { gap: 5 });
  const closeOutside = ({ target }: Event) => {
    if (!(target instanceof Element && target.closest('.kt-proof-trigger,.kt-proof-menu,.rep-synonym-popover'))) closeOpenPanel();
  };
  const leaveLayer = openLayer({
    element: panel,
    onKey(event) {
      if (event.key !== 'Escape') return;
      event.preventDefault();
      const hadFocus = panel.contains(document.activeElement);
      closeOpenPanel();
      // Whoever has used it by the mouse is still in the text.
      if (hadFocus) trigger.focus();
    },
  });
  closeOpenPanel = () => {
    listeners.abort();
    leaveLayer();
    hide(panel);
    trigger.ariaExpanded = 'false';
  };
  document.addEventListener('click', closeOutside, whileOpen);
  for (const event of ['resize', 'scroll']) window.addEventListener(event, place, whileOpen);
  trigger.ariaExpanded = 'true';
  show(panel);
  place();
}

function keepCount({ label, short, list, badge, empty }: Menu, trigger: HTMLElement, counter: HTMLElement) {
  const badges = byId(list)!;
  let isShort = false;
  const count = () => {
    const { length } = badges.getElementsByClassName(badge);
    const isChecked = !badges.querySelector('.not-checked');
    const [sign, none] = isChecked ? ['✓', empty] : ['–', 'noch nicht geprüft'];
    counter.textContent = length ? String(length) : sign;
    counter.classList.toggle('tk-ok', isChecked && !length);
    // Who works the studio by voice calls a button by what is written on it.
    const name = isShort ? `${label}, ${short}` : label;
    trigger.ariaLabel = `${name}: ${length ? counted(length, 'Hinweis', 'Hinweise') : none}`;
  };
  new MutationObserver(count).observe(badges, { childList: true, subtree: true });
  new ResizeObserver(([face]) => {
    isShort = face!.contentRect.width > 0;
    count();
  }).observe(trigger.querySelector('.kt-proof-short')!);
  count();
}

/** Moves a strip into its panel, with its ids and listeners, and answers the button that opens it. */
function buildMenu(menu: Menu): HTMLElement {
  const { key, label, short, icon, strip, hint } = menu;
  const panel = el(
    'section',
    { id: `ktProof${key}Panel`, class: 'kt-proof-menu', role: 'region', 'aria-label': label, tabindex: -1, hidden: true },
    el('div', { class: 'kt-proof-menu-header' }, `${icon} ${label}`),
    byId(strip),
    el('p', { class: 'kt-proof-menu-desc' }, hint),
  );
  panel.addEventListener('mousedown', keepFocus);
  const toggle = (event: MouseEvent) => {
    event.preventDefault();
    const wasClosed = panel.hidden;
    closeOpenPanel();
    if (!wasClosed) return;
    openPanel(panel, trigger);
    const isByKeyboard = event.detail === 0;
    if (isByKeyboard) panel.focus();
  };
  const counter = el('span', { class: 'kt-proof-count', 'aria-hidden': 'true' }, '0');
  const trigger = el(
    'button',
    {
      type: 'button',
      id: `ktProof${key}Trigger`,
      class: 'kt-proof-trigger',
      title: `${label} anzeigen`,
      'aria-haspopup': 'true',
      'aria-expanded': 'false',
      'aria-controls': panel.id,
      onclick: toggle,
    },
    el('span', { 'aria-hidden': 'true' }, icon),
    el('span', { class: 'kt-proof-long' }, label),
    el('span', { class: 'kt-proof-short' }, short),
    ' ',
    counter,
    el('span', { class: 'kt-proof-arrow', 'aria-hidden': 'true' }, '▾'),
  );
  document.body.append(panel);
  keepCount(menu, trigger, counter);
  return trigger;
}

/** Folds the two strips of badges into drop-downs of the document strip, behind the quick navigator. */
export function installProofMenus() {
  if (byId('ktProofRepetitionTrigger') || !menus.every(({ strip, list }) => byId(strip) && byId(list))) return;
  const anchor = byId('quickToolNav') ?? document.querySelector('.document-strip .document-history');
  anchor?.after(...menus.map(buildMenu));
}
