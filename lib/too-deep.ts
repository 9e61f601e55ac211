/** For the author, about a text that no window could show. */
export const tooDeepText = 'Der Inhalt ist zu tief verschachtelt und lässt sich nicht öffnen.';

/** Lists in lists and quotations in quotations: so many levels are more than any book has. */
export const deepestNesting = 50;

/** Old web pages leave a few hundred elements open. The browser's parser slows down with the square of their number. */
const mostOpenElements = 2000;

const tags = /<!--.*?(?:-->|$)|<(script|style)\b.*?(?:<\/\1|$)|<(\/?)([a-z][^\s/>]*)(?:=\s*"[^"]*"|=\s*'[^']*'|[^>])*(?:>|$)/gis;
/** Elements without content, and those that the next one of their kind closes. */
const staysFlat = /^(area|base|br|col|embed|hr|img|input|link|meta|source|track|wbr|a|p|li|d[dt]|t[dhr]|option|h[1-6])$/;
/** Sloppy pages never close these, and their paragraph does it for them. */
const formats = /^(font|span|b|i|u|em|strong|o:p)$/;
const nests = /^(blockquote|[uo]l)$/;

/** Tells from its tags, before a parser gets it, whether HTML would hang the window or could not be shown. */
export function isNestedTooDeep(html: string): boolean {
  const open: string[] = [];
  let levels = 0;
  for (const [tag, , closes, written] of html.matchAll(tags)) {
    const name = written?.toLowerCase();
    if (name === 'p') while (formats.test(open.at(-1) ?? '')) open.pop();
    if (!name || staysFlat.test(name)) continue;
    if (tag.endsWith('/>') && open.includes('svg')) continue;
    if (closes) {
      const at = open.lastIndexOf(name);
      if (at >= 0) levels -= open.splice(at).filter(each => nests.test(each)).length;
      continue;
    }
    if (nests.test(name)) levels++;
    if (open.push(name) > mostOpenElements || levels > deepestNesting) return true;
  }
  return false;
}

/** The same for what was read from JSON: no store takes records that lie in each other without end. */
export function isDataTooDeep(value: unknown, room = deepestNesting): boolean {
  if (typeof value !== 'object' || value === null) return false;
  return room === 0 || Object.values(value).some(member => isDataTooDeep(member, room - 1));
}
