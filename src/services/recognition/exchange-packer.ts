import { type LearnedData, type LearnedGoods, type LearnedHead, goodsOf, itemOf } from './exchange-data';

/** So many goods travel together, 400 KB of samples at the most: the page has them between two frames. */
export const together = 10;
const pieceSize = 400_000;
/** Bytes. A small parcel can unpack to more than the till has room for. */
const unpackedAtMost = 500_000_000;

/** Packs what a till has learned for the others, and unpacks theirs: one parcel at a time, piece by piece, so that no till stands still for it. */
export class ExchangePacker {
  private writer: WritableStreamDefaultWriter<BufferSource> | null = null;
  private packed: Promise<ArrayBuffer> | null = null;
  private sent = 0;
  private count = 0;
  private unpacked: LearnedGoods[] = [];

  async begin(head: LearnedHead): Promise<void> {
    const { writable, readable } = new CompressionStream('gzip');
    this.writer = writable.getWriter();
    this.packed = new Response(readable).arrayBuffer();
    this.count = this.sent = 0;
    await this.write(`${JSON.stringify(head).slice(0, -1)},"items":[`);
  }

  async add(goods: readonly LearnedGoods[]): Promise<void> {
    for (const each of goods) await this.write((this.count++ ? ',' : '') + JSON.stringify(itemOf(each)));
  }

  async finish(): Promise<void> {
    await this.write(']}');
    await this.writer!.close();
  }

  /** The next part of the finished parcel, an empty one at its end. */
  async next(): Promise<Uint8Array> {
    const from = this.sent;
    this.sent += pieceSize;
    return new Uint8Array((await this.packed!).slice(from, this.sent));
  }

  /** Fetches a parcel from its address. Answers what stands above the goods, and how many they are; throws where anything of it cannot be read. */
  async open(address: string): Promise<Partial<LearnedHead> & { count: number }> {
    const content = (await fetch(address)).body!.pipeThrough(new DecompressionStream('gzip')).pipeThrough(upTo(unpackedAtMost));
    const { items, ...head } = (await new Response(content).json()) as Partial<LearnedData>;
    this.unpacked = (items ?? []).map(goodsOf);
    return { ...head, count: this.unpacked.length };
  }

  /** The next of them, none at the end. */
  async take(): Promise<LearnedGoods[]> {
    return this.unpacked.splice(0, together);
  }

  private write(text: string): Promise<void> {
    return this.writer!.write(new TextEncoder().encode(text));
  }
}

function upTo(most: number): TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>> {
  let size = 0;
  return new TransformStream({
    transform(piece, controller) {
      size += piece.length;
      if (size > most) throw new Error(`more than ${most} bytes`);
      controller.enqueue(piece);
    },
  });
}
