/** An exponential ramp can't reach zero. */
export const SILENT = 0.0001;

/** A short sound that ends by itself. Times are seconds from now. */
export interface Tone {
  wave: OscillatorType;
  hertz: number;
  glide?: { to: number; at: number };
  filter?: Filter;
  gain: number;
  start?: number;
  /** When the gain is reached; without it the tone begins at full strength. */
  rise?: number;
  /** When it has faded, and to what. */
  fade: number;
  fadeTo?: number;
  stop: number;
}

export interface Filter {
  type: BiquadFilterType;
  frequency: number;
}

let shared: AudioContext | null = null;

/** The one context of all sounds. The browser keeps it suspended until the author has done something. */
export function getAudioContext(): AudioContext {
  shared ??= new AudioContext();
  if (shared.state === 'suspended') shared.resume().catch(() => {});
  return shared;
}

export const between = (low: number, high: number) => low + Math.random() * (high - low);

function schedule(context: AudioContext, now: number, tone: Tone) {
  const start = now + (tone.start ?? 0);
  const oscillator = new OscillatorNode(context, { type: tone.wave, frequency: tone.hertz });
  if (tone.glide) oscillator.frequency.setValueAtTime(tone.hertz, start).exponentialRampToValueAtTime(tone.glide.to, now + tone.glide.at);
  const envelope = new GainNode(context, { gain: 0 });
  envelope.gain.setValueAtTime(tone.rise ? 0.001 : tone.gain, start);
  if (tone.rise) envelope.gain.linearRampToValueAtTime(tone.gain, now + tone.rise);
  envelope.gain.exponentialRampToValueAtTime(tone.fadeTo ?? SILENT, now + tone.fade);
  const filtered = tone.filter ? oscillator.connect(new BiquadFilterNode(context, tone.filter)) : oscillator;
  filtered.connect(envelope).connect(context.destination);
  oscillator.start(start);
  oscillator.stop(now + tone.stop);
}

/** Plays tones together. A sound that can't be made is not worth a message. */
export function playTones(tones: readonly Tone[]) {
  try {
    const context = getAudioContext();
    const now = context.currentTime;
    for (const tone of tones) schedule(context, now, tone);
  } catch {}
}
