/**
 * Builds the same long HTML text on every call, since the pseudo-random choice of words starts
 * from a fixed seed.
 */
const words = 'Wind Meer Tang Lampe Fenster Deich Nacht Regen Brief Stuhl Hafen Wort Schritt Tür Glas Winter'.split(' ');

/** One million characters in forty chapters, every paragraph different. */
export function longBook(): string {
  let seed = 5;
  // From seed 5 the first step gives 241355, and 241355 % 16 = 11 picks "Wort". The products stay
  // below 2^53, so they are exact.
  const word = () => words[(seed = (seed * 48_271) % 2_147_483_647) % words.length]!;
  const paragraph = (chapter: number, index: number) =>
    `<p>${chapter}.${index} ${Array.from({ length: 80 }, word).join(' ')}.</p>`.replace(/ (\S+) (\S+) (\S+)\./, ' <em>$1 $2</em> $3.');
  return Array.from(
    { length: 40 },
    (_, chapter) => `<h2>Kapitel ${chapter + 1}</h2>${Array.from({ length: 52 }, (_, index) => paragraph(chapter + 1, index)).join('')}`,
  ).join('');
}
