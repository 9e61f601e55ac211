/**
 * Writes a selector that ends in `:is(.a, .b)` as `.a` and `.b`. The browser looks rules up by the class, id or tag of the element
 * that they are for. Behind `:is` it sees none of them and tries the rule on every paragraph of a book.
 */
export function spellOut(selector) {
  const start = lastPart(selector);
  const [before, last] = [selector.slice(0, start), selector.slice(start)];
  const end = closing(last);
  if (!last.startsWith(':is(') || /^[.#[]/.test(last.slice(end + 1))) return [selector];
  const choices = split(last.slice(4, end));
  const isWeightKept = choices.every(choice => weight(choice) !== null && weight(choice) === weight(choices[0]));
  // With something before it, `.x :is(.a .b)` also means a `.b` whose `.a` is further out than `.x`.
  const isMeaningKept = !before || choices.every(choice => lastPart(choice) === 0);
  return isWeightKept && isMeaningKept ? choices.map(choice => before + choice + last.slice(end + 1)) : [selector];
}

/** How much a choice counts against other rules, null when that is not plain to see: `:is` counts as its weightiest choice. */
function weight(choice) {
  if (/[:*]/.test(choice)) return null;
  const count = sign => choice.match(sign)?.length ?? 0;
  return [count(/#/g), count(/[.[]/g), count(/(^|[\s>+~])[a-z]/gi)].join();
}

/** Where the part begins that names the element itself. */
function lastPart(selector) {
  let depth = 0;
  for (let i = selector.length - 1; i >= 0; i--) {
    if (/[)\]]/.test(selector[i])) depth++;
    else if (/[([]/.test(selector[i])) depth--;
    else if (!depth && /[\s>+~]/.test(selector[i])) return i + 1;
  }
  return 0;
}

/** The place of the bracket that closes the first one. */
function closing(text) {
  let depth = 0;
  for (let i = 0; i < text.length; i++) {
    if (text[i] === '(') depth++;
    else if (text[i] === ')' && --depth === 0) return i;
  }
  return text.length;
}

function split(list) {
  const choices = [];
  let depth = 0;
  let start = 0;
  for (let i = 0; i <= list.length; i++) {
    if (list[i] === '(') depth++;
    else if (list[i] === ')') depth--;
    else if (i === list.length || (list[i] === ',' && !depth)) {
      choices.push(list.slice(start, i).trim());
      start = i + 1;
    }
  }
  return choices;
}
