import { publish } from '../lib/publish';
import type { Starts } from '../lib/starts';
import { byId, el } from '../lib/ui/dom';
import { Drawer } from '../lib/ui/drawer';
import { type Field, part, tell, whenShown } from './controls';
import { publishPlans } from './services';
import { blocksFromPages } from './universe/passages';
import { validate } from './universe/universe-file';

function tellNotLoaded(error: unknown) {
  console.error('[Tintenkate] Planung nicht geladen:', error);
  void tell('Nicht geladen', 'Dieser Bereich ließ sich nicht laden. Deine Daten sind sicher. Bitte starte die Tintenkate neu.', '⚠️');
}

/** Makes the function that loads a panel's code at its first call. Until the code is there, the panel's controls wait. */
function loader(panel: HTMLElement, load: () => Promise<{ install(): void }>): () => Promise<void> {
  let loading: Promise<void> | undefined;
  return () => {
    if (loading) return loading;
    const controls = panel.querySelectorAll<Field>('button:not(.tk-icon),input,select,textarea');
    for (const control of controls) control.disabled = true;
    loading = load()
      .then(({ install }) => {
        for (const control of controls) control.disabled = false;
        install();
      })
      .catch(tellNotLoaded);
    return loading;
  };
}

/** Returns the function that shows the panel. */
function offerPanel(id: string, buttonId: string, load: () => Promise<{ install(): void }>) {
  const loadOnce = loader(part(id), load);
  whenShown(part(id), loadOnce);
  return () => {
    byId(buttonId)?.click();
    return loadOnce();
  };
}

/** Returns the function that opens the drawer. */
function offerResearch() {
  const load = loader(part('rechercheDrawer'), () => import('./research/research-panel'));
  const drawer = new Drawer(part('rechercheDrawer'), {
    bodyClass: 'recherche-open',
    toggle: byId('rechercheToggleBtn'),
    onOpen() {
      void load();
      void window.renderResearchPanel?.();
    },
  });
  return () => {
    drawer.open();
    return load();
  };
}

function offerUniverse() {
  const load = () => import('./universe/universe-dialog');
  const onclick = () => load().then(({ openUniverse }) => openUniverse(), tellNotLoaded);
  byId('createNewWorkBtn')?.after(
    el('button', { type: 'button', id: 'openUniverseBtn', class: 'tk-create', onclick }, '🌌 Universum · Reihen & Volltextsuche'),
  );
  publish({ UniverseStudio: { search: async force => (await load()).search(force), validate, blocksFromPages } });
}

export const starts: Starts = {
  planning() {
    publishPlans();
    const places = {
      codex: offerPanel('codexSidePanel', 'codexNavBtn', () => import('./codex/codex-studio')),
      drama: offerPanel('dramaSidePanel', 'dramaNavBtn', () => import('./plot/drama-panel')),
      research: offerResearch(),
    };
    publish({ searchPlans: async (...question) => (await import('./plan-search')).searchPlans(...question, places) });
    offerUniverse();
  },
};
