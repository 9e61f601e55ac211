import { isHistoryTransaction } from 'prosemirror-history';
import type { Node } from 'prosemirror-model';
import type { Transaction } from 'prosemirror-state';
import { Step, StepResult } from 'prosemirror-transform';

/** Changes no text. It goes with the steps of a change through the undo history, and so knows whether they are in the text. */
class Listener extends Step {
  constructor(
    readonly onTurn: (isDone: boolean) => void,
    readonly isDone = true,
  ) {
    super();
  }

  override apply(doc: Node) {
    return StepResult.ok(doc);
  }

  override invert() {
    return new Listener(this.onTurn, !this.isDone);
  }

  override map() {
    return this;
  }

  override toJSON() {
    return {};
  }
}

/** Adds to the change before it, as a part of the same undo step, that `onTurn` hears when it is taken back and when it is done again. */
export function listenToUndo(tr: Transaction, onTurn: (isDone: boolean) => void): Transaction {
  return tr.step(new Listener(onTurn)).setMeta('appendedTransaction', tr);
}

/** For the sheet, once it shows what a transaction has made. */
export function tellOfUndo(tr: Transaction) {
  if (isHistoryTransaction(tr)) for (const step of tr.steps) if (step instanceof Listener) step.onTurn(step.isDone);
}
