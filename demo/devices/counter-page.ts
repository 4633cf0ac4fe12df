import type { Routes } from '../call';

/** One of the things that stand on the shop's counter. */
export interface CounterPanel {
  title: string;
  html: string;
  /** Runs in the page, in a block of its own. */
  script: string;
}

const printerPanel: CounterPanel = {
  title: '小票打印机',
  html: '<p id="drawer">钱箱已关</p><div id="slips"></div>',
  script: `
    const box = document.getElementById('slips');
    const drawer = document.getElementById('drawer');
    let shown = 0, pulses = 0;
    const element = (name, text = '') => Object.assign(document.createElement(name), { textContent: text });
    const draw = ({ lines, isCut }) => {
      const slip = element('article');
      slip.classList.toggle('cut', isCut);
      for (const { text, align, width, height, bold } of lines) {
        const line = element('pre', text || ' ');
        line.dataset.size = width + 'x' + height;
        line.style.textAlign = align;
        line.style.fontWeight = bold ? 700 : 400;
        slip.append(line);
      }
      return slip;
    };
    setInterval(async () => {
      const { slips, count, drawerPulses } = await (await fetch('/counter/printer?after=' + shown)).json();
      box.prepend(...slips.map(draw).reverse());
      shown = count;
      if (drawerPulses > pulses) {
        drawer.textContent = '钱箱已打开 ' + new Date().toLocaleTimeString();
        drawer.animate([{ background: '#ffd54f' }, {}], 3000);
      }
      pulses = drawerPulses;
    }, 1000);`,
};

/** What stands on the counter, from left to right. */
export const counterPanels: CounterPanel[] = [printerPanel];

const style = `
  body { display: flex; gap: 24px; margin: 24px; background: #e9ecef; color: #20262d; font: 16px system-ui, sans-serif; }
  section { flex: none; }
  h2 { margin: 0 0 12px; font-size: 20px; }
  #drawer { padding: 10px 16px; border-radius: 8px; background: #fff; }
  #slips { width: 48ch; padding: 0 16px; font: 14px/1.4 'Noto Sans Mono CJK SC', 'Sarasa Mono SC', NSimSun, monospace; }
  article { margin: 0 -16px 20px; padding: 16px; background: #fff; box-shadow: 0 2px 8px #0002; }
  article.cut { border-bottom: 3px dashed #adb5bd; }
  pre { margin: 0; font: inherit; white-space: pre; }
  pre[data-size='1x2'] { font-size: 150%; }
  pre[data-size='2x2'] { font-size: 200%; }
  pre[data-size='3x3'] { font-size: 300%; }`;

const page = (): string => `<!doctype html>
<html lang="zh">
<meta charset="utf-8">
<title>柜台</title>
<style>${style}</style>
${counterPanels.map(({ title, html }) => `<section><h2>${title}</h2>${html}</section>`).join('\n')}
<script type="module">${counterPanels.map(({ script }) => `{${script}}`).join('\n')}</script>
</html>`;

/** The counter beside the till: what its devices do, for whoever has none. */
export const counterRoutes: Routes = {
  'GET /counter': { open: true, answer: () => ({ content: Buffer.from(page()), type: 'text/html; charset=utf-8' }) },

  'GET /counter/printer': {
    open: true,
    answer: ({ backend: { printer }, query }) => {
      const slips = printer?.slips ?? [];
      return { slips: slips.slice(Number(query.after) || 0), count: slips.length, drawerPulses: printer?.drawerPulses ?? 0 };
    },
  },
};
