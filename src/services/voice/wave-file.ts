/** What speech needs, and no more. */
const sampleRate = 16_000;

/** Any recording that the browser can play, as a WAV file with one channel. */
export async function toWav(recording: ArrayBuffer): Promise<ArrayBuffer> {
  // This one-frame context renders nothing; decoding through it brings the recording to its sample
  // rate.
  const decoded = await new OfflineAudioContext(1, 1, sampleRate).decodeAudioData(recording);
  // The real length is known only after decoding. The single channel makes the rendering mix
  // stereo down.
  const context = new OfflineAudioContext(1, decoded.length, sampleRate);
  const source = new AudioBufferSourceNode(context, { buffer: decoded });
  source.connect(context.destination);
  source.start();
  return waveFile((await context.startRendering()).getChannelData(0));
}

function waveFile(samples: Float32Array): ArrayBuffer {
  // 44 bytes of header, then two bytes for each sample.
  const file = new ArrayBuffer(44 + samples.length * 2);
  const view = new DataView(file);
  const write = (at: number, text: string): void => [...text].forEach((letter, place) => view.setUint8(at + place, letter.charCodeAt(0)));
  write(0, 'RIFF');
  view.setUint32(4, file.byteLength - 8, true);
  write(8, 'WAVEfmt ');
  view.setUint32(16, 16, true);
  // Plain samples, one channel.
  view.setUint16(20, 1, true);
  view.setUint16(22, 1, true);
  view.setUint32(24, sampleRate, true);
  view.setUint32(28, sampleRate * 2, true);
  view.setUint16(32, 2, true);
  view.setUint16(34, 16, true);
  write(36, 'data');
  view.setUint32(40, samples.length * 2, true);
  // Samples beyond ±1 are cut off first, because `setInt16` would wrap them: 1.5 would become
  // 49150 and be stored as -16386, a loud crack.
  samples.forEach((sample, place) => view.setInt16(44 + place * 2, Math.max(-1, Math.min(1, sample)) * 0x7fff, true));
  return file;
}
