import { runsText } from '../../core/model/published';
import { kindOfFile } from '../readers/file-kind';
import { decodeText } from '../readers/text';
import { readers } from './read-document';

/** The manuscript of a project file as a web page; null for any other JSON. */
function manuscriptIn(json: string): Uint8Array<ArrayBuffer> | null {
  try {
    return new TextEncoder().encode(JSON.parse(json).data.pages.join(''));
  } catch {
    return null;
  }
}

async function wordsOf(kind: keyof typeof readers, bytes: Uint8Array<ArrayBuffer>): Promise<string> {
  const { blocks } = await readers[kind](bytes, () => {});
  return blocks
    .map(({ runs }) => runsText(runs ?? []))
    .filter(text => text.trim())
    .join('\n\n');
}

/** The words of a document or project file with an empty line between paragraphs; any other file as the text that it is. */
export async function plainTextOf(file: File): Promise<string> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  const kind = bytes.length ? kindOfFile(file.name, bytes) : null;
  if (kind && kind !== 'text' && kind !== 'project') return wordsOf(kind, bytes);
  const text = decodeText(bytes);
  const manuscript = kind === 'project' && manuscriptIn(text);
  return manuscript ? wordsOf('html', manuscript) : text;
}
