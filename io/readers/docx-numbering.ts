import { type DocxStyles, type Properties, propertiesIn } from './docx-styles';
import { Counter, type NumberLevel } from './numbering';
import { allOf, attribute } from './xml';

const formats: Record<string, string> = {
  none: '',
  bullet: '',
  decimalZero: '01',
  ordinal: '1.',
  upperRoman: 'I',
  lowerRoman: 'i',
  upperLetter: 'A',
  lowerLetter: 'a',
};

interface Level extends NumberLevel {
  isBullet: boolean;
}

interface List {
  /** Lists of one definition count on from each other. */
  counter: Counter;
  levels: Level[];
  /** Where this list begins anew, by depth. */
  starts: Map<number, number>;
}

/** An item of a list, or a heading that is counted. */
interface Item {
  depth: number;
  label: string;
  isBullet: boolean;
}

function readLevel(element: Element): Level {
  const { numFmt = '', start, lvlText = '' } = propertiesIn(element);
  const isBullet = numFmt === 'bullet';
  return {
    start: Number(start) || 0,
    format: Object.hasOwn(formats, numFmt) ? formats[numFmt]! : '1',
    label: isBullet ? '' : lvlText,
    isBullet,
  };
}

/** The elements of a list that speak of one of its levels, with its depth. */
const ofLevels = (list: Element | undefined, name: string) =>
  [...(list?.children ?? [])].flatMap(each => {
    const depth = attribute(each, 'ilvl');
    return each.localName === name && /^\d$/.test(depth) ? [[Number(depth), each] as const] : [];
  });

/** How the lists of a Word document count, and how far each has come. */
export class DocxNumbering {
  #lists = new Map<string, List>();

  constructor(
    document: Document | null,
    private readonly styles: DocxStyles,
  ) {
    const definitions = new Map(allOf(document, 'abstractNum').map(each => [attribute(each, 'abstractNumId'), each]));
    const counters = new Map([...definitions.values()].map(each => [each, new Counter()]));
    const uses = new Map(allOf(document, 'num').map(each => [attribute(each, 'numId'), each]));
    const definitionOf = (id = '') => definitions.get(propertiesIn(uses.get(id)).abstractNumId ?? '');
    for (const [id, use] of uses) {
      const own = definitionOf(id);
      // It may only name a list style, which has the levels.
      const definition = definitionOf(styles.of(propertiesIn(own).numStyleLink).numId) ?? own;
      if (!definition) continue;
      const list: List = { counter: counters.get(definition)!, levels: [], starts: new Map() };
      for (const [depth, level] of ofLevels(definition, 'lvl')) list.levels[depth] = readLevel(level);
      for (const [depth, override] of ofLevels(use, 'lvlOverride')) {
        for (const [, level] of ofLevels(override, 'lvl')) list.levels[depth] = readLevel(level);
        const start = Number(propertiesIn(override).startOverride);
        if (start >= 0) list.starts.set(depth, start);
      }
      this.#lists.set(id, list);
    }
  }

  /** Counts a paragraph with these properties; null for one that stands in no list. */
  next(own: Properties): Item | null {
    const { numId = '', ilvl } = { ...this.styles.of(own.pStyle), ...own };
    const list = this.#lists.get(numId);
    if (!list) return null;
    const depth = Number(ilvl ?? 0);
    const label = list.counter.next(list.levels, depth, list.starts.get(depth));
    list.starts.delete(depth);
    return { depth, label, isBullet: !!list.levels[depth]?.isBullet };
  }
}
