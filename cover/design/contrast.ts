/** How bright a colour looks, from 0 to 1. Takes "#rrggbb" or its three parts. */
export function luminance(colour: string | ArrayLike<number>): number {
  const parts = typeof colour === 'string' ? [1, 3, 5].map(start => Number.parseInt(colour.slice(start, start + 2), 16)) : colour;
  const [red, green, blue] = Array.from(parts, part => {
    const share = part / 255;
    return share <= 0.03928 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  }) as [number, number, number];
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

export const contrastOfLight = (a: number, b: number) => (Math.max(a, b) + 0.05) / (Math.min(a, b) + 0.05);

/** From 1, the same colour, to 21, black on white. */
export const contrast = (colour: string, ground: string) => contrastOfLight(luminance(colour), luminance(ground));

/** What small type needs. */
export const readable = 4.5;

/** The first of these colours in which small type can be read on the ground, else the clearest. */
export function readableOn(ground: string, ...colours: string[]): string {
  const all = [...colours, '#ffffff', '#241d18'];
  return all.find(colour => contrast(colour, ground) >= readable) ?? all.toSorted((a, b) => contrast(b, ground) - contrast(a, ground))[0]!;
}
