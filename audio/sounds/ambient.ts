import { publish } from '../../lib/publish';
import { setStatusPill } from '../../shell/published';
import { between, type Filter, getAudioContext, playTones, SILENT } from './synthesis';

/** A sound that lasts: sources through one filter and one gain. */
interface Carpet {
  sources(context: AudioContext): AudioScheduledSourceNode[];
  filter: Filter;
  gain: number;
  /** Seconds. */
  rise: number;
  /** Seconds, to silence: what still sounds when its nodes are let go ends with a click. */
  fade: number;
}

interface Ambience {
  pill: string;
  carpet?: Carpet;
  /** What sounds again and again. The period, in milliseconds, is drawn once at each switch-on. */
  repeat?: { period(): number; play(): void; atOnce?: true };
}

function noiseLoop(context: AudioContext, next: () => number): AudioBufferSourceNode {
  const buffer = context.createBuffer(1, 2 * context.sampleRate, context.sampleRate);
  const samples = buffer.getChannelData(0);
  for (let at = 0; at < samples.length; at++) samples[at] = next();
  return new AudioBufferSourceNode(context, { buffer, loop: true });
}

const whiteNoise = () => between(-1, 1);

function pinkNoise(): () => number {
  let [b0, b1, b2] = [0, 0, 0];
  return () => {
    const white = whiteNoise();
    b0 = 0.99886 * b0 + 0.0555179 * white;
    b1 = 0.99332 * b1 + 0.0750759 * white;
    b2 = 0.969 * b2 + 0.153852 * white;
    return (b0 + b1 + b2 + 0.5362 * white) * 0.11;
  };
}

/** The highest is no multiple of the lowest; that is what makes it sound of metal. */
const bowlPartials = [
  { hertz: 432, gain: 0.12, fade: 8.5 },
  { hertz: 864, gain: 0.06, fade: 6 },
  { hertz: 1296, gain: 0.03, fade: 4.5 },
  { hertz: 2332, gain: 0.015, fade: 3 },
];

function playSingingBowlStrike() {
  playTones(
    bowlPartials.map(({ hertz, gain, fade }) => ({
      wave: 'sine',
      hertz: hertz + between(-0.75, 0.75),
      gain,
      rise: 0.08,
      fade,
      stop: fade + 0.5,
    })),
  );
}

const droneVoices: OscillatorOptions[] = [
  { frequency: 216, type: 'sine' },
  { frequency: 217.5, type: 'triangle' },
  { frequency: 432, type: 'sine' },
  { frequency: 434, type: 'triangle' },
  { frequency: 648, type: 'sine' },
];

const bowl: Ambience = { pill: 'bowlStatusPill', repeat: { period: () => 12_000, play: playSingingBowlStrike, atOnce: true } };

const drone: Ambience = {
  pill: 'meditationStatusPill',
  carpet: {
    sources: context => droneVoices.map(voice => new OscillatorNode(context, voice)),
    filter: { type: 'lowpass', frequency: 450 },
    gain: 0.08,
    rise: 2.5,
    fade: 1,
  },
};

const rain: Ambience = {
  pill: 'rainStatusPill',
  carpet: {
    sources: context => [noiseLoop(context, pinkNoise())],
    filter: { type: 'lowpass', frequency: 650 },
    gain: 0.12,
    rise: 1.5,
    fade: 0.6,
  },
  repeat: {
    period: () => between(280, 580),
    play: () =>
      playTones([{ wave: 'sine', hertz: between(1200, 2000), glide: { to: 300, at: 0.04 }, gain: 0.015, fade: 0.04, stop: 0.045 }]),
  },
};

const fire: Ambience = {
  pill: 'fireStatusPill',
  carpet: {
    sources: context => [noiseLoop(context, whiteNoise)],
    filter: { type: 'bandpass', frequency: 220 },
    gain: 0.05,
    rise: 1,
    fade: 0.6,
  },
  repeat: {
    period: () => between(400, 1000),
    play: () => playTones([{ wave: 'square', hertz: between(1400, 3600), gain: between(0.04, 0.09), fade: 0.025, stop: 0.03 }]),
  },
};

/** Fades a carpet in. The result fades it out, and resolves when its nodes are gone. */
function layCarpet({ sources, filter, gain, rise, fade }: Carpet): () => Promise<void> {
  const context = getAudioContext();
  const playing = sources(context);
  const filtered = new BiquadFilterNode(context, filter);
  const master = new GainNode(context, { gain: 0.001 });
  master.gain.setValueAtTime(0.001, context.currentTime).linearRampToValueAtTime(gain, context.currentTime + rise);
  filtered.connect(master).connect(context.destination);
  for (const source of playing) {
    source.connect(filtered);
    source.start();
  }
  return async () => {
    // A rise that is not over yet would win against the fade.
    const [now, reached] = [context.currentTime, master.gain.value];
    master.gain
      .cancelScheduledValues(now)
      .setValueAtTime(reached, now)
      .exponentialRampToValueAtTime(SILENT, now + fade);
    await new Promise(resolve => setTimeout(resolve, 1000 * fade + 50));
    for (const source of playing) source.stop();
    for (const node of [...playing, filtered, master]) node.disconnect();
  };
}

/** While a sound fades it stays off, whatever is clicked. */
function toggleOf({ pill, carpet, repeat }: Ambience): () => void {
  let switchOff: (() => Promise<void>) | null = null;
  let fading = false;

  function switchOn() {
    const fadeOut = carpet && layCarpet(carpet);
    if (repeat?.atOnce) repeat.play();
    const timer = repeat && setInterval(repeat.play, repeat.period());
    return async () => {
      clearInterval(timer);
      if (!fadeOut) return;
      fading = true;
      await fadeOut().finally(() => (fading = false));
    };
  }

  return () => {
    if (fading) return;
    void switchOff?.();
    switchOff = switchOff ? null : switchOn();
    setStatusPill(pill, !!switchOff);
  };
}

/** The four sounds of the Extras menu. They may play together, and are off at every start. */
export function installAmbientSounds() {
  publish({
    toggleSingingBowl: toggleOf(bowl),
    toggleMeditationDrone: toggleOf(drone),
    toggleRain: toggleOf(rain),
    toggleFire: toggleOf(fire),
  });
}
