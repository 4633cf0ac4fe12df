import { S } from '../../l10n/localization-service';
import { Member } from '../../models/member';
import { platform } from '../../platform';
import { isWeighedProduct, sellLabel, sellPiece } from '../../services/cart/add-product';
import { SaleService } from '../../services/cart/sale-service';
import { type CodeSources, readCode, readGoods, type ScannedCode } from '../../services/cart/scanned-code';
import { CentralBarcodeService } from '../../services/catalogue/codes/central-barcode-service';
import { ProductCatalogue } from '../../services/catalogue/search/product-catalogue';
import { MemberLevelService } from '../../services/members/member-level-service';
import { MemberService } from '../../services/members/member-service';
import { verifyMemberPayCode } from '../../services/members/pay-codes';
import { saveMember } from '../../services/members/save-member';
import { ScaleBarcodeModeService } from '../../services/scales/scale-barcode-mode-service';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { attemptChange } from '../../widgets/cart/attempt-change';
import { tillMessages } from '../../widgets/cart/till-messages';
import { CentralBarcodeDialog } from '../../widgets/catalogue/central-barcode-dialog';
import { takeMember } from '../../widgets/members/choose-member';
import { tapProduct } from './sell-product';
import { takePaymentCode } from './take-payment-code';

const sources = (): CodeSources => {
  const { findByBarcode, findByPlu } = shared(ProductCatalogue);
  const membersByNumber = platform.preferences.getBool('scan_as_member_enabled') ?? false;
  return { findByBarcode, findByPlu, weightMode: shared(ScaleBarcodeModeService).isWeightMode, membersByNumber, isCoupon: () => false };
};

type Roads = { readonly [Kind in ScannedCode['kind']]: (code: string, scanned: Extract<ScannedCode, { kind: Kind }>) => unknown };

const roads: Roads = {
  product: (_code, { product }) => (isWeighedProduct(product) ? tapProduct(product) : attemptChange(() => sellPiece(shared(SaleService), product, { scanned: true }))),
  label: (_code, { label }) => attemptChange(() => sellLabel(shared(SaleService), label)),
  payment: takePaymentCode,
  memberPayCode: welcomeByPayCode,
  member: (code, { byPhone }) => welcomeByNumber(code, byPhone),
  coupon: (code) => tillMessages.center(`条码未识别: ${code}`, 'blue'),
  unknown: lookUpInLibrary,
};

/** Sends a scanned or typed code down its road. */
export async function takeCode(code: string): Promise<void> {
  await follow(code, readCode(code, sources()));
}

const follow = async (code: string, scanned: ScannedCode): Promise<void> => void (await (roads[scanned.kind] as (code: string, scanned: ScannedCode) => unknown)(code, scanned));

const isThirteenDigits = (code: string): boolean => /^\d{13}$/.test(code);

/** Goods that the shop does not know yet: the library that all shops share may, and the cashier completes the rest. */
async function lookUpInLibrary(code: string): Promise<void> {
  if (!isThirteenDigits(code)) return tillMessages.center(`条码未识别: ${code}`, 'blue');
  const service = shared(SaleService);
  const { id } = service.sale;
  try {
    tillMessages.info(S('cashier.querying_cloud'));
    const found = await shared(CentralBarcodeService).queryByBarcode(code);
    const product = await CentralBarcodeDialog.show(code, found ?? { product_name: '', retail_price: 0, unit_name: S('common.piece'), category_name: '' });
    // The next customer has not asked for it.
    if (!product || service.sale.id !== id) return;
    if (attemptChange(() => sellPiece(service, product, { scanned: true }))) tillMessages.success(S('cashier.product_saved_added'));
  } catch (error) {
    debugLog(`❌ 中央条码库: ${errorText(error)}`);
    tillMessages.error(`${S('cashier.query_failed')}：${code}`);
  }
}

async function welcomeByPayCode(code: string): Promise<void> {
  const verified = await verifyMemberPayCode(code).catch(() => null);
  if (!verified) return tillMessages.center('会员码验证异常，请重试', 'red');
  if (!verified.success) return tillMessages.center(`会员码验证失败：${verified.message || '会员码无效'}`, 'orange');
  const { member } = verified;
  if (await takeMember(shared(SaleService), member)) tillMessages.center(`${member.name} 余额 ¥${member.balance.toFixed(2)}  积分 ${member.points.toFixed(1)}`, 'green');
}

/** A mobile number or a card's, unless it is the code of goods; whoever is not known yet becomes a member. */
async function welcomeByNumber(code: string, byPhone: boolean): Promise<void> {
  const members = shared(MemberService);
  const find = (): Promise<Member | null> => (byPhone ? members.getMemberByPhone(code) : members.getMemberByCardNo(code));
  const known = await find();
  if (known) {
    if (await takeMember(shared(SaleService), known)) tillMessages.center(S('cashier.welcome_member', { name: known.name, balance: known.balance.toFixed(2) }), 'green');
    return;
  }
  const goods = readGoods(code, sources());
  if (goods.kind !== 'unknown') return follow(code, goods);
  const level = await shared(MemberLevelService).getDefaultLevel();
  const name = `会员${byPhone ? code.slice(7) : code}`;
  const refused = await saveMember(Member.create({ name, phone: byPhone ? code : '', memberNo: byPhone ? '' : code, levelId: level?.id ?? null, levelName: level?.levelName ?? null }));
  if (refused) return tillMessages.center(`${S('cashier.create_member_failed')}: ${refused}`, 'red');
  const created = await find();
  if (created && (await takeMember(shared(SaleService), created))) tillMessages.center(S('cashier.new_member_created', { name }), 'blue');
}
