import { diffArrays } from 'diff';
import { sentenceEnd } from '../../lib/text';

/** In turn, how many characters stayed, were deleted and were inserted. */
export type Changes = Uint32Array<ArrayBuffer>;

const paragraphs = /[^\n]*\n+|[^\n]+/g;
const sentences = new RegExp(`[\\s\\S]+?(?:${sentenceEnd}\\s+|\\n+|$)`, 'g');
const words = /\S+\s*|\s+/g;

/** So many pieces that both texts have may stand elsewhere before they count as different texts. The time grows with its square. */
const mostMoved = 5000;

/** Sentences with less in common are different ones. To show their few equal words as such would only tear them to pieces. */
const leastShared = 1 / 6;

const withoutGap = (piece: string) => piece.trimEnd();

/** The fewest changes that make one list the other; undefined when they are too many to be found in bounded time. */
function compareLists(then: string[], now: string[]) {
  const [before, after] = [new Set(then), new Set(now)];
  const unshared = then.filter(piece => !after.has(piece)).length + now.filter(piece => !before.has(piece)).length;
  return diffArrays(then, now, { maxEditLength: unshared + mostMoved });
}

class ChangeList {
  readonly #counts: number[] = [];
  #then = 0;
  #now = 0;
  #kept = 0;
  #gone = 0;
  #come = 0;

  constructor(
    private readonly before: string,
    private readonly after: string,
  ) {}

  keep(length: number) {
    if (length && (this.#gone || this.#come)) this.#endChange();
    this.#kept += length;
  }

  replace(gone: string, come: string) {
    this.#gone += gone.length;
    this.#come += come.length;
  }

  /** The blanks behind both the old and the new words have stayed. */
  #endChange() {
    this.#then += this.#kept + this.#gone;
    this.#now += this.#kept + this.#come;
    let blanks = 0;
    const sign = () => this.before[this.#then - 1 - blanks]!;
    while (blanks < Math.min(this.#gone, this.#come) && sign() === this.after[this.#now - 1 - blanks] && !sign().trim()) blanks++;
    this.#counts.push(this.#kept, this.#gone - blanks, this.#come - blanks);
    this.#then -= blanks;
    this.#now -= blanks;
    this.#kept = blanks;
    this.#gone = this.#come = 0;
  }

  end(): Changes {
    this.#endChange();
    return new Uint32Array([...this.#counts, this.#kept, 0, 0]);
  }
}

/** Compares two texts: equal paragraphs are paired first, then equal sentences between them, then words. */
export function findChanges(before: string, after: string): Changes {
  const changes = new ChangeList(before, after);

  const compare = (then: string, now: string, [pattern, ...finer]: readonly RegExp[]) => {
    if (!pattern || !then || !now) return changes.replace(then, now);
    const old = then.match(pattern)!;
    const present = now.match(pattern)!;
    const parts = compareLists(old.map(withoutGap), present.map(withoutGap));
    if (!parts) return compare(then, now, finer);
    const shared = parts.reduce((sum, { removed, added, count }) => sum + (removed || added ? 0 : 2 * count), 0);
    if (!finer.length && shared < leastShared * (old.length + present.length)) return changes.replace(then, now);
    let [gone, come] = ['', ''];
    let [i, j] = [0, 0];
    for (const { removed, added, count } of parts) {
      if (removed) gone += old.slice(i, (i += count)).join('');
      else if (added) come += present.slice(j, (j += count)).join('');
      else {
        compare(gone, come, finer);
        [gone, come] = ['', ''];
        for (const end = i + count; i < end; i++, j++) {
          const { length } = withoutGap(old[i]!);
          const [gapThen, gapNow] = [old[i]!.slice(length), present[j]!.slice(length)];
          changes.keep(length);
          if (gapThen === gapNow) changes.keep(gapNow.length);
          else changes.replace(gapThen, gapNow);
        }
      }
    }
    compare(gone, come, finer);
  };

  compare(before, after, [paragraphs, sentences, words]);
  return changes.end();
}
