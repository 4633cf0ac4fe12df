import { attempt } from '../../../services/products/attempt';
import { type PluAnswer, ProductCodeService } from '../../../services/products/codes/product-code-service';
import { shared } from '../../../utils/registry';
import type { EntryHolder, ProductEntry, ProductText } from './product-entry';

interface TakeOptions {
  /** Whether its barcode takes the place of another one, too. */
  replacesBarcode?: boolean;
  /** The one that is being saved, where the form has gone on. */
  entry?: ProductEntry;
}

/** The number for label scales that a form holds for one of its products: the server keeps it for this till until the product is stored, or it is given back. */
export class ProductPlu {
  private held: PluAnswer | null = null;
  private turn = 0;
  /** What stood in the place of the held number's barcode. */
  private ownBarcode = '';

  /** `fields`: where the number and its barcode are typed. */
  constructor(
    private readonly form: EntryHolder,
    private readonly fields: { plu: ProductText; barcode: ProductText },
  ) {}

  /** Takes a number in place of the one held. Answers the entry that has it. */
  async take({ replacesBarcode = false, entry: saved }: TakeOptions = {}): Promise<ProductEntry> {
    const former = this.held?.barcode;
    const answer = await this.draw();
    const entry = saved ?? this.form.entry;
    if (!answer) return entry;
    const barcode = entry[this.fields.barcode];
    if (barcode !== former) this.ownBarcode = barcode;
    const taken = { [this.fields.plu]: String(answer.plu), [this.fields.barcode]: replacesBarcode || !barcode || barcode === former ? answer.barcode : barcode };
    this.form.set(taken);
    return { ...entry, ...taken };
  }

  /** Where there is none to have, saving sees to it. */
  propose(options?: TakeOptions): Promise<void> {
    return attempt('获取PLU失败', undefined, async () => void (await this.take(options)));
  }

  /** The entry with a number that its product has for good, where it has one: what the server has given away is replaced. Null where there is none to have. */
  async settle(given: ProductEntry): Promise<ProductEntry | null> {
    let entry = given;
    if (entry[this.fields.plu].trim() !== String(this.held?.plu)) this.release();
    for (let tries = 3; tries; tries--) {
      if (await this.confirm()) return entry;
      entry = await this.take({ entry });
    }
    return null;
  }

  /** Nobody needs it any more: the fields are as they were before it. */
  drop(): void {
    const barcode = this.form.entry[this.fields.barcode];
    this.form.set({ [this.fields.plu]: '', [this.fields.barcode]: barcode === this.held?.barcode ? this.ownBarcode : barcode });
    this.release();
  }

  release(): void {
    this.turn++;
    giveBack(this.held);
    this.held = null;
  }

  /** It belongs to a stored product now. */
  forget(): void {
    this.held = null;
  }

  /** Null where it is no longer wanted once it comes. */
  private async draw(): Promise<PluAnswer | null> {
    const turn = ++this.turn;
    const { plu, smallPlu, subPlu } = this.form.entry;
    const others = { plu, smallPlu, subPlu, [this.fields.plu]: '' };
    const answer = await shared(ProductCodeService).generatePluAndBarcode(Object.values(others).map(Number));
    const isWanted = turn === this.turn;
    giveBack(isWanted ? this.held : answer);
    if (!isWanted) return null;
    this.held = answer;
    return answer;
  }

  /** A number of the till's own needs nobody's word. */
  private async confirm(): Promise<boolean> {
    const { plu = 0, reserve_token: token } = this.held ?? {};
    return !token || shared(ProductCodeService).confirmPlu(plu, token);
  }
}

function giveBack(answer: PluAnswer | null): void {
  if (answer?.reserve_token) void shared(ProductCodeService).releasePlu(answer.plu, answer.reserve_token);
}
