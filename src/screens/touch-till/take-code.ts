/*
 * Decides what a scanned or typed code means and carries it out on the current sale. readCode
 * sorts the code into a kind, follow picks the road for that kind, and takeCode catches what fails
 * on the way. Member look-ups are registered with the sale's LookUps, which the payment road waits
 * for. A look-up by number notes the sale's id before it starts, so that a late answer does not
 * touch the next customer's sale.
 */
import { S } from '../../l10n/localization-service';
import type { Member } from '../../models/member';
import type { Product } from '../../models/product';
import { isWeighedProduct, sellLabel, sellPiece } from '../../services/cart/add-product';
import { codeSources } from '../../services/cart/code-sources';
import { SaleService } from '../../services/cart/sale-service';
import { readCode, readGoods, type ScannedCode } from '../../services/cart/scanned-code';
import { findMembers } from '../../services/members/find-members';
import { MemberService } from '../../services/members/member-service';
import { addMember } from '../../services/members/new-member';
import { SoundService } from '../../services/voice/sound-service';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { attemptChange } from '../../widgets/cart/attempt-change';
import { type LookUps, lookUpsOf } from '../../widgets/cart/look-ups';
import { sellUnknown } from '../../widgets/cart/sell-unknown';
import { tillMessages } from '../../widgets/cart/till-messages';
import { takeCodeOwner, takeMember } from '../../widgets/members/choose-member';
import { tapProduct } from './products/sell-product';
import { takePaymentCode } from './take-payment-code';

/**
 * Requires one road for each kind of ScannedCode, typed with that kind's own fields. A new kind
 * without a road fails the type check.
 */
type Roads = { readonly [Kind in ScannedCode['kind']]: (code: string, scanned: Extract<ScannedCode, { kind: Kind }>) => unknown };

const roads: Roads = {
  // With scale mode on, weighed goods need a weight, which tapProduct reads from the scale or asks
  // for. Counted goods need none and are sold directly.
  product: (_code, { product }) => (isWeighedProduct(product) ? tapProduct(product) : sellScanned(product)),
  label: (_code, { label }) => attemptChange(() => sellLabel(shared(SaleService), label)),
  // Who pays is known first: a member's code can still be on its way.
  payment: async (code) => (await lookUps().whenReady()) && takePaymentCode(code),
  // Wrapping the promise in during makes it known as a running look-up, so a payment code scanned
  // right afterwards waits until the member is settled.
  memberPayCode: (code) => lookUps().during(welcomeByPayCode(code)),
  member: (code, { byPhone }) => lookUps().during(welcomeByNumber(code, byPhone)),
  coupon: (code) => tillMessages.center(`条码未识别: ${code}`, 'blue'),
  // sellScanned is passed along as the way to sell the goods once they are known. Success is told
  // only when sellUnknown answers true.
  unknown: async (code) => {
    if (await sellUnknown(shared(SaleService), code, sellScanned)) tillMessages.success(S('cashier.product_saved_added'));
  },
};

const lookUps = (): LookUps => lookUpsOf(shared(SaleService));

const sellScanned = (product: Product): boolean => attemptChange(() => sellPiece(shared(SaleService), product, { scanned: true }));

/** Sends a scanned or typed code down its road. One that fails is told, and the next one is taken. */
export async function takeCode(code: string): Promise<void> {
  // Covers reading the code as well as following it. Because follow is awaited, a rejected road
  // also ends here instead of as an unhandled rejection.
  try {
    await follow(code, readCode(code, codeSources('touch')));
  } catch (error) {
    debugLog(`❌ 扫码处理失败: ${errorText(error)}`);
    void shared(SoundService).playProductNotFound();
    tillMessages.error(`${S('cashier.query_failed')}: ${errorText(error)}`);
  }
}

/**
 * The compiler cannot link scanned.kind to the matching road across the union, hence the cast;
 * Roads guarantees the match. The await passes a road's failure on to the caller.
 */
const follow = async (code: string, scanned: ScannedCode): Promise<void> => void (await (roads[scanned.kind] as (code: string, scanned: ScannedCode) => unknown)(code, scanned));

/** Puts a member on the sale that the code was shown for, and on no later one. */
async function welcome(service: SaleService, saleId: string, member: Member, message: string, color: 'green' | 'blue' = 'green'): Promise<void> {
  // The id is compared before the member is taken, and the greeting appears only if takeMember
  // answers true.
  if (service.sale.id === saleId && (await takeMember(service, member))) tillMessages.center(message, color);
}

async function welcomeByPayCode(code: string): Promise<void> {
  const refuse = (reason: string): void => tillMessages.center(`会员码验证失败：${reason || '会员码无效'}`, 'orange');
  // A failure is told here and turned into null, so it does not reach takeCode, which would add
  // its own sound and message.
  const member = await takeCodeOwner(shared(SaleService), code, refuse).catch(() => (tillMessages.center('会员码验证异常，请重试', 'red'), null));
  if (member) tillMessages.center(`${member.name} 余额 ¥${member.balance.toFixed(2)}  积分 ${member.points.toFixed(1)}`, 'green');
}

/** A mobile number or a card's, unless it is the code of goods; whoever is not known yet becomes a member. */
async function welcomeByNumber(code: string, byPhone: boolean): Promise<void> {
  const service = shared(SaleService);
  // Read before the first await; afterwards service.sale may already be the next sale.
  const { id } = service.sale;
  const members = shared(MemberService);
  // Used twice: to look for a known member, and to fetch the one just created.
  const find = (): Promise<Member | null> => (byPhone ? members.getMemberByPhone(code) : members.getMemberByCardNo(code));
  const known = await find();
  const greet = (member: Member): Promise<void> => welcome(service, id, member, S('cashier.welcome_member', { name: member.name, balance: member.balance.toFixed(2) }));
  if (known) return greet(known);
  // A member wins over goods with the same code. Only when neither is found does the code become a
  // new member.
  const goods = readGoods(code, codeSources('touch'));
  if (goods.kind !== 'unknown') return follow(code, goods);
  // For an 11-digit phone number, slice(7) leaves the last four digits; a card number is used
  // whole.
  const name = `会员${byPhone ? code.slice(7) : code}`;
  // Answers a reason when refused and something falsy when done. After a refusal the search
  // results are compared for the exact phone or card number, since a search may also return
  // others.
  const refused = await addMember({ name, phone: byPhone ? code : '', memberNo: byPhone ? '' : code });
  // Another till may have added the same member a moment ago.
  const there = refused && (await findMembers(code)).members.find(({ phone, memberNo }) => (byPhone ? phone : memberNo) === code);
  if (there) return greet(there);
  if (refused) return tillMessages.center(`${S('cashier.create_member_failed')}: ${refused}`, 'red');
  // addMember does not hand back the member, so it is looked up again before going on the sale.
  const created = await find();
  if (created) await welcome(service, id, created, S('cashier.new_member_created', { name }), 'blue');
}
