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
    this.writing ??= this.run().finally(() => (this.writing = null));
    return this.writing;
  }

  private async run(): Promise<void> {
    while (this.waiting) {
      const text = this.waiting;
      this.waiting = '';
      await this.append(text);
    }
  }
}
