import type { Node } from 'prosemirror-model';
import { type Mappable, ReplaceStep, StepMap } from 'prosemirror-transform';

/**
 * Puts blocks in the place of the same blocks in another form. No position moves, so marks of the analysis, the selection and
 * whatever else follows the text stay where they are.
 */
export class FormatStep extends ReplaceStep {
  override getMap(): StepMap {
    return this.slice.size === this.to - this.from ? StepMap.empty : super.getMap();
  }

  override invert(doc: Node): FormatStep {
    return new FormatStep(this.from, this.from + this.slice.size, doc.slice(this.from, this.to));
  }

  /** Null when something was written between the blocks meanwhile: putting the old ones back would take it away. */
  override map(mapping: Mappable): FormatStep | null {
    const moved = super.map(mapping);
    return moved && moved.to - moved.from === this.to - this.from ? new FormatStep(moved.from, moved.to, this.slice) : null;
  }

  override merge(): null {
    return null;
  }
}
