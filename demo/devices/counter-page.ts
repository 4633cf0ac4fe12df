/*
 * Builds one HTML page out of the counter's panels and answers the requests by which their scripts
 * stay up to date. Each panel brings a title, markup and a script; the scripts run in the browser
 * and reach the demo devices only through the /counter routes. Printer, scale and customer panels
 * poll at fixed intervals, while the scale panel also posts the load that is put on it. The state
 * lives in the Backend's devices, so a reloaded page starts from nothing and fetches it again.
 */
import type { Routes } from '../call';
import { demoMerchant } from '../logins';
import { cameraPanel } from './camera';
import { labelPanel } from './label-panel';
import { labelScalePanel, shelfLabelPanel } from './price-panels';
import { pushPanel } from '../push-panel';
import { voicePanel } from './voice-panel';
import { tradesOf } from '../payment-channels/customers';

/** One of the things that stand on the shop's counter. */
export interface CounterPanel {
  title: string;
  /**
   * Inserted as it stands, without escaping. All panels share one document and their scripts look
   * elements up by id, so an id must be unique across panels.
   */
  html: string;
  /** Runs in the page, in a block of its own. */
  script: string;
}

/**
 * Polls once a second for the slips after those already shown: with 3 shown and 5 printed, two
 * arrive and the count of 5 becomes the next start. They come oldest first and are reversed before
 * they are prepended, which leaves the newest on top. The drawer's pulses are a running total, so
 * only a rise counts as an opening. An empty line is drawn as a space to keep its height.
 */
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

/**
 * The load that is put on and the weight that is shown are separate: the page posts the one and
 * reads the other back every half second, so loads set by the camera panel show up too. An emptied
 * field counts as 0.
 */
const scalePanel: CounterPanel = {
  title: '电子秤',
  html: '<p><input id="load" type="number" min="0" max="30" step="0.005" value="0"> kg</p><p id="loads"></p><p id="reading"></p>',
  script: `
    const field = document.getElementById('load');
    const put = async (load) => {
      field.value = load;
      await fetch('/counter/scale?load=' + load, { method: 'POST' });
    };
    field.oninput = () => put(Number(field.value) || 0);
    for (const load of [0, 0.35, 1.25, 2.5, 5.08]) {
      const button = Object.assign(document.createElement('button'), { textContent: load ? load + ' kg' : '拿走', onclick: () => put(load) });
      document.getElementById('loads').append(button);
    }
    setInterval(async () => {
      const { weight } = await (await fetch('/counter/scale')).json();
      document.getElementById('reading').textContent = '显示 ' + weight.toFixed(3) + ' kg';
    }, 500);`,
};

/**
 * The customer's mood is the last digit, appended to the wallet's code; the buttons only copy the
 * result, and nothing is charged until a till uses it. Amounts are divided by 100, so 1250 shows
 * as ¥12.50. The table is rebuilt on every poll, because the state or refund of a trade already
 * listed can change.
 */
const customerPanel: CounterPanel = {
  title: '顾客的付款码',
  html: '<p>点一下即可复制，然后粘贴或输入到收银机</p><div id="codes"></div><h2>钱包里的付款</h2><table id="trades"></table>',
  script: `
    const codes = [['微信', '13480000000000000'], ['支付宝', '28480000000000000'], ['云闪付', '624800000000000000']];
    const moods = [['付款', 1], ['犹豫几秒', 8], ['拒绝', 9], ['付后无法退款', 7]];
    for (const [wallet, code] of codes) {
      const row = document.createElement('p');
      row.append(wallet + ' ');
      for (const [mood, digit] of moods) {
        const button = Object.assign(document.createElement('button'), { textContent: mood + ' ' + code + digit });
        button.onclick = () => navigator.clipboard.writeText(code + digit);
        row.append(button);
      }
      document.getElementById('codes').append(row);
    }
    const states = { paid: '已付', asked: '等待密码', declined: '已拒绝', closed: '已关闭' };
    setInterval(async () => {
      const { trades } = await (await fetch('/counter/customers')).json();
      const table = document.getElementById('trades');
      table.replaceChildren(...trades.map(({ order_no, amount, refunded, state }) => {
        const row = document.createElement('tr');
        for (const text of [order_no, '¥' + (amount / 100).toFixed(2), states[state], refunded ? '已退 ¥' + (refunded / 100).toFixed(2) : '']) row.insertCell().textContent = text;
        return row;
      }));
    }, 1000);`,
};

