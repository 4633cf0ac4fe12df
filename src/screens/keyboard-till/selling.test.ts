/*
 * Drives the till's state, its actions and the code handling together. Dialogs are answered
 * through the navigator's top layer while the action that asked is still pending, and the action
 * is awaited afterwards. Look-ups are replaced by promises whose resolve function the test keeps,
 * so it decides what happens before the answer comes. The results are read from the lines, the
 * totals and the open layers, not from messages.
 */
import { expect, test } from 'vitest';
import { openShop } from '../../../test/shop';
import { startTill } from '../../../test/till';
import { CartItem } from '../../models/cart-item';
import { Member } from '../../models/member';
import { Product } from '../../models/product';
import { CentralBarcodeService } from '../../services/products/codes/central-barcode-service';
import { ProductCatalogue } from '../../services/products/search/product-catalogue';
import { ProductService } from '../../services/products/product-service';
import { PromotionCalculatorService } from '../../services/promotions/promotion-calculator-service';
import { AuthService } from '../../services/session/auth-service';
import { PermissionService } from '../../services/session/permission-service';
import { registerShared, shared } from '../../utils/registry';
import { takeCode } from '../../widgets/cart/take-code';
import { takeMemberCode } from '../../widgets/cart/take-member-code';
import { navigator } from '../../widgets/shell/layers/navigator';
import { KeyboardTillState } from './keyboard-till-state';
import { decreaseQuantity, deleteLine, giveLine } from './line-actions';
import { counterOf, openCheckout } from './open-checkout';
import { savingsOf, totalOf } from './savings';

/**
 * With a one-digit id the barcode has 13 digits. more is spread last and so overrides the
 * defaults.
 */
const product = (id: number, price: number, more: Partial<Product> = {}): Product => Product.create({ id, name: `商品${id}`, price, barcode: `690000000000${id}`, categoryId: 1, ...more });

/**
 * The state is made last, once the shared services and the first page stand. Without activities no
 * promotion changes the amounts the tests reckon with.
 */
async function openTill(): Promise<KeyboardTillState> {
  await startTill();
  registerShared(AuthService, { userType: 'merchant', currentUser: null, currentMerchantId: 1 } as unknown as AuthService);
  shared(PromotionCalculatorService).activities = [];
  void navigator().push('/');
  return new KeyboardTillState();
}

/**
 * Adds all the lines in one change and without a scan, so a test can choose any quantity and
 * price.
 */
function put({ service }: KeyboardTillState, ...lines: CartItem[]): void {
  service.change('addProduct', (sale) => ({ ...sale, lines: [...sale.lines, ...lines] }));
}

const line = (sold: Product, quantity: number): CartItem => CartItem.create({ product: sold, quantity, price: sold.price, subtotal: sold.price * quantity });

const amounts = ({ service }: KeyboardTillState) => service.sale.lines.map(({ quantity, subtotal, isGift }) => [quantity, subtotal, isGift]);

// After the gift, 3 pieces cost 10.50 and the other 2 nothing. Once it is taken back all 5 are
// paid again: 17.50 + 1.00 = 18.50, hence 1850 cents.
test('a part of a line is given away, stands below it, and can be taken back', async () => {
  const till = await openTill();
  put(till, line(product(1, 3.5), 5), line(product(2, 1), 1));
  till.select(1);
  const given = giveLine(till);
  // giveLine runs up to its question without a pause, so its dialog is on top as soon as the call
  // returns. 2 is less than 5, so the line is split.
  navigator().top!.close(2);
  await given;
  expect(amounts(till)).toEqual([[3, 10.5, false], [2, 0, true], [1, 1, false]]);
  expect(till.selectedLine!.quantity).toBe(3);
  // One step down from the paid rest stands the gift. For a gift giveLine asks nothing and takes
  // it back at once.
  till.select(1);
  await giveLine(till);
  expect(till.service.totals.due).toBe(1850);
});

test('the last piece takes its line along, and the selection goes to what stands there then', async () => {
  const till = await openTill();
  put(till, line(product(1, 1), 1.5), line(product(2, 1), 1), line(product(3, 1), 1));
  till.select(1);
  // 1.5 less 1 leaves 0.5, which is above zero, so the line stays.
  decreaseQuantity(till);
  expect(amounts(till)[0]).toEqual([0.5, 0.5, false]);
  till.select(-1);
  deleteLine(till);
  expect(till.selectedLine!.product.id).toBe(2);
});

