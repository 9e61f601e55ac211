import { makeZip } from 'client-zip';
import type { SpeechSynthesisResult } from '../../host/published';
import { splitTextForAudio } from './chunks';
import { isAudible } from './pronounce';
import { audioBufferToFloat32, checkRate, encodeWAV, TOO_LARGE, toPcm } from './wav';

/** So much of the archive gathers in the page before it goes to the browser's store of Blobs, which keeps large ones on disk. */
const PART_SIZE = 1024 * 1024;
/** A ZIP archive without entries. */
const EMPTY_ARCHIVE = 22;
/** A WAV file ends at 4 GB, 37 hours; that is about so many characters with their pauses. */
const LONGEST_CHAPTER = 1_500_000;

export interface SpokenChapter {
  title: string;
  /** Pronounceable, and not silent. Empty lines part its paragraphs. */
  text: string;
}

/** Chapter and chunk count from 1. */
export interface Progress {
  chapter: number;
  chunk: number;
  chunks: number;
}

export interface Recording {
  synthesize(text: string): Promise<SpeechSynthesisResult | undefined>;
  /** Before every chunk. What it throws ends the run. */
  progress(now: Progress): void;
  /** After every chunk. */
  breathe(): Promise<unknown>;
  /** After the last chunk of the book. */
  packing(): void;
}

/** A name that every file system takes; never empty. */
export function audiobookFileName(text: string): string {
  const name = text
    .replace(/[\u0000-\u001f<>:"/\\|?*]/g, '_')
    .replace(/\s+/g, ' ')
    .replace(/[. ]+$/, '')
    .trim();
  return name.slice(0, 90) || 'Hoerbuch';
}

/** One request at a time. */
async function voiceChapter(text: string, chapter: number, { synthesize, progress, breathe }: Recording) {
  const failure = (message: string) => new Error(`Kapitel ${chapter}: ${message}`);
  const chunks = splitTextForAudio(text).filter(chunk => isAudible(chunk.text));
  const pcm: Uint8Array<ArrayBuffer>[] = [];
  let rate = 0;
  for (const [index, chunk] of chunks.entries()) {
    progress({ chapter, chunk: index + 1, chunks: chunks.length });
    const answer = await synthesize(chunk.text);
    if (!answer?.ok) throw failure(answer?.error || 'Der Hörbuchdienst konnte diesen Text nicht vertonen.');
    const samples = audioBufferToFloat32(answer.audio);
    if (!samples.length) throw failure('Die Sprachausgabe war leer.');
    if (!(Number.isFinite(answer.samplingRate) && answer.samplingRate > 0)) throw failure('Ungültige Abtastrate vom Sprachdienst.');
    if (rate && rate !== answer.samplingRate) throw failure('Der Sprachdienst hat unterschiedliche Abtastraten geliefert.');
    rate = answer.samplingRate;
    checkRate(rate);
    pcm.push(toPcm(samples), new Uint8Array(2 * Math.round(chunk.pause * rate)));
    await breathe();
  }
  return encodeWAV(pcm, rate);
}

/** Lets go of every piece that has been taken. */
async function* handOver(pieces: Uint8Array<ArrayBuffer>[]) {
  while (pieces.length) yield pieces.shift()!;
}

/** The archive asks for the next file when it has taken the last one, so only one chapter is in memory. */
async function* wavFiles(chapters: readonly SpokenChapter[], recording: Recording) {
  for (const [index, { title, text }] of chapters.entries()) {
    const name = `${String(index + 1).padStart(2, '0')}_${audiobookFileName(title)}.wav`;
    yield { name, input: handOver(await voiceChapter(text, index + 1, recording)) };
  }
  recording.packing();
}

/**
 * Made from a stream: of Blobs from their constructor Chromium may take no more than 500 MB, four hours, and it doesn't say so
 * before they are read.
 */
async function putAway(pieces: readonly Uint8Array[]): Promise<Blob> {
  const stream = new ReadableStream({
    start(controller) {
      for (const piece of pieces) controller.enqueue(piece);
      controller.close();
    },
  });
  try {
    return await new Response(stream).blob();
  } catch (cause) {
    throw new Error('Für das Hörbuch reicht der freie Speicherplatz auf diesem Rechner nicht aus.', { cause });
  }
}

/** Voices a book into a ZIP archive of one stored WAV file a chapter, as ZIP64 beyond 4 GB. Rejects with a sentence for the author. */
export async function recordAudiobook(chapters: readonly SpokenChapter[], recording: Recording): Promise<Blob> {
  if (chapters.some(({ text }) => text.length > LONGEST_CHAPTER)) throw new Error(TOO_LARGE);
  const stream = makeZip(wavFiles(chapters, recording)).getReader();
  const parts: Blob[] = [];
  const gathered: Uint8Array[] = [];
  let size = 0;
  for (let next = await stream.read(); !next.done; next = await stream.read()) {
    gathered.push(next.value);
    size += next.value.length;
    if (size < PART_SIZE) continue;
    parts.push(await putAway(gathered.splice(0)));
    size = 0;
  }
  const archive = new Blob([...parts, await putAway(gathered)], { type: 'application/zip' });
  if (archive.size <= EMPTY_ARCHIVE) throw new Error('Das ZIP-Archiv ist leer oder beschädigt; Download wurde verhindert.');
  return archive;
}
