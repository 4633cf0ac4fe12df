/**
 * Appends lines to one file, one write after another, so that none is torn or overtaken. Lines that come while
 * a write is under way go together in the next one.
 */
export class LineWriter {
  private waiting = '';
  private writing: Promise<void> | null = null;

  constructor(private readonly append: (text: string) => Promise<void>) {}

  /** Resolves once everything that was handed over so far has been written, or given up. */
  write(line: string): Promise<void> {
    this.waiting += `${line}\n`;
    this.writing ??= this.run();
    return this.writing;
  }

  private async run(): Promise<void> {
    try {
      while (this.waiting) {
        const text = this.waiting;
        this.waiting = '';
        await this.append(text);
      }
    } finally {
      // In the same moment as the last look for lines: one that came in between would be left lying.
      this.writing = null;
    }
  }
}