test('what is saved adds up, whoever lowered the prices', async () => {
  const till = await openTill();
  put(till, line(product(1, 10), 2), line(product(2, 8, { memberPrice: 7 }), 1), line(product(3, 5), 1));
  const { service } = till;
  service.change('member', (sale) => ({ ...sale, member: Member.create({ name: '张', memberNo: '1', levelId: 1, phone: null, discountRate: 0.9 }) }));
  service.change('changePrice', (sale) => ({ ...sale, lines: sale.lines.map((sold) => (sold.product.id === 1 ? CartItem.copyWith(sold, { price: 6, isPriceModified: true }) : sold)) }));
  service.change('giveLine', (sale) => ({ ...sale, lines: sale.lines.map((sold) => (sold.product.id === 3 ? CartItem.copyWith(sold, { isGift: true, price: 0, subtotal: 0 }) : sold)) }));
  // The first line falls by hand from 20.00 to 2 × 6.00 and saves 800. The second gets a tenth off
  // 8.00 and saves 80, not the 100 that its member price would give. The gift is left out on both
  // sides: 2800 less 1920 due is 880.
  const savings = savingsOf(service.sale, service.totals);
  expect(savings.map(({ id, cents }) => [id, cents])).toEqual([['member', 80], ['price', 800]]);
  expect(totalOf(savings)).toBe(2800 - service.totals.due);
});

test('the checkout waits for goods that are looked up, and those that come after the sale are no longer sold', async () => {
  const till = await openTill();
  await shared(ProductCatalogue).load();
  // Filled in when the look-up starts. The test calls it without waiting after takeCode, so
  // takeCode has to reach the look-up before its first pause.
  let answer!: (found: Product) => void;
  registerShared(ProductService, { getProductByBarcode: () => new Promise((resolve) => (answer = resolve)) } as unknown as ProductService);
  const first = takeCode(counterOf(till), '1234567');
  // Called while the sale is still empty. The dialog may open only after the goods have come,
  // which is why 400 is due by then.
  const checkout = openCheckout(till);
  answer(product(7, 4));
  await first;
  await expect.poll(() => navigator().top?.kind).toBe('dialog');
  expect(till.service.totals.due).toBe(400);
  navigator().top!.close();
  await checkout;

  const late = takeCode(counterOf(till), '7654321');
  // A new sale begins between the scan and its answer, and goods scanned for the old one must not
  // land in it.
  till.service.begin();
  answer(product(8, 4));
  await late;
  expect(till.service.isEmpty).toBe(true);
});

test('the question what new goods are comes before the checkout that waits for their name', async () => {
  // On a busy machine it can take longer to load than the checkout waits.
  await import('../../widgets/products/codes/central-barcode-dialog');
  const till = await openTill();
  put(till, line(product(1, 4), 1));
  let answer!: (found: null) => void;
  registerShared(CentralBarcodeService, { queryByBarcode: () => new Promise((resolve) => (answer = resolve)) } as unknown as CentralBarcodeService);
  const scanned = takeCode(counterOf(till), '6901234567892');
  // Until the central query has begun there is no promise to answer.
  await expect.poll(() => answer).toBeDefined();
  const checkout = openCheckout(till);
  // Null means the goods are not known centrally either, which leads to the question what they
  // are. The checkout then ends without a dialog of its own, so only the page and the question are
  // open.
  answer(null);
  await checkout;
  expect(navigator().layers.map(({ name }) => name)).toEqual(['/', 'CentralBarcodeDialog']);
  // The scan waits for this dialog, so it has to close before scanned can finish.
  navigator().top!.close();
  await scanned;
});

test('whoever may not sell is not offered the balance of a member who shows a code', async () => {
  const control = await openShop();
  // A balance above 100 covers the 4.00 due, so too little money cannot be the reason that nothing
  // is offered.
  const member = control.shop().records('members').all().find(({ total_balance }) => Number(total_balance) > 100)!;
  shared(PromotionCalculatorService).activities = [];
  // Every right is granted but process_sale, so the outcome hangs on that one alone.
  registerShared(PermissionService, { hasPosPermission: (_module: string, action: string) => action !== 'process_sale' } as unknown as PermissionService);
  void navigator().push('/');
  const till = new KeyboardTillState();
  put(till, line(product(1, 4), 1));
  await takeMemberCode(counterOf(till), `66${String(member.phone)}12345`);
  // The member is still recognised and shown by name, but the page stays on top because no dialog
  // opens.
  expect([till.member?.name, navigator().top!.kind]).toEqual([member.member_name, 'page']);
});
