/**
 * Finds out, inside the page, whether the texts of a drawn cover can be read. watchTexts replaces
 * fillText and records what is written, grouped by the transform in force; faultsOfTexts then
 * redraws each recorded text alone and compares it pixel by pixel with the finished canvas. So
 * watchTexts has to run before the picture is drawn, and faultsOfTexts after it. An empty answer
 * means that no fault was found.
 */
declare global {
  interface Window {
    /** What is wrong with the texts of the picture that was drawn last. These must stand both on the front and on the spine. */
    faultsOfTexts: (expected: string[]) => string[];
  }
}

/** Runs in the page. Remembers what is written on its newest canvas, so that each text can be looked for in the finished picture. */
export function watchTexts() {
  interface Text {
    lines: Parameters<CanvasRenderingContext2D['fillText']>[];
    matrix: DOMMatrix;
    type: Pick<CanvasRenderingContext2D, 'font' | 'textAlign' | 'textBaseline' | 'fillStyle'>;
  }
  let sheet: HTMLCanvasElement;
  let texts = new Map<string, Text>();
  const { fillText } = CanvasRenderingContext2D.prototype;
  CanvasRenderingContext2D.prototype.fillText = function (...line) {
    // The first text on a different canvas starts a new record, so what was written on the one
    // before is dropped.
    if (this.canvas !== sheet) [sheet, texts] = [this.canvas, new Map()];
    const { font, textAlign, textBaseline, fillStyle } = this;
    const matrix = this.getTransform();
    // Lines written under an equal transform count as one text, with the type of the first of
    // them.
    const text = texts.get(`${matrix}`) ?? { lines: [], matrix, type: { font, textAlign, textBaseline, fillStyle } };
    text.lines.push(line);
    // The digits of the barcode stand on another line.
    if (textBaseline === 'middle') texts.set(`${matrix}`, text);
    fillText.apply(this, line);
  };

  const light = (data: ArrayLike<number>, at: number) =>
    0.2126 * (data[at]! / 255) ** 2.2 + 0.7152 * (data[at + 1]! / 255) ** 2.2 + 0.0722 * (data[at + 2]! / 255) ** 2.2;
  const contrast = (a: number, b: number) => (Math.max(a, b) + 0.05) / (Math.min(a, b) + 0.05);

  window.faultsOfTexts = expected => {
    const { width, height } = sheet;
    const drawn = sheet.getContext('2d')!.getImageData(0, 0, width, height).data;
    const context = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d', { willReadFrequently: true })!;
    /** The text alone, as it would be if nothing covered or cut it. */
    const alone = ({ lines, matrix, type }: Text, outline = 0) => {
      context.resetTransform();
      context.clearRect(0, 0, width, height);
      context.setTransform(matrix);
      Object.assign(context, type, { strokeStyle: type.fillStyle, lineWidth: outline, lineJoin: 'round' });
      for (const line of lines) {
        fillText.apply(context, line);
        if (outline) context.strokeText(...line);
      }
      return context.getImageData(0, 0, width, height).data;
    };
    const seen = [...texts.values()].map(text => {
      const letters = alone(text);
      const around = alone(text, 5);
      context.font = text.type.font;
      // The fourth argument is the optional width limit of fillText: words 100 wide count as
      // squashed at a limit of 78, not at 80. Without a limit the comparison is with undefined and
      // gives false.
      const isSquashed = text.lines.some(([words, , , most]) => most! < 0.79 * context.measureText(words).width);
      return { name: text.lines.map(([words]) => words).join(' '), letters, around, isSquashed };
    });
    const missing = expected.filter(text => seen.filter(({ name }) => name === text).length < 2).map(text => `${text}: fehlt`);
    const faults = seen.flatMap(({ name, letters, around, isSquashed }, index) => {
      const others = seen.slice(index + 1);
      const met = new Set<string>();
      let [all, lost, type] = [0, 0, 0];
      const grounds = new Map<string, number[]>();
      for (let at = 0; at < letters.length; at += 4) {
        if (!around[at + 3]) continue;
        for (const other of others) if (other.letters[at + 3]! > 128) met.add(other.name);
        if (!letters[at + 3]) {
          // Squares of 12 by 12 pixels: on a canvas 100 wide, pixel 1330 is column 30 in row 13
          // and falls into square "2 1".
          const square = `${Math.floor(((at / 4) % width) / 12)} ${Math.floor(at / 4 / width / 12)}`;
          grounds.set(square, [...(grounds.get(square) ?? []), light(drawn, at)]);
        }
        // Half-transparent edges mix with the ground and would count as lost.
        if (letters[at + 3]! < 230) continue;
        all++;
        type = light(letters, at);
        if ([0, 1, 2].some(part => Math.abs(drawn[at + part]! - letters[at + part]!) > 60)) lost++;
      }
      const contrasts = [...grounds.values()].map(ground => contrast(type, ground.reduce((sum, each) => sum + each) / ground.length));
      // Of 40 squares this takes the sixth lowest contrast, so five bad ones are tolerated.
      const worst = contrasts.sort((a, b) => a - b)[Math.floor(contrasts.length / 8)]!;
      return [
        ...(worst < 2 ? [`${name}: ist kaum zu lesen`] : []),
        ...[...met].map(other => `${name}: liegt über „${other}“`),
        ...(lost > 0.03 * all ? [`${name}: ist verdeckt oder abgeschnitten`] : []),
        ...(isSquashed ? [`${name}: ist zusammengedrückt`] : []),
      ];
    });
    return [...missing, ...faults];
  };
}
