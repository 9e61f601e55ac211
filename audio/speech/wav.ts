const HEADER = 44;
export const TOO_LARGE = 'Kapitel-Audiodatei ist zu groß für das WAV-Format.';

function floatsOf(bytes: Uint8Array): Float32Array {
  if (bytes.length % 4) throw new Error('Beschädigte Audiodaten empfangen.');
  return new Float32Array(new Uint8Array(bytes).buffer);
}

/** The samples of the host's answer, in whichever form a bridge has carried them. */
export function audioBufferToFloat32(audio: unknown): Float32Array {
  if (audio instanceof ArrayBuffer) return floatsOf(new Uint8Array(audio));
  if (ArrayBuffer.isView(audio)) return floatsOf(new Uint8Array(audio.buffer, audio.byteOffset, audio.byteLength));
  if (Array.isArray(audio)) return Float32Array.from(audio);
  const { type, data } = Object(audio);
  if (type === 'Buffer' && Array.isArray(data)) return floatsOf(Uint8Array.from(data));
  throw new Error('Der Hörbuchdienst der Desktop-App hat ungültige Audiodaten geliefert.');
}

/** Samples as a WAV file holds them: 16 bits, little-endian. */
export function toPcm(samples: Float32Array): Uint8Array<ArrayBuffer> {
  const pcm = new DataView(new ArrayBuffer(samples.length * 2));
  for (let at = 0; at < samples.length; at++) {
    if (!Number.isFinite(samples[at])) throw new Error('Die Sprachengine hat ungültige Audiosamples geliefert.');
    const sample = Math.min(1, Math.max(-1, samples[at]!));
    pcm.setInt16(at * 2, Math.round(sample * (sample < 0 ? 32_768 : 32_767)), true);
  }
  return new Uint8Array(pcm.buffer);
}

/** Throws for a rate that no player would take. */
export function checkRate(rate: number) {
  if (!(rate >= 8000 && rate <= 192_000)) throw new Error('Die Sprachengine hat eine ungültige Abtastrate geliefert.');
}

/** A mono WAV file in pieces: its header, then the pieces of `toPcm` as they are. A chapter of hours is never copied. */
export function encodeWAV(pcm: readonly Uint8Array<ArrayBuffer>[], rate: number): Uint8Array<ArrayBuffer>[] {
  const size = pcm.reduce((sum, piece) => sum + piece.length, 0);
  if (!size) throw new Error('Die Sprachengine hat keine Audiodaten erzeugt.');
  checkRate(rate);
  if (size + HEADER - 8 > 0xffff_ffff) throw new Error(TOO_LARGE);

  const header = new Uint8Array(HEADER);
  const fields = new DataView(header.buffer);
  const tag = (at: number, text: string) => header.set(new TextEncoder().encode(text), at);
  tag(0, 'RIFF');
  fields.setUint32(4, size + HEADER - 8, true);
  tag(8, 'WAVEfmt ');
  fields.setUint32(16, 16, true); // size of the format chunk
  fields.setUint16(20, 1, true); // PCM
  fields.setUint16(22, 1, true); // channels
  fields.setUint32(24, rate, true);
  fields.setUint32(28, rate * 2, true); // bytes a second
  fields.setUint16(32, 2, true); // bytes a sample
  fields.setUint16(34, 16, true); // bits a sample
  tag(36, 'data');
  fields.setUint32(40, size, true);
  return [header, ...pcm];
}
