import { type EditorState, Plugin, PluginKey, type Transaction } from 'prosemirror-state';
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view';
import type { HeldPlace } from './published';

const key = new PluginKey<HeldPlace | null>('heldPlace');

export const heldPlace = (state: EditorState) => key.getState(state) ?? null;

export function holdPlace(view: EditorView, place: HeldPlace | null) {
  if (!view.isDestroyed) view.dispatch(view.state.tr.setMeta(key, place).setMeta('addToHistory', false));
}

/** Where the place is after a change; null when its own text was touched. */
function moved(place: HeldPlace, { mapping, before, doc }: Transaction): HeldPlace | null {
  const from = mapping.map(place.from, 1);
  const to = mapping.map(place.to, -1);
  const isSame = to - from === place.to - place.from && doc.textBetween(from, to) === before.textBetween(place.from, place.to);
  return isSame ? { ...place, from, to } : null;
}

/** Keeps a mark on a stretch of text while the author writes on around it. */
export function heldPlacePlugin(): Plugin {
  return new Plugin<HeldPlace | null>({
    key,
    state: {
      init: () => null,
      apply(tr, place) {
        const given: HeldPlace | null | undefined = tr.getMeta(key);
        if (given !== undefined) return given;
        return place && tr.docChanged ? moved(place, tr) : place;
      },
    },
    props: {
      decorations(state) {
        const place = heldPlace(state);
        return place && DecorationSet.create(state.doc, [Decoration.inline(place.from, place.to, place.attributes)]);
      },
    },
    view(view) {
      let onEnd = heldPlace(view.state)?.onEnd;
      const follow = (next?: () => void) => {
        const ended = onEnd;
        onEnd = next;
        if (ended !== next) ended?.();
      };
      // The views of all plugins are also made anew when another plugin joins, so only a sheet that is gone ends it.
      const destroy = () => queueMicrotask(() => (view.isDestroyed || !heldPlace(view.state)) && follow());
      return { update: () => follow(heldPlace(view.state)?.onEnd), destroy };
    },
  });
}
