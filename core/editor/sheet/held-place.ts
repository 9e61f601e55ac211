import { type EditorState, Plugin, PluginKey, type Transaction } from 'prosemirror-state';
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view';
import type { HeldPlace, HeldPlaceName } from '../published';

type Held = ReadonlyMap<HeldPlaceName, HeldPlace>;

const key = new PluginKey<Held>('heldPlace');
const none: Held = new Map();

export const heldPlace = (state: EditorState, name: HeldPlaceName) => key.getState(state)?.get(name) ?? null;

export function holdPlace(view: EditorView, name: HeldPlaceName, place: HeldPlace | null) {
  if (!view.isDestroyed) view.dispatch(view.state.tr.setMeta(key, [name, place]).setMeta('addToHistory', false));
}

/** Where the place is after a change; null when its own text was touched. A mere position moves on with what is typed there. */
function moved(place: HeldPlace, { mapping, before, doc }: Transaction): HeldPlace | null {
  const from = mapping.map(place.from, 1);
  if (place.from === place.to) return { ...place, from, to: from };
  const to = mapping.map(place.to, -1);
  const isSame = to - from === place.to - place.from && doc.textBetween(from, to) === before.textBetween(place.from, place.to);
  return isSame ? { ...place, from, to } : null;
}

function afterChange(held: Held, tr: Transaction): Held {
  const given: [HeldPlaceName, HeldPlace | null] | undefined = tr.getMeta(key);
  if (!given && !(held.size && tr.docChanged)) return held;
  const places = [...held].map(([name, place]) => [name, tr.docChanged ? moved(place, tr) : place] as const);
  const next = new Map([...places, ...(given ? [given] : [])]);
  return new Map([...next].filter((entry): entry is [HeldPlaceName, HeldPlace] => !!entry[1]));
}

/** Keeps marks on stretches of text while the author writes on around them. */
export function heldPlacePlugin(): Plugin {
  return new Plugin<Held>({
    key,
    state: { init: () => none, apply: (tr, held) => afterChange(held, tr) },
    props: {
      decorations(state) {
        const stretches = [...(key.getState(state)?.values() ?? [])].filter(({ from, to }) => from < to);
        if (!stretches.length) return null;
        return DecorationSet.create(
          state.doc,
          stretches.map(({ from, to, attributes }) => Decoration.inline(from, to, attributes)),
        );
      },
    },
    view(view) {
      let held = key.getState(view.state) ?? none;
      const follow = (next: Held) => {
        const ended = [...held].filter(([name, { onEnd }]) => next.get(name)?.onEnd !== onEnd);
        held = next;
        for (const [, { onEnd }] of ended) onEnd();
      };
      // The views of all plugins are also made anew when another plugin joins, so only a sheet that is gone ends them.
      const destroy = () => queueMicrotask(() => follow((!view.isDestroyed && key.getState(view.state)) || none));
      return { update: () => follow(key.getState(view.state) ?? none), destroy };
    },
  });
}
