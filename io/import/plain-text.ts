import { runsText } from '../../core/model/published';
import { kindOfFile } from '../readers/file-kind';
import { decodeText } from '../readers/text';
import { readers } from './read-document';

/** The words of a document with an empty line between paragraphs; any other file as the text that it is. */
export async function plainTextOf(file: File): Promise<string> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  const kind = bytes.length ? kindOfFile(file.name, bytes) : null;
  if (!kind || kind === 'text' || kind === 'project') return decodeText(bytes);
  const { blocks } = await readers[kind](bytes, () => {});
  return blocks
    .map(({ runs }) => runsText(runs ?? []))
    .filter(text => text.trim())
    .join('\n\n');
}
