import { Pace } from '../../lib/async/pause';

const softHyphen = '\u00ad';

/**
 * Takes the soft hyphens that divide no word out of the copied pages. They can't be seen, but a PDF keeps them in its text, where no
 * search finds a word that has one. The lines stay as they are: each still has the place at which it ended.
 */
export async function dropUnusedSoftHyphens(root: HTMLElement) {
  const pace = new Pace();
  const range = document.createRange();
  root.classList.add('measuring');
  try {
    for (const page of root.children) {
      const texts = textsWithSoftHyphens(page);
      if (!texts.length) continue;
      page.classList.add('measured');
      // The whole page is read before it is changed, so that it is laid out once.
      const kept = texts.map(text => text.data.replaceAll(softHyphen, (sign, index) => (endsLine(text, index, range) ? sign : '')));
      page.classList.remove('measured');
      for (const [index, text] of texts.entries()) text.data = kept[index]!;
      await pace.next();
    }
  } finally {
    root.classList.remove('measuring');
  }
}

function textsWithSoftHyphens(page: Element): Text[] {
  const texts: Text[] = [];
  const walker = document.createTreeWalker(page, NodeFilter.SHOW_TEXT);
  for (let text = walker.nextNode() as Text | null; text; text = walker.nextNode() as Text | null) {
    if (text.data.includes(softHyphen)) texts.push(text);
  }
  return texts;
}

/** One at the edge of its text has no letter there to be compared with, and stays. */
function endsLine(text: Text, index: number, range: Range): boolean {
  if (index === 0 || index === text.length - 1) return true;
  range.setStart(text, index - 1);
  range.setEnd(text, index + 2);
  const boxes = range.getClientRects();
  return boxes.length > 1 && boxes[boxes.length - 1]!.top - boxes[0]!.top > 1;
}
