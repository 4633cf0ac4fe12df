import type { Dots } from '../../src/services/labels/printer-languages';

export interface PrintedLine {
  text: string;
  align: 'left' | 'center' | 'right';
  /** How many times as wide and as high as usual. */
  width: number;
  height: number;
  bold: boolean;
}

/** A piece of paper as it came out of the printer. */
export interface Slip {
  lines: readonly PrintedLine[];
  /** Without a cut it still hangs on the roll. */
  isCut: boolean;
  /** As a person reads it, every column in its place. */
  text: string;
}

const alignments = ['left', 'center', 'right'] as const;

const gbk = new TextDecoder('gbk');

/** What a receipt printer does with the bytes that it gets. */
export class Paper {
  readonly slips: Slip[] = [];
  /** Each stands in its slip as "▦". */
  readonly pictures: Dots[] = [];
  drawerPulses = 0;
  private lines: PrintedLine[] = [];
  private line = '';
  private style: Omit<PrintedLine, 'text'> = plain;
  private isChinese = true;

  constructor(
    private readonly columns: number,
    bytes: Uint8Array,
  ) {
    for (let place = 0; place < bytes.length; ) place += this.take(bytes.subarray(place));
    this.endSlip(false);
  }

  /** Answers how many bytes belong together. */
  private take(bytes: Uint8Array): number {
    const [first = 0, second = 0, third = 0] = bytes;
    if (first === 0x0a) return this.endLine();
    if (first === 0x1b || first === 0x1c || first === 0x1d) return this.command((first << 8) | second, third, bytes);
    if (first < 0x80) return this.write(String.fromCharCode(first), 1);
    // Outside its Chinese mode a printer takes each half of a character for a letter of its own.
    return this.isChinese ? this.write(gbk.decode(bytes.subarray(0, 2)), 2) : this.write('▒', 1);
  }

  private write(character: string, bytes: number): number {
    if (columnsOf(this.line + character) * this.style.width > this.columns) this.endLine();
    this.line += character;
    return bytes;
  }

  private endLine(): number {
    this.lines.push({ text: this.line, ...this.style });
    this.line = '';
    return 1;
  }

  private endSlip(isCut: boolean): void {
    if (this.line) this.endLine();
    if (this.lines.some(({ text }) => text)) {
      const text = this.lines.map((line) => placed(line, this.columns)).join('\n');
      this.slips.push({ lines: this.lines, isCut, text: text.trimEnd() });
    }
    this.lines = [];
  }

  private command(code: number, value: number, bytes: Uint8Array): number {
    switch (code) {
      case 0x1b40: // ESC @
        this.style = plain;
        return 2;
      case 0x1b61: // ESC a n, heard at the start of a line only
        if (!this.line) this.style = { ...this.style, align: alignments[value % 0x30] ?? 'left' };
        return 3;
      case 0x1b45: // ESC E n
        this.style = { ...this.style, bold: value % 2 === 1 };
        return 3;
      case 0x1d21: // GS ! n
        this.style = { ...this.style, width: (value >> 4) + 1, height: (value & 0x0f) + 1 };
        return 3;
      case 0x1b64: // ESC d n
        for (let line = 0; line < value; line++) this.endLine();
        return 3;
      case 0x1c26: // FS &
      case 0x1c2e: // FS .
        this.isChinese = code === 0x1c26;
        return 2;
      case 0x1b24: // ESC $ nL nH
        return 4;
      case 0x1d48: // GS H n, GS h n, GS w n
      case 0x1d68:
      case 0x1d77:
        return 3;
      case 0x1d6b: // GS k m n d1…dn
        this.line += `|||| ${barcode(value, bytes.subarray(4, 4 + bytes[3]!))} ||||`;
        return 4 + bytes[3]!;
      case 0x1d76: { // GS v 0 m xL xH yL yH d1…dn
        const [wide, high] = [bytes[4]! | (bytes[5]! << 8), bytes[6]! | (bytes[7]! << 8)];
        this.pictures.push({ width: wide * 8, height: high, bytes: bytes.slice(8, 8 + wide * high) });
        this.lines.push({ ...plain, text: '▦' });
        return 8 + wide * high;
      }
      case 0x1d56: // GS V m, GS V m n
        this.endSlip(true);
        return value >= 65 ? 4 : 3;
      case 0x1b70: // ESC p m t1 t2
        this.drawerPulses++;
        return 5;
      default:
        return this.write('�', 2);
    }
  }
}

const plain = { align: 'left', width: 1, height: 1, bold: false } as const;

/** In CODE128 each sign is a letter behind "{B", and two digits behind "{C". */
function barcode(kind: number, data: Uint8Array): string {
  if (kind !== 73) return String.fromCharCode(...data);
  let set = 0;
  let text = '';
  for (let place = 0; place < data.length; place++) {
    const sign = data[place]!;
    if (sign === 0x7b) set = data[++place]!;
    else text += set === 0x43 ? String(sign).padStart(2, '0') : String.fromCharCode(sign);
  }
  return text;
}

const columnsOf = (text: string): number => [...text].reduce((sum, character) => sum + (character > '\x7f' ? 2 : 1), 0);

function placed({ text, align, width }: PrintedLine, columns: number): string {
  const free = columns - columnsOf(text) * width;
  return text && ' '.repeat({ left: 0, center: free >> 1, right: free }[align]) + text;
}
