import { type DocxStyles, elements, type Properties, propertiesIn } from './docx-styles';
import { Counter, type NumberLevel } from './numbering';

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
export interface Item {
  depth: number;
  label: string;
  isBullet: boolean;
}

function readLevel(xml: string): Level {
  const { numFmt = '', start, lvlText = '' } = propertiesIn(xml);
  const isBullet = numFmt === 'bullet';
  return {
    start: Number(start) || 0,
    format: Object.hasOwn(formats, numFmt) ? formats[numFmt]! : '1',
    label: isBullet ? '' : lvlText,
    isBullet,
  };
}

/** How the lists of a Word document count, and how far each has come. */
export class DocxNumbering {
  #lists = new Map<string, List>();

  constructor(
    xml: string,
    private readonly styles: DocxStyles,
  ) {
    const definitions = new Map(elements(xml, 'abstractNum', 'abstractNumId').map(([id, text]) => [id, { text, counter: new Counter() }]));
    const uses = new Map(elements(xml, 'num', 'numId'));
    const definitionOf = (id = '') => definitions.get(propertiesIn(uses.get(id)).abstractNumId ?? '');
    for (const [id, use] of uses) {
      const own = definitionOf(id);
      // It may only name a list style, which has the levels.
      const definition = definitionOf(styles.of(propertiesIn(own?.text).numStyleLink).numId) ?? own;
      if (!definition) continue;
      const list: List = { counter: definition.counter, levels: [], starts: new Map() };
      for (const [depth, level] of elements(definition.text + use, 'lvl', 'ilvl')) list.levels[Number(depth)] = readLevel(level);
      for (const [depth, override] of elements(use, 'lvlOverride', 'ilvl')) {
        const start = Number(propertiesIn(override).startOverride);
        if (start >= 0) list.starts.set(Number(depth), start);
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
