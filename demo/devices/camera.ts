import { Refusal, type Routes } from '../call';
import type { CounterPanel } from './counter-page';

/** What can be laid on the scale: its weight in kilograms, its colours, how many there are, and how it is drawn. */
const goods = [
  ['苹果', 0.86, ['#b3202a', '#d8b25a'], 4, 'round'],
  ['橙子', 1.12, ['#ef8a17', '#f6a83c'], 4, 'round'],
  ['香蕉', 0.74, ['#f2cf2f', '#8a6a1f'], 4, 'long'],
  ['黄瓜', 0.52, ['#2f6b2b', '#7fa552'], 3, 'long'],
  ['葡萄', 0.63, ['#4b2a63', '#7d5a96'], 22, 'small'],
  ['西红柿', 0.94, ['#d93a22', '#4c7a2c'], 5, 'round'],
];

/** The camera over the scale sees what is tapped here: each time it lies elsewhere, in another light. */
export const cameraPanel: CounterPanel = {
  title: '秤上的摄像头',
  html: '<p id="goods"></p><canvas id="pan" width="640" height="480"></canvas>',
  script: `
    const goods = ${JSON.stringify(goods)};
    const canvas = document.getElementById('pan');
    const pen = canvas.getContext('2d');
    const some = (least, most) => least + Math.random() * (most - least);
    const shapes = {
      round: (color) => { const r = some(52, 64); ball(r, r * some(0.92, 1), color[0]); pen.fillStyle = color[1]; pen.beginPath(); pen.arc(some(-12, 12), some(-12, 12), 8, 0, 7); pen.fill(); },
      small: (color) => ball(some(17, 22), some(17, 22), color[Math.random() < 0.8 ? 0 : 1]),
      long: (color) => { pen.lineCap = 'round'; for (const [width, tone] of [[46, color[0]], [8, color[1]]]) { pen.lineWidth = width; pen.strokeStyle = tone; pen.beginPath(); pen.arc(0, 150, 170, -2.2, -0.95); pen.stroke(); } },
    };
    const ball = (wide, high, color) => {
      const shade = pen.createRadialGradient(-wide / 3, -high / 3, 4, 0, 0, wide);
      shade.addColorStop(0, '#fff'); shade.addColorStop(0.25, color); shade.addColorStop(1, color);
      pen.fillStyle = shade; pen.beginPath(); pen.ellipse(0, 0, wide, high, 0, 0, 7); pen.fill();
    };
    const draw = (kind) => {
      pen.filter = 'none';
      pen.fillStyle = '#c3c6c8'; pen.fillRect(0, 0, 640, 480);
      if (kind) {
        const [, , colors, count, shape] = kind;
        const spread = shape === 'small' ? 75 : 95;
        const [x, y] = [some(280, 360), some(210, 270)];
        for (let i = 0; i < count; i++) {
          const angle = (i / count) * 6.28 + some(-0.2, 0.2);
          const far = count > 9 ? spread * Math.sqrt((i + 0.5) / count) : spread * 0.75;
          pen.setTransform(1, 0, 0, 1, x + far * Math.cos(angle * (count > 9 ? 7 : 1)), y + far * Math.sin(angle * (count > 9 ? 7 : 1)));
          if (shape === 'long') pen.setTransform(1, 0, 0, 1, x, y - 75 + i * 48), pen.rotate(some(-0.06, 0.06));
          shapes[shape](colors);
        }
        pen.resetTransform();
      }
      pen.globalCompositeOperation = 'multiply';
      const light = some(200, 255);
      pen.fillStyle = 'rgb(' + [light, light * some(0.94, 1), light * some(0.85, 1)].join() + ')';
      pen.fillRect(0, 0, 640, 480);
      pen.globalCompositeOperation = 'source-over';
    };
    const lay = async (kind) => {
      draw(kind);
      const picture = await new Promise((resolve) => canvas.toBlob(resolve, 'image/jpeg', 0.9));
      await fetch('/counter/camera', { method: 'POST', headers: { 'Content-Type': 'image/jpeg' }, body: picture });
      await fetch('/counter/scale?load=' + (kind ? (kind[1] * some(0.9, 1.1)).toFixed(3) : 0), { method: 'POST' });
    };
    for (const kind of [null, ...goods]) document.getElementById('goods').append(Object.assign(document.createElement('button'), { textContent: kind ? kind[0] : '拿走', onclick: () => lay(kind) }));
    draw(null);`,
};

export const cameraRoutes: Routes = {
  'GET /counter/camera': {
    open: true,
    answer({ backend: { cameraPicture } }) {
      if (!cameraPicture) throw new Refusal(404, '还没有画面');
      return { content: cameraPicture, type: 'image/jpeg' };
    },
  },
  'POST /counter/camera': {
    open: true,
    answer({ backend, files: [picture] }) {
      backend.cameraPicture = picture?.content;
      return {};
    },
  },
};
