/** Words that are written with a capital only at the beginning of a sentence. */
const smallWords = new Set(
  (
    'aber alle als also am an auch auf aus bei beim bis da dabei damit dann das dass daß dem den denn der des die dies diese dieser dieses doch ' +
    'dort durch ein eine einem einen einer eines er es für gegen hat hatte ihr ihre im immer in ist ja jetzt kein keine mal man mit nach nicht ' +
    'noch nun nur ob obwohl oder ohne schon sehr sich sie sind so über um und uns unter vom von vor war waren was weil wenn wer wie wieder wir ' +
    'wo zu zum zur'
  ).split(' '),
);

/** Puts a sentence together that was cut while it was spoken: each part was recognised as if it were a whole one. */
export function joinSentence(start: string, end: string): string {
  if (!start || !end) return start || end;
  const first = /^\p{L}+/u.exec(end)?.[0] ?? '';
  const goesOn = smallWords.has(first.toLowerCase()) ? first.toLowerCase() + end.slice(first.length) : end;
  return `${start.replace(/(?<!\.)\.$|…$/, '')} ${goesOn}`;
}
