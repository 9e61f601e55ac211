import worklet from './microphone-worklet.ts?worker&url';
import { SAMPLE_RATE } from './segments';

/** An audio thread that has lost its device may never answer. */
const LAST_BLOCK_WAIT = 1000;

interface Listener {
  /** 4096 samples, 16000 a second; only the last block is shorter. */
  hear(block: Float32Array): void;
  /** The device was unplugged or taken away. */
  lost(): void;
}

/**
 * Opens the microphone. The result releases it at once and resolves when everything heard until then has been handed on. Rejects
 * with the browser's error, and then nothing stays open.
 */
export async function openMicrophone({ hear, lost }: Listener): Promise<() => Promise<void>> {
  const audio = { channelCount: 1, echoCancellation: true, noiseSuppression: true, autoGainControl: true };
  const stream = await navigator.mediaDevices.getUserMedia({ audio });
  const release = () => {
    for (const track of stream.getTracks()) track.stop();
  };
  let context: AudioContext | undefined;
  try {
    context = new AudioContext({ sampleRate: SAMPLE_RATE });
    await context.audioWorklet.addModule(worklet);
    const blocks = new AudioWorkletNode(context, 'blocks', { numberOfOutputs: 0, channelCount: 1, channelCountMode: 'explicit' });
    const source = context.createMediaStreamSource(stream);
    source.connect(blocks);
    for (const track of stream.getTracks()) track.addEventListener('ended', lost);
    let drained = () => {};
    blocks.port.onmessage = ({ data }) => (data ? hear(data) : drained());

    return async () => {
      release();
      await new Promise<void>(resolve => {
        drained = resolve;
        blocks.port.postMessage(null);
        setTimeout(resolve, LAST_BLOCK_WAIT);
      });
      blocks.port.onmessage = null;
      source.disconnect();
      context?.close().catch(() => {});
    };
  } catch (error) {
    release();
    context?.close().catch(() => {});
    throw error;
  }
}
