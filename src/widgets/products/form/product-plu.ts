import { type PluAnswer, ProductCodeService } from '../../../services/products/codes/product-code-service';
import { shared } from '../../../utils/registry';

/** The number for label scales that a form holds: the server keeps it for this till until its product is stored, or it is given back. */
export class ProductPlu {
  held: PluAnswer | null = null;
  private turn = 0;

  /** Takes a number in place of the one held. Null where it is no longer wanted once it comes. */
  async take(): Promise<PluAnswer | null> {
    const turn = ++this.turn;
    const answer = await shared(ProductCodeService).generatePluAndBarcode();
    const isWanted = turn === this.turn;
    giveBack(isWanted ? this.held : answer);
    if (!isWanted) return null;
    this.held = answer;
    return answer;
  }

  /** Whether its product can have it for good. A number of the till's own needs nobody's word. */
  async confirm(): Promise<boolean> {
    const { plu = 0, reserve_token: token } = this.held ?? {};
    return !token || shared(ProductCodeService).confirmPlu(plu, token);
  }

  release(): void {
    this.turn++;
    giveBack(this.held);
    this.held = null;
  }

  /** It belongs to a stored product now. */
  settle(): void {
    this.held = null;
  }
}

function giveBack(answer: PluAnswer | null): void {
  if (answer?.reserve_token) void shared(ProductCodeService).releasePlu(answer.plu, answer.reserve_token);
}
