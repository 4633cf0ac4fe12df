import { makeAutoObservable, observableRef, runInAction } from 'mobx';
import type { Member } from '../../models/member';
import type { RechargePackage } from '../../models/recharge-package';
import { tellOfRecharge } from '../../services/members/money/after-recharge';
import { recharge, type Recharge, type RechargeOutcome, rechargeRefusal } from '../../services/members/money/recharge';
import { RechargeConfigService } from '../../services/members/money/recharge-config-service';
import { PermissionService } from '../../services/session/permission-service';
import { OperationGuard } from '../../utils/operation-guard';
import { shared } from '../../utils/registry';
import { NumberEntry } from '../kit/number-entry';

export type RechargeBox = 'amount' | 'gift';

/** Why a recharge cannot begin. */
export type RechargeObstacle = { kind: 'right' } | { kind: 'amount' } | { kind: 'card'; message: string };

/** What is typed and chosen to top up a card, and the way from there to the credited money. */
export class QuickRechargeState {
  readonly amount = new NumberEntry();
  readonly gift = new NumberEntry();
  /** What the keys type into; null while something else on the dialog has them. */
  box: RechargeBox | null = 'amount';
  method: 'scan' | 'cash' = 'scan';
  printsReceipt = true;
  packages: readonly RechargePackage[] = [];
  chosen: RechargePackage | null = null;
  /** What the customer is about to pay by code: nothing typed since changes it. */
  scanning: Recharge | null = null;
  isBusy = false;

  constructor(public member: Member) {
    makeAutoObservable(this, { member: observableRef, amount: false, gift: false }, { deep: false, autoBind: true });
  }

  /** The card as it is by now. */
  follow(member: Member): void {
    this.member = member;
  }

  async load(): Promise<void> {
    const packages = await shared(RechargeConfigService).getActiveRechargePackages();
    runInAction(() => (this.packages = packages));
  }

  get keys() {
    const box = this.box ?? 'amount';
    const { press, pressDot, backspace, clear } = this[box];
    const typed = <Args extends unknown[]>(type: (...args: Args) => unknown) => (...args: Args): void => {
      this.write(box);
      type(...args);
    };
    return { allowDecimal: true, onNumberPressed: typed(press), onDotPressed: typed(pressDot), onBackspacePressed: typed(backspace), onClearPressed: typed(clear), remember: this.remember, renew: this[box].renew };
  }

  /** Answers how to bring back what stands now, with its package. */
  remember(): () => void {
    const { chosen, box } = this;
    const putBack = [this.amount.remember(), this.gift.remember()];
    return () => {
      putBack.forEach((entry) => entry());
      runInAction(() => Object.assign(this, { chosen, box }));
    };
  }

  /** Gives up the package that was chosen, too. */
  select(box: RechargeBox): void {
    this.turnTo(box);
    this.chosen = null;
  }

  /** The next key begins that amount anew. */
  turnTo(box: RechargeBox): void {
    this.box = box;
    this[box].renew();
  }

  leaveBox(): void {
    this.box = null;
  }

  choose(offer: RechargePackage): void {
    this.amount.propose(String(offer.rechargeAmount));
    this.gift.propose(String(offer.bonusAmount));
    this.box ??= 'amount';
    this.chosen = offer;
  }

  payWith(method: 'scan' | 'cash'): void {
    this.method = method;
  }

  togglePrinting(): void {
    this.printsReceipt = !this.printsReceipt;
  }

  /** Null where money may be taken. */
  get obstacle(): RechargeObstacle | null {
    if (!shared(PermissionService).canRechargeMember) return { kind: 'right' };
    if (this.amount.value <= 0) return { kind: 'amount' };
    const message = rechargeRefusal(this.member);
    return message === null ? null : { kind: 'card', message };
  }

  get wanted(): Recharge {
    return { member: this.member, amount: this.amount.value, bonus: this.gift.value, packageId: this.chosen?.id ?? null, packageName: this.chosen?.name };
  }

  scan(wanted: Recharge): void {
    this.scanning = wanted;
  }

  leaveScan(): void {
    this.scanning = null;
  }

  /** What is typed there is no longer the package. */
  private write(box: RechargeBox): void {
    this.box = box;
    this.chosen = null;
  }

  /** One recharge of a card at a time. Null where one is under way. */
  async take(wanted: Recharge, payOrderNo: string, code?: string): Promise<RechargeOutcome | null> {
    const key = OperationGuard.rechargeKey(this.member.memberNo ?? '');
    if (this.isBusy || !shared(OperationGuard).tryAcquire(key)) return null;
    this.isBusy = true;
    try {
      return await recharge(wanted, payOrderNo, code);
    } finally {
      shared(OperationGuard).release(key);
      runInAction(() => (this.isBusy = false));
    }
  }

  /** For the next one: another customer's amount must not stand there. */
  clear(): void {
    this.amount.clear();
    this.gift.clear();
    this.chosen = null;
    this.scanning = null;
  }

  tell(outcome: Extract<RechargeOutcome, { state: 'done' }>, { bonus }: Recharge): void {
    void tellOfRecharge({ ...outcome, bonus, printsReceipt: this.printsReceipt });
  }
}
