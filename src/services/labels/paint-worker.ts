import { type Drawing, paintDots } from './paint-marks';

/** Answers each drawing with its dots, at the port that comes with it, or with the reason why there are none. */
addEventListener('message', ({ data, ports: [port] }: MessageEvent<Drawing>) => {
  try {
    const dots = paintDots(data);
    port!.postMessage(dots, [dots.bytes.buffer]);
  } catch (error) {
    port!.postMessage(String(error), []);
  }
});
