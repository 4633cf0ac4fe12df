import { platform } from '../../platform';
import { folders } from '../../platform/files';
import { debugLog } from '../../utils/debug-logger';
import { toWav } from './wave-file';

const aac = 'audio/mp4;codecs=mp4a.40.2';
/** Milliseconds between two reports of how loud it is. */
const levelEvery = 100;

/** What was begun is no longer wanted, or another has the microphone. */
export class RecordingEnded extends Error {}

interface Recording {
  path: string;
  recorder: MediaRecorder;
  microphone: MediaStream;
  audio: AudioContext;
  timer: ReturnType<typeof setInterval>;
  chunks: Blob[];
}

interface Turn {
  opened: Promise<Recording>;
  onTaken: () => void;
}

/** From the microphone into files of the till's own folder, one clip at a time. Whoever gets a clip deletes it after use. */
export class AudioRecorderService {
  /** Hears how loud it is, from 0 to 100. */
  onLevel: ((level: number) => void) | null = null;
  private turn: Turn | null = null;

  /**
   * Answers the clip's path. Whoever begins has the microphone: what another was recording ends without a clip, and their
   * `onTaken` says so. Throws the browser's own error where there is no microphone, or it may not be used.
   */
  async startRecording(onTaken: () => void = () => undefined): Promise<string> {
    const former = this.turn;
    const turn = (this.turn = { opened: this.open(former), onTaken });
    former?.onTaken();
    try {
      const { path } = await turn.opened;
      if (this.turn === turn) return path;
    } catch (error) {
      if (this.turn === turn) this.turn = null;
      debugLog(`❌ 开始录音失败: ${String(error)}`);
      throw error;
    }
    throw new RecordingEnded();
  }

  /** The finished clip; null where there is none. */
  async stopRecording(): Promise<string | null> {
    try {
      const recording = await this.end();
      if (!recording) return null;
      const clip = new Blob(recording.chunks, { type: recording.recorder.mimeType });
      const bytes = recording.path.endsWith('.m4a') ? await clip.arrayBuffer() : await toWav(await clip.arrayBuffer());
      await platform.files.writeBytes(recording.path, new Uint8Array(bytes));
      return recording.path;
    } catch (error) {
      debugLog(`❌ 停止录音失败: ${String(error)}`);
      return null;
    }
  }

  async cancelRecording(): Promise<void> {
    await this.end().catch(() => undefined);
  }

  dispose(): void {
    void this.cancelRecording();
  }

  private async open(former: Turn | null): Promise<Recording> {
    await close(former).catch(() => undefined);
    const microphone = await navigator.mediaDevices.getUserMedia({ audio: { channelCount: 1, autoGainControl: false, echoCancellation: false, noiseSuppression: false } });
    const isAac = MediaRecorder.isTypeSupported(aac);
    const recorder = new MediaRecorder(microphone, { audioBitsPerSecond: 128_000, ...(isAac ? { mimeType: aac } : {}) });
    const audio = new AudioContext();
    const meter = audio.createAnalyser();
    audio.createMediaStreamSource(microphone).connect(meter);
    const chunks: Blob[] = [];
    recorder.ondataavailable = ({ data }) => chunks.push(data);
    recorder.start();
    const path = `${folders.temporary}/rec_${Date.now()}.${isAac ? 'm4a' : 'wav'}`;
    return { path, recorder, microphone, audio, chunks, timer: setInterval(() => this.onLevel?.(levelOf(meter)), levelEvery) };
  }

  private end(): Promise<Recording | null> {
    const { turn } = this;
    this.turn = null;
    return close(turn);
  }
}

/** Releases the microphone however the recorder ends. */
async function close(turn: Turn | null): Promise<Recording | null> {
  const recording = await turn?.opened.catch(() => null);
  if (!recording) return null;
  const { recorder, microphone, audio, timer } = recording;
  clearInterval(timer);
  try {
    if (recorder.state !== 'inactive') {
      const stopped = new Promise((resolve) => recorder.addEventListener('stop', resolve, { once: true }));
      recorder.stop();
      await stopped;
    }
  } finally {
    microphone.getTracks().forEach((track) => track.stop());
    void audio.close();
  }
  return recording;
}

/** Silence of a quiet room, at -60 decibels, is 0; the loudest that can be recorded is 100. */
function levelOf(meter: AnalyserNode): number {
  const samples = new Float32Array(meter.fftSize);
  meter.getFloatTimeDomainData(samples);
  const power = samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length;
  return Math.round(Math.min(100, Math.max(0, (10 * Math.log10(power || 1e-9) + 60) / 0.6)));
}
