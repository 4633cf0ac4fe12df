/*
 * Lets a browser page stand in for the camera over the scale. Tapping a kind of goods draws it on
 * a canvas with random place, shape and light, then sends the JPEG with the goods' name, and after
 * that a weight to the scale's route. The routes here keep the latest picture and name on the
 * shared Backend, where each new tap replaces them, and hand the picture out again. The taps are
 * chained through one promise, so a second tap waits until the first has delivered both picture
 * and weight.
 */
import { Refusal, type Routes } from '../call';
import type { CounterPanel } from './counter-page';

/** What can be laid on the scale: its weight in kilograms, its colours, how many there are, and how it is drawn. */
const goods = [
  ['苹果', 0.86, ['#b3202a', '#d8b25a'], 4, 'round'],
  ['香蕉', 0.74, ['#f2cf2f', '#8a6a1f'], 4, 'long'],
  ['葡萄', 0.63, ['#2c2566', '#5a4f9a'], 40, 'small'],
  ['菠菜', 0.42, ['#1f5a1c', '#6fae3c'], 26, 'leaf'],
  ['土豆', 1.12, ['#b08a4e', '#8d6b36'], 5, 'rough'],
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
      small: (color) => ball(some(12, 16), some(12, 16), color[Math.random() < 0.8 ? 0 : 1]),
      leaf: (color) => { pen.rotate(some(0, 6.28)); for (const [wide, tone] of [[24, color[0]], [18, color[1]], [7, color[0]]]) { pen.fillStyle = tone; pen.beginPath(); pen.ellipse(30, 0, wide * 2.2, wide, 0, 0, 7); pen.fill(); } },
      rough: (color) => { pen.rotate(some(0, 6.28)); const wide = some(50, 62); pen.fillStyle = color[0]; pen.beginPath(); pen.ellipse(0, 0, wide, wide * 0.72, 0, 0, 7); pen.fill(); pen.fillStyle = color[1]; for (let i = 0; i < 40; i++) pen.fillRect(some(-0.7, 0.7) * wide, some(-0.45, 0.45) * wide, 5, 4); },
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
      // At once, even where this page lies behind the till's.
      const picture = Uint8Array.from(atob(canvas.toDataURL('image/jpeg', 0.9).split(',')[1]), (letter) => letter.charCodeAt(0));
      await fetch('/counter/camera?' + new URLSearchParams(kind ? { goods: kind[0] } : {}), { method: 'POST', headers: { 'Content-Type': 'image/jpeg' }, body: picture });
      await fetch('/counter/scale?load=' + (kind ? (kind[1] * some(0.9, 1.1)).toFixed(3) : 0), { method: 'POST' });
    };
    let work = Promise.resolve();
    for (const kind of [null, ...goods]) document.getElementById('goods').append(Object.assign(document.createElement('button'), { textContent: kind ? kind[0] : '拿走', onclick: () => (work = work.then(() => lay(kind))) }));
    draw(null);`,
};

/**
 * Both routes are open, as the counter page sends no token. They share only the two camera fields
 * of the Backend, so there is one picture for the whole server and not one for each shop.
 */
export const cameraRoutes: Routes = {
  'GET /counter/camera': {
    open: true,
    answer({ backend: { cameraPicture } }) {
      // The page draws the empty pan when it loads but sends nothing until a button is tapped, so
      // this refusal holds until the first tap.
      if (!cameraPicture) throw new Refusal(404, '还没有画面');
      // The type is fixed because the page encodes its canvas as JPEG; a picture posted in another
      // format would still go out under this name.
      return { content: cameraPicture, type: 'image/jpeg' };
    },
  },
  'POST /counter/camera': {
    open: true,
    answer({ backend, files: [picture], query }) {
      // A post without a file clears the picture, and the GET route refuses again.
      backend.cameraPicture = picture?.content;
      // Taking the goods away sends no name, so this becomes undefined while the picture shows an
      // empty pan. For 苹果 the name is set here first, and then a load of 0.86 kg times 0.9 to 1.1
      // follows, between 0.774 and 0.946.
      backend.cameraGoods = query.goods as string | undefined;
      return {};
    },
  },
};
