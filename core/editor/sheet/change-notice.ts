import { Plugin, PluginKey } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';

/**
 * Tells the rest of the house about changes, once per pause. Changes that came from the keyboard have raised an input event
 * already; for all others the notice raises one, so that they are saved and counted like typing.
 */
export class ChangeNotice {
  #timer: ReturnType<typeof setTimeout> | undefined;
  /** Whether an input event belongs to the latest change. One from before a quick undo doesn't speak of the undo. */
  #isTold = false;
  #hasInput = false;

  constructor(
    private readonly long: boolean,
    private readonly onChange: () => void,
  ) {}

  readonly plugin = new Plugin({
    key: new PluginKey('tintenkate-update'),
    props: {
      handleDOMEvents: {
        input: () => {
          this.#isTold = this.#hasInput = true;
          // The change that it tells of is read in this same turn.
          queueMicrotask(() => (this.#hasInput = false));
          return false;
        },
      },
    },
    view: () => ({
      update: (view, before) => {
        if (view.state.doc === before.doc) return;
        this.#isTold = this.#hasInput;
        this.#schedule(view);
      },
    }),
  });

  #schedule(view: EditorView) {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => this.emit(view), this.long || window.isLongManuscript?.() ? 900 : 280);
  }

  emit(view: EditorView) {
    this.cancel();
    try {
      this.onChange();
    } catch (error) {
      console.error('[Tintenkate] Editor-Änderung:', error);
    }
    if (!this.#isTold) view.dom.dispatchEvent(new Event('input', { bubbles: true }));
    this.#isTold = false;
  }

  cancel() {
    clearTimeout(this.#timer);
  }
}
