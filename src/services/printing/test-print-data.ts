/*
 * Builds two fixed test pages as raw bytes: one in ESC/POS for receipt printers, one in TSPL for
 * label printers. Small functions each return the bytes of one command, and the builders join them
 * in printing order. Both pages get their text through printText, so they share one encoding.
 */
import { shared } from '../../utils/registry';
import { GBKEncoderService } from './gbk-encoder-service';
import { timeText } from './slip-text';

const title = 'USB免驱打印测试';
/**
 * Fills a line of 32 columns, the width of 58 mm paper.
 */
const rule = '='.repeat(32);

/** A receipt printer's test page, and the commands that it is made of. */
export const EscPosCommands = {
  initialize: (): number[] => [0x1b, 0x40],
  /** 0 left, 1 centre, 2 right. */
  setAlignment: (side: 0 | 1 | 2): number[] => [0x1b, 0x61, side],
  setBold: (isOn: boolean): number[] => [0x1b, 0x45, Number(isOn)],
  /** Twice as wide and as high. */
  setTextSize: (): number[] => [0x1d, 0x21, 0x11],
  printText: (text: string): number[] => [...shared(GBKEncoderService).encode(text)],
  lineFeed: (count = 1): number[] => Array.from({ length: count }, () => 0x0a),
  partialCutPaper: (): number[] => [0x1d, 0x56, 0x01],

  buildTestPrintData(): Uint8Array {
    // Taking the functions out of the object works because none of them uses this.
    const { initialize, setAlignment, setBold, setTextSize, printText, lineFeed, partialCutPaper } = EscPosCommands;
    // The second initialize ends the bold and double size of the title, as setTextSize has no way
    // back to normal. It resets the alignment too, which is why centring is set again.
    return Uint8Array.from([
      ...initialize(), ...setAlignment(1), ...setBold(true), ...setTextSize(), ...printText(title), ...lineFeed(2),
      ...initialize(), ...setAlignment(1), ...printText(rule), ...lineFeed(),
      ...printText(`打印时间: ${timeText()}`), ...lineFeed(2),
      ...setAlignment(0), ...printText('打印内容:'), ...lineFeed(),
      ...setBold(true), ...printText(title), ...setBold(false), ...lineFeed(2),
      ...setAlignment(1), ...printText(rule), ...lineFeed(),
      ...printText('打印正常'), ...lineFeed(), ...printText('可以开始使用'), ...lineFeed(3),
      ...partialCutPaper(),
    ]);
  },
};

export const TsplCommands = {
  // CLS empties the image buffer, so it must come before the TEXT commands, and PRINT comes last
  // to put the buffer on the label. Each command ends with a line feed.
  buildLabelData(): Uint8Array {
    const text = (y: number, content: string): string => `TEXT 10,${y},"TSS24.BF2",0,1,1,"${content}"`;
    const lines = ['SIZE 40 mm,30 mm', 'GAP 2 mm,0', 'CLS', text(10, '测试打印'), text(50, timeText()), text(90, title), 'PRINT 1'];
    return Uint8Array.from(EscPosCommands.printText(lines.map((line) => `${line}\n`).join('')));
  },
};
