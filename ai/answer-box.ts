import { activeWorkId } from '../lib/store/key-value';
import { byId, el, hide, show } from '../lib/ui/dom';
import { DROPPED } from './answers';
import { NothingNew } from './reply/prose';
import { AiTool, type Ask } from './tool';

interface BoxOptions {
  /** The element that appears with the first request. */
  wrapId: string;
  textId: string;
  waiting: string;
  /** Stands for an answer that is empty. */
  nothing: string;
}

/** A place in a panel that shows the newest answer, or why there is none. It never takes one for the other. */
export class AnswerBox {
  /** The work that the shown answer was asked for; null while the box holds no answer. */
  workId: string | null = null;
  readonly #tool = new AiTool();
  readonly #cutOff = el('p', { class: 'answer-note', role: 'note' });

  constructor(private readonly options: BoxOptions) {}

  get element(): HTMLElement {
    return byId(this.options.textId)!;
  }

  /** Shows the wait, then what `question` resolves with. */
  async ask(question: (ask: Ask) => Promise<string>): Promise<void> {
    const { wrapId, waiting, nothing } = this.options;
    await this.#tool.run({
      wait: () => {
        show(byId(wrapId));
        this.#write(waiting, 'waiting');
        byId(wrapId)?.scrollIntoView({ block: 'nearest' });
      },
      ask: question,
      show: (answer, cutOff) => {
        if (answer) this.#write(answer);
        else this.#write(nothing, 'empty');
        const note = cutOff();
        Object.assign(this.#cutOff, { textContent: note, hidden: !note });
      },
      fail: (message, error) =>
        error instanceof NothingNew ? this.#write(message, 'empty') : this.#write(`❌ Fehler: ${message}`, 'failed'),
      drop: () => this.#write(DROPPED, 'empty'),
    });
  }

  /** Takes the answer away, or the question back: what it was about is gone. */
  forget() {
    this.#tool.cancel();
    hide(byId(this.options.wrapId));
    this.workId = null;
  }

  #write(text: string, state?: 'waiting' | 'empty' | 'failed') {
    const { element } = this;
    element.textContent = text;
    element.after(this.#cutOff);
    this.#cutOff.hidden = true;
    if (state) element.dataset.state = state;
    else delete element.dataset.state;
    if (element.hasAttribute('contenteditable')) element.contentEditable = state ? 'false' : 'plaintext-only';
    this.workId = state ? null : activeWorkId();
  }
}
