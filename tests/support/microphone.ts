import { execFileSync } from 'node:child_process';

/** Speaks German sentences into a WAV file, with a pause after each. */
export function speakInto(file: string, ...sentences: string[]) {
  const parts = sentences.map((sentence, index) => {
    const [spoken, padded] = [`${file}.${index}.wav`, `${file}.${index}.pause.wav`];
    execFileSync('espeak-ng', ['-v', 'de', '-w', spoken, sentence]);
    execFileSync('sox', ['-V1', spoken, '-r', '48000', padded, 'pad', '0.5', '2']);
    return padded;
  });
  execFileSync('sox', [...parts, file]);
}

/** The browser's switches that make a WAV file its microphone. It plays once each time the page opens the microphone. */
export const fileAsMicrophone = (file: string) => [
  '--use-fake-device-for-media-stream',
  `--use-file-for-fake-audio-capture=${file}%noloop`,
];
