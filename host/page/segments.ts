export const SAMPLE_RATE = 16_000;
/** A block that is no louder than this is always silence. */
const MIN_RMS = 0.012;
/** Speech is so many times louder than the room. */
const NOISE_FACTOR = 3;
const END_SILENCE_MS = 900;
const MAX_SEGMENT_S = 25;
/** Who talks on for so long is cut where she is quietest in these last seconds. */
const CUT_WITHIN_S = 4;
/** Kept from before the speech, so that the first word is not cut. */
const PREROLL_S = 0.3;

const lengthOf = (blocks: readonly Float32Array[]) => blocks.reduce((sum, block) => sum + block.length, 0);
const loudnessOf = (block: Float32Array) => Math.sqrt(block.reduce((sum, sample) => sum + sample * sample, 0) / block.length);

/** Cuts the microphone's sound into what is spoken between two pauses. */
export class Segmenter {
  #segment: Float32Array[] = [];
  #preroll: Float32Array[] = [];
  #silence = 0;
  #noiseFloor = 0.004;

  /** `goesOn`: the next segment begins in the middle of the same sentence. */
  constructor(private readonly send: (samples: Float32Array, goesOn: boolean) => void) {}

  get inSpeech(): boolean {
    return this.#segment.length > 0;
  }

  /** Takes the next block, and keeps it. */
  hear(block: Float32Array) {
    const loudness = loudnessOf(block);
    if (loudness > Math.max(MIN_RMS, this.#noiseFloor * NOISE_FACTOR)) {
      this.#segment.push(...this.#preroll.splice(0), block);
      this.#silence = 0;
    } else {
      this.#noiseFloor = 0.95 * this.#noiseFloor + 0.05 * loudness;
      this.#hearSilence(block);
    }
    if (this.#silence >= END_SILENCE_MS) this.flushSegment();
    else if (lengthOf(this.#segment) >= MAX_SEGMENT_S * SAMPLE_RATE) this.#cut();
  }

  #hearSilence(block: Float32Array) {
    if (this.inSpeech) {
      this.#segment.push(block);
      this.#silence += (block.length / SAMPLE_RATE) * 1000;
      return;
    }
    this.#preroll.push(block);
    while (this.#preroll.length > 1 && lengthOf(this.#preroll) > PREROLL_S * SAMPLE_RATE) this.#preroll.shift();
  }

  #cut() {
    const last = Math.floor((CUT_WITHIN_S * SAMPLE_RATE) / (this.#segment[0]?.length || 1));
    const from = Math.max(1, this.#segment.length - last);
    const loudness = this.#segment.slice(from).map(loudnessOf);
    const quietest = from + loudness.lastIndexOf(Math.min(...loudness));
    this.#sendBlocks(this.#segment.splice(0, quietest + 1), true);
  }

  /** Sends the open segment, if there is one. */
  flushSegment() {
    this.#silence = 0;
    this.#sendBlocks(this.#segment.splice(0), false);
  }

  #sendBlocks(blocks: readonly Float32Array[], goesOn: boolean) {
    if (!blocks.length) return;
    const samples = new Float32Array(lengthOf(blocks));
    let at = 0;
    for (const block of blocks) {
      samples.set(block, at);
      at += block.length;
    }
    this.send(samples, goesOn);
  }
}