/** What stands on the counter, from left to right. */
const counterPanels: CounterPanel[] = [printerPanel, labelPanel, scalePanel, cameraPanel, customerPanel, voicePanel, pushPanel, labelScalePanel, shelfLabelPanel];

/**
 * The data-size values are width x height as the printer panel writes them; a size without a rule
 * here, such as 2x1, appears at normal size. scaleY enlarges a line without giving it more room,
 * so 1x2 also doubles the line height from 1.4 to 2.8.
 */
const style = `
  body { display: flex; flex-wrap: wrap; gap: 24px; margin: 24px; background: #e9ecef; color: #20262d; font: 16px system-ui, sans-serif; }
  section { flex: none; }
  h2 { margin: 0 0 12px; font-size: 20px; }
  #drawer { padding: 10px 16px; border-radius: 8px; background: #fff; }
  #slips { width: 48ch; padding: 0 16px; font: 14px/1.4 'Noto Sans Mono CJK SC', 'Sarasa Mono SC', NSimSun, monospace; }
  article { margin: 0 -16px 20px; padding: 16px; background: #fff; box-shadow: 0 2px 8px #0002; }
  article.cut { border-bottom: 3px dashed #adb5bd; }
  button { min-height: 40px; margin: 0 6px 6px 0; padding: 0 12px; border: 1px solid #adb5bd; border-radius: 8px; background: #fff; font: inherit; cursor: pointer; }
  input { width: 7em; padding: 8px; font: inherit; font-size: 20px; }
  td { padding: 4px 10px; border-bottom: 1px solid #ced4da; }
  #reading { font-size: 28px; font-weight: 700; }
  #labels { width: 360px; }
  canvas { display: block; max-width: 100%; margin-bottom: 16px; border-radius: 6px; background: #fff; box-shadow: 0 2px 8px #0002; }
  pre { margin: 0; font: inherit; white-space: pre; }
  pre[data-size='1x2'] { line-height: 2.8; transform: scaleY(2); }
  pre[data-size='2x2'] { font-size: 200%; }
  pre[data-size='3x3'] { font-size: 300%; }`;

/**
 * The braces around each script give it a scope of its own: several panels declare `draw` or
 * `shown`, and without the blocks the repeated names would be a syntax error that stops the whole
 * module. As a module it runs after the markup is parsed, so the elements are there to be found.
 */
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
      // The count is that of all slips, not of those sent, as the page hands it back as `after`. A
      // missing or unreadable `after` becomes 0 and yields everything; without a printer the
      // answer is empty.
      return { slips: slips.slice(Number(query.after) || 0), count: slips.length, drawerPulses: printer?.drawerPulses ?? 0 };
    },
  },

  'GET /counter/scale': { open: true, answer: ({ backend: { scale } }) => ({ weight: scale?.weight ?? 0 }) },

  'POST /counter/scale': {
    open: true,
    answer: ({ backend: { scale }, query }) => {
      // Keeps the load between 0 and 30 kg: 42 becomes 30, -1 becomes 0, and text that is no
      // number becomes 0. Without a scale the post is accepted and changes nothing.
      if (scale) scale.load = Math.min(30, Math.max(0, Number(query.load) || 0));
      return {};
    },
  },

  'GET /counter/customers': { open: true, answer: ({ backend }) => ({ trades: tradesOf(backend, demoMerchant.merchantId).slice(-20).toReversed() }) },
};
