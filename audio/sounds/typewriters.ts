import type { TypewriterSound } from '../published';
import type { Tone } from './synthesis';

interface Key {
  isReturn: boolean;
  isSpace: boolean;
  isErase: boolean;
  /** About 1: no two strokes sound quite alike. */
  pitch: number;
}

const silentKeys = new Set(['Control', 'Shift', 'Alt', 'Meta', 'CapsLock', 'Tab', 'ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight']);

const olympiaBell: Tone[] = [
  { factor: 1, gain: 0.1, end: 1.1 },
  { factor: 1.5, gain: 0.04, end: 0.7 },
  { factor: 2.1, gain: 0.02, end: 0.45 },
  { factor: 3.2, gain: 0.01, end: 0.25 },
].map(({ factor, gain, end }) => ({ wave: 'sine', hertz: 2150 * factor, gain, fade: end, stop: end }));

/** By the name under which it is stored: what the menu's pill says, and how a key sounds. */
export const typewriters: Record<TypewriterSound, { pill: string; strike(key: Key): Tone[] }> = {
  off: { pill: 'Aus', strike: () => [] },
  olympia: {
    pill: 'Olympia',
    strike: ({ isReturn, isSpace, isErase, pitch }) => [
      ...(isReturn ? olympiaBell : []),
      {
        wave: 'triangle',
        hertz: (isSpace ? 210 : 280) * pitch,
        glide: { to: 80, at: 0.025 },
        gain: isSpace ? 0.05 : 0.06,
        fade: 0.03,
        fadeTo: 0.001,
        stop: 0.035,
      },
      { wave: 'sine', hertz: (isErase ? 1600 : 2200) * pitch, start: 0.004, gain: 0.025, fade: 0.035, stop: 0.04 },
    ],
  },
  hermes: {
    pill: 'Hermes',
    strike: ({ isSpace, pitch }) => [
      {
        wave: 'square',
        hertz: (isSpace ? 420 : 540) * pitch,
        glide: { to: 150, at: 0.016 },
        filter: { type: 'bandpass', frequency: 1400 * pitch },
        gain: isSpace ? 0.02 : 0.03,
        fade: 0.02,
        stop: 0.025,
      },
    ],
  },
  wood: {
    pill: 'Holz',
    strike: ({ isSpace, pitch }) => [
      {
        wave: 'triangle',
        hertz: (isSpace ? 110 : 150) * pitch,
        glide: { to: 45, at: 0.04 },
        filter: { type: 'lowpass', frequency: 360 },
        gain: 0.065,
        fade: 0.045,
        stop: 0.05,
      },
    ],
  },
};

/** What a key, by its `KeyboardEvent.key`, sounds like on a typewriter. Keys that only move or modify make no sound. */
export function keyTones(model: TypewriterSound, key: string, pitch: number): Tone[] {
  if (silentKeys.has(key)) return [];
  return typewriters[model].strike({
    isReturn: key === 'Enter',
    isSpace: key === ' ',
    isErase: key === 'Backspace' || key === 'Delete',
    pitch,
  });
}
