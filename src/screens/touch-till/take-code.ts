import { S } from '../../l10n/localization-service';
import { Member } from '../../models/member';
import type { Product } from '../../models/product';
import { platform } from '../../platform';
import { isWeighedProduct, sellLabel, sellPiece } from '../../services/cart/add-product';
import { SaleService } from '../../services/cart/sale-service';
import { type CodeSources, readCode, readGoods, type ScannedCode } from '../../services/cart/scanned-code';
import { CentralBarcodeService, type LibraryRecord } from '../../services/catalogue/codes/central-barcode-service';
import { ProductCatalogue } from '../../services/catalogue/search/product-catalogue';
import { MemberLevelService } from '../../services/members/member-level-service';
import { MemberService } from '../../services/members/member-service';
import { verifyMemberPayCode } from '../../services/members/pay-codes';
import { saveMember } from '../../services/members/save-member';
import { ScaleBarcodeModeService } from '../../services/scales/scale-barcode-mode-service';
import { SoundService } from '../../services/voice/sound-service';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { attemptChange } from '../../widgets/cart/attempt-change';
import { LookUps } from '../../widgets/cart/look-ups';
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
  // Who pays is known first: a member's code can still be on its way.
  payment: (code) => shared(LookUps).whenReady().then(() => takePaymentCode(code)),
  memberPayCode: (code) => shared(LookUps).during(welcomeByPayCode(code)),
  member: (code, { byPhone }) => shared(LookUps).during(welcomeByNumber(code, byPhone)),
  coupon: (code) => tillMessages.center(`条码未识别: ${code}`, 'blue'),
  unknown: lookUpInLibrary,
};

/** Sends a scanned or typed code down its road. One that fails is told, and the next one is taken. */
export async function takeCode(code: string): Promise<void> {
  try {
    await follow(code, readCode(code, sources()));
  } catch (error) {
    debugLog(`❌ 扫码处理失败: ${errorText(error)}`);
    tillMessages.error(`${S('cashier.query_failed')}: ${errorText(error)}`);
  }
}

const follow = async (code: string, scanned: ScannedCode): Promise<void> => void (await (roads[scanned.kind] as (code: string, scanned: ScannedCode) => unknown)(code, scanned));

const isThirteenDigits = (code: string): boolean => /^\d{13}$/.test(code);

/** Goods that the shop does not know yet: the library that all shops share may, and the cashier completes the rest. */
async function lookUpInLibrary(code: string): Promise<void> {
  if (!isThirteenDigits(code)) return tillMessages.info(`条码未识别: ${code}`);
  const service = shared(SaleService);
  const { id } = service.sale;
  const { during, whenFree } = shared(LookUps);
  const complete = async (found: LibraryRecord | null): Promise<Product | undefined> => {
    // The customer who brought it has paid for the rest.
    if (service.sale.id !== id) return tillMessages.error(S('keyboard.came_too_late', { name: found?.product_name || code })), undefined;
    return CentralBarcodeDialog.show(code, found ?? { product_name: '', retail_price: 0, unit_name: S('common.piece'), category_name: '' });
  };
  const ask = async (): Promise<Product | undefined> => {
    tillMessages.info(S('cashier.querying_cloud'));
    const found = await shared(CentralBarcodeService).queryByBarcode(code);
    return whenFree(() => complete(found));
  };
  try {
    const product = await during(ask());
    if (product && service.sale.id === id && attemptChange(() => sellPiece(service, product, { scanned: true }))) tillMessages.success(S('cashier.product_saved_added'));
  } catch (error) {
    debugLog(`❌ 中央条码库: ${errorText(error)}`);
    void shared(SoundService).playProductNotFound();
    tillMessages.error(`${S('cashier.query_failed')}：${code}`);
  }
}

/** Puts a member on the sale that the code was shown for, and on no later one. */
async function welcome(service: SaleService, saleId: string, member: Member, message: string, color: 'green' | 'blue' = 'green'): Promise<void> {
  if (service.sale.id === saleId && (await takeMember(service, member))) tillMessages.center(message, color);
}

async function welcomeByPayCode(code: string): Promise<void> {
  const service = shared(SaleService);
  const { id } = service.sale;
  const verified = await verifyMemberPayCode(code).catch(() => null);
  if (!verified) return tillMessages.center('会员码验证异常，请重试', 'red');
  if (!verified.success) return tillMessages.center(`会员码验证失败：${verified.message || '会员码无效'}`, 'orange');
  const { member } = verified;
  await welcome(service, id, member, `${member.name} 余额 ¥${member.balance.toFixed(2)}  积分 ${member.points.toFixed(1)}`);
}

/** A mobile number or a card's, unless it is the code of goods; whoever is not known yet becomes a member. */
async function welcomeByNumber(code: string, byPhone: boolean): Promise<void> {
  const service = shared(SaleService);
  const { id } = service.sale;
  const members = shared(MemberService);
  const find = (): Promise<Member | null> => (byPhone ? members.getMemberByPhone(code) : members.getMemberByCardNo(code));
  const known = await find();
  if (known) return welcome(service, id, known, S('cashier.welcome_member', { name: known.name, balance: known.balance.toFixed(2) }));
  const goods = readGoods(code, sources());
  if (goods.kind !== 'unknown') return follow(code, goods);
  const level = await shared(MemberLevelService).getDefaultLevel();
  const name = `会员${byPhone ? code.slice(7) : code}`;
  const refused = await saveMember(Member.create({ name, phone: byPhone ? code : '', memberNo: byPhone ? '' : code, levelId: level?.id ?? null, levelName: level?.levelName ?? null }));
  if (refused) return tillMessages.center(`${S('cashier.create_member_failed')}: ${refused}`, 'red');
  const created = await find();
  if (created) await welcome(service, id, created, S('cashier.new_member_created', { name }), 'blue');
}
