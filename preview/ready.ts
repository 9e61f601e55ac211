/** Resolves when every picture has its size. One that can't be loaded, or takes too long, stays as it is. */
export async function picturesReady(blocks: readonly Element[]): Promise<void> {
  const pictures = blocks.flatMap(block => (block instanceof HTMLImageElement ? [block] : [...block.querySelectorAll('img')]));
  const loads = pictures.filter(picture => !picture.complete).map(loaded);
  if (loads.length) await Promise.race([Promise.all(loads), new Promise(resolve => setTimeout(resolve, 20_000))]);
}

function loaded(image: HTMLImageElement): Promise<unknown> {
  return new Promise(resolve => {
    image.addEventListener('load', resolve, { once: true });
    image.addEventListener('error', resolve, { once: true });
  });
}

const variants = ['', 'italic ', 'bold ', 'italic bold '];

/** Resolves when the fonts of the text are there. Without them lines would break in other places than on the finished page. */
export async function fontsReady(families: Iterable<string>): Promise<void> {
  const loads = [...families].flatMap(family => variants.map(variant => document.fonts.load(`${variant}16px ${family}`, 'aäß')));
  await Promise.allSettled(loads);
}

/** The font families that a text names, besides that of the sheet. */
export function familiesIn(root: ParentNode): Set<string> {
  const styled = root.querySelectorAll<HTMLElement>('[style*="font-family"]');
  return new Set([...styled].map(element => element.style.fontFamily).filter(Boolean));
}

const arrived = new Set<string>();

/** Changes when a font of one of these families was added or has arrived since. */
export function fontState(families: Iterable<string>): string {
  const names = [...families].join();
  return [...document.fonts]
    .filter(font => names.includes(font.family.replace(/["']/g, '')))
    .map(({ family, style, weight, unicodeRange, status }) => {
      const font = `${family}/${style}/${weight}/${unicodeRange}`;
      if (status === 'loaded') arrived.add(font);
      // Printing makes the browser call fonts unloaded that no page needs.
      return `${font}/${status === 'unloaded' && arrived.has(font) ? 'loaded' : status}`;
    })
    .join();
}
