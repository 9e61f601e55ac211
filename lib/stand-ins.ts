import { picture as ofPicture } from './clean-html';
import { LongText, longestJoined } from './store/long-text';

/** The text of a document, with its pictures beside it: they are many times longer, and every step on the way would copy them. */
export interface TextWithPictures {
  html: string;
  /** As data addresses; in the text the address `standIn` of its place in this list stands for each. */
  pictures: string[];
}

const start = 'data:image/png;base64,Bild';

export const standIn = (index: number) => start + index;

/** The picture for which an address stands; any other address as it is. */
export const pictureFor = (address: string, pictures: readonly string[]): string =>
  (address.startsWith(start) && pictures[Number(address.slice(start.length))]) || address;

/** Shorter ones stay where they are. */
const smallest = 100_000;

const isPicture = (address: string) =>
  address.length >= smallest && ofPicture.test(address) && !/[^A-Za-z0-9+/=]/.test(address.slice(address.indexOf(',') + 1));

/** The text with its pictures moved to the end of a list. It may be HTML or the JSON of that. */
function withoutPictures(text: string, pictures: string[]): string {
  let light = '';
  let done = 0;
  for (let from = 0; (from = text.indexOf('data:image/', from)) >= 0; ) {
    const quote = text.indexOf('"', from);
    const end = quote < 0 ? text.length : text[quote - 1] === '\\' ? quote - 1 : quote;
    const address = text.slice(from, end);
    if (isPicture(address)) {
      light += text.slice(done, from) + standIn(pictures.push(end - from < text.length ? ownText(address) : text) - 1);
      done = end;
    }
    from = end;
  }
  return done ? light + text.slice(done) : text;
}

const encoder = new TextEncoder();
const decoder = new TextDecoder('utf-8', { ignoreBOM: true });

/** A slice would keep all of the text in memory from which it was taken. */
const ownText = (slice: string) => decoder.decode(encoder.encode(slice));

/** The HTML of a text that is too long for one, with stand-ins for its pictures. */
export function withStandIns(text: LongText, pictures: string[] = []): TextWithPictures {
  return { html: text.parts.map(({ html }) => withoutPictures(html, pictures)).join(''), pictures };
}

/** The text with its pictures, in its parts where it is longer than `longest`. */
export function withPictures(html: string, pictures: readonly string[], longest = longestJoined): string | LongText {
  if (!html.includes(start)) return html;
  const parts = html.split(/(data:image\/png;base64,Bild\d+)/).map(part => ({ html: pictureFor(part, pictures) }));
  const text = new LongText(parts);
  return text.length > longest ? text : text.toString();
}

const pieceLength = 16 * 1024 * 1024;

/** The text of a file of any size, with its pictures beside it. */
export async function readWithStandIns(file: Blob, piece = pieceLength): Promise<{ text: string; pictures: string[] }> {
  const utf8 = new TextDecoder();
  const pictures: string[] = [];
  let text = '';
  let rest = '';
  for (let at = 0; at < file.size; at += piece) {
    rest += utf8.decode(await file.slice(at, at + piece).arrayBuffer(), { stream: true });
    const begun = rest.lastIndexOf('data:image/');
    const isOpen = begun >= 0 && rest.indexOf('"', begun) < 0;
    // The beginning of an address may be cut, too. No address has a quotation mark in it.
    const end = isOpen ? begun : rest.lastIndexOf('"') + 1;
    text += ownText(withoutPictures(rest.slice(0, end), pictures));
    rest = rest.slice(end);
  }
  return { text: text + withoutPictures(rest + utf8.decode(), pictures), pictures };
}
