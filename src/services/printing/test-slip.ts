/*
 * Builds a short fixed page from plain ESC/POS byte lists, without the layout or state of Slip.
 * Only the encoding of text, with control characters removed, is shared with it.
 */
import { localTimeText } from '../../utils/local-time';
import { written } from './slip';

const begin = [0x1b, 0x40];
const chinese = [0x1c, 0x26];
const notChinese = [0x1c, 0x2e];
const firstColumn = [0x1b, 0x24, 0x00, 0x00];
const titleStyle = [0x1b, 0x61, 0x31, 0x1b, 0x45, 0x01, 0x1d, 0x21, 0x01];
const plainStyle = [0x1b, 0x61, 0x30, 0x1b, 0x45, 0x00, 0x1d, 0x21, 0x00];
const feedTwo = [0x1b, 0x64, 0x02];

/** Shows that a printer is reached, and prints Chinese. The same on every paper. */
export function testSlip(title: string): Uint8Array {
  // Turns Chinese mode on for each line, since the rule turns it off. A style lasts beyond its
  // line: those without one rely on plainStyle having ended the title's.
  const gbkLine = (text: string, style: number[] = []): number[] => [...chinese, ...firstColumn, ...style, ...written(text), 0x0a];
  return Uint8Array.from([
    ...begin,
    ...gbkLine(title, titleStyle),
    ...firstColumn, ...plainStyle, ...notChinese, ...written('-'.repeat(32)), 0x0a,
    ...gbkLine('测试打印'),
    ...gbkLine('中文测试: 拖把, 拖鞋, 商品编码'),
    ...gbkLine(`时间: ${localTimeText().replace('T', ' ')}`),
    ...feedTwo,
  ]);
}
