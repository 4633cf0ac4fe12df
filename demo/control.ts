import type { Account, Backend, Shop, UpdatePackage } from './backend';
import type { Answer } from './call';
import { demoMerchant } from './logins';
import { type DemoChannel, enableChannels } from './payment-channels/accounts';
import { type Trade, tradesOf } from './payment-channels/customers';
import type { DemoPush } from './push';
import type { Fields } from './records';

/**
 * What goes wrong with a request:
 * - 'drop': the connection is cut before the server has taken it
 * - 'lose-answer': the work is done, then the connection is cut
 * - 'break-off': the work is done, and half of the answer arrives
 * - 'cut-json': the work is done, and half of the answer arrives as if it were whole
 * - 'html': nothing is done; a gateway's page comes in place of the answer
 * - { status }: nothing is done; refused with this status, and the body that is given
 * - { delay }: answered as always, after so many milliseconds
 * - { until }: the work is done at once, and answered only then: the answer can be out of date
 * - { late }: the connection is cut, and the work is done all the same, after so many milliseconds
 */
export type Fault = 'drop' | 'lose-answer' | 'break-off' | 'cut-json' | 'html' | { status: number; body?: unknown } | { delay: number } | { until: Promise<unknown> } | { late: number };

export interface SeenRequest {
  method: string;
  path: string;
  action: string;
  query: Fields;
  body: Fields;
  /** What the server answered, whether or not it arrived; none where nothing was done. */
  answer?: Answer;
}

/** Which requests a fault strikes: all, where nothing is said. */
export interface Where {
  /** The end of the path: 'members.php'. */
  path?: string;
  action?: string;
  /** How many requests; all that fit when it is left out. */
  times?: number;
  /** For a chance of one in ten, say: `when: () => random() < 0.1`. */
  when?: (request: SeenRequest) => boolean;
}

interface Strike extends Where {
  fault: Fault;
}

/** What a test does to the server, and sees of it. */
export class Control {
  /** All that was asked, the oldest first. */
  readonly requests: SeenRequest[] = [];
  private strikes: Strike[] = [];

  constructor(
    private readonly backend: Backend,
    /** Nobody answers any more. */
    readonly goOffline: () => Promise<void>,
    /** At the same address as before. */
    readonly comeBack: () => Promise<void>,
  ) {}

  /** From now on; the fault that was set first strikes first. */
  fail(fault: Fault, where: Where = {}): void {
    this.strikes.push({ fault, ...where });
  }

  /** Ends every fault. */
  heal(): void {
    this.strikes = [];
  }

  expireTokens(): void {
    this.backend.expireTokens();
  }

  /** The lines on which tills hear of changes. */
  get push(): DemoPush {
    return this.backend.push;
  }

  /** A shop's records, to read and to change as another till or the office would: `shop().records('products')`. */
  shop(merchantId: string = demoMerchant.merchantId): Shop {
    const shop = this.backend.shop(merchantId);
    if (!shop) throw new Error(`no shop ${merchantId}`);
    return shop;
  }

  /** A further merchant, with an empty shop. */
  openShop(account: Account): Shop {
    return this.backend.openShop(account);
  }

  /** The aggregators that a shop has set up from now on; the till learns it with its next payment configuration. */
  enablePaymentChannels(channels: readonly DemoChannel[], merchantId: string = demoMerchant.merchantId): void {
    enableChannels(this.backend, merchantId, channels);
  }

  /** How many milliseconds a customer takes who hesitates to pay. */
  set hesitation(milliseconds: number) {
    this.backend.hesitation = milliseconds;
  }

  /** What customers were charged by code, and got back: the truth that a till's books must agree with. */
  trades(merchantId: string = demoMerchant.merchantId): Trade[] {
    return tradesOf(this.backend, merchantId);
  }

  /** What the check for updates finds from now on. */
  offerUpdate(update: UpdatePackage | undefined): void {
    this.backend.update = update;
  }

  /** How often requests of an action did their work. One that was recognised as a repetition did none. */
  timesApplied(action: string, body: Fields = {}): number {
    return this.requests.filter((request) => request.action === action && isApplied(request.answer) && holds(request.body, body)).length;
  }

  /** Notes a request, and says what strikes it. */
  strike(request: SeenRequest): Fault | undefined {
    this.requests.push(request);
    const found = this.strikes.find(({ path = '', action = request.action, when }) => request.path.endsWith(path) && action === request.action && (when?.(request) ?? true));
    if (found?.times !== undefined && --found.times <= 0) this.strikes = this.strikes.filter((strike) => strike !== found);
    return found?.fault;
  }
}

const isApplied = (answer: Answer = {}): boolean => {
  const { success, is_duplicate, data } = answer as { success?: unknown; is_duplicate?: unknown; data?: Fields };
  return success === true && !is_duplicate && !data?.is_duplicate;
};

const holds = (body: Fields, values: Fields): boolean => Object.entries(values).every(([name, value]) => String(body[name]) === String(value));
