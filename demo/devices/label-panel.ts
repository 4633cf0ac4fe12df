/*
 * Shows the labels that the demo label printer has produced, by polling a route for those not yet
 * seen and painting each on a canvas of its own.
 */
import type { Routes } from '../call';
import type { CounterPanel } from './counter-page';

/**
 * Dots are packed eight to a byte, the leftmost in the highest bit: place 9 is byte 1, mask 0x40.
 * Counting on across rows works because the width is a whole number of bytes. Texts are drawn
 * after putImageData, which would overwrite them.
 */
export const labelPanel: CounterPanel = {
  title: '标签打印机',
  html: '<div id="labels"></div>',
  script: `
    const roll = document.getElementById('labels');
    let shown = 0;
    const draw = ({ width, height, dots, texts, isUpsideDown }) => {
      const label = Object.assign(document.createElement('canvas'), { width, height });
      if (isUpsideDown) label.style.rotate = '180deg';
      const surface = label.getContext('2d');
      const picture = surface.createImageData(width, height);
      const bytes = Uint8Array.from(atob(dots), (letter) => letter.charCodeAt(0));
      for (let place = 0; place < width * height; place++) {
        const isBlack = bytes[place >> 3] & (0x80 >> (place & 7));
        picture.data.fill(isBlack ? 0 : 255, place * 4, place * 4 + 3);
        picture.data[place * 4 + 3] = 255;
      }
      surface.putImageData(picture, 0, 0);
      surface.textBaseline = 'top';
      for (const { text, x, y, size } of texts) {
        surface.font = size + 'px sans-serif';
        surface.fillText(text, x, y);
      }
      return label;
    };
    setInterval(async () => {
      const { labels, count } = await (await fetch('/counter/labels?after=' + shown)).json();
      roll.prepend(...labels.map(draw).reverse());
      shown = count;
    }, 1000);`,
};

export const labelRoutes: Routes = {
  'GET /counter/labels': {
    open: true,
    answer: ({ backend: { labelPrinter }, query }) => {
      const labels = labelPrinter?.labels ?? [];
      // The raw bytes are taken out and sent as base64, since JSON has no form for binary data.
      return { labels: labels.slice(Number(query.after) || 0).map(({ bytes, ...label }) => ({ ...label, dots: Buffer.from(bytes).toString('base64') })), count: labels.length };
    },
  },
};
