/*
 * Drives a demo till through sales, payments and merchant changes, and checks what reaches the
 * customer's second screen and the serial pole display. Services are real and taken from the
 * registry. Only the edges are replaced: `platform.presentation` records messages in `told`, and
 * `platform.serial` collects bytes. A test opens the shop first, then plugs in its stub, then
 * starts the display service, so that the service finds the stub in place. From there it changes
 * the sale or a setting and reads what was sent last.
 */
import { observable } from 'mobx';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { download, openShop } from '../../../test/shop';
import { AppLanguage, LocalizationService } from '../../l10n/localization-service';
import type { PendingPayment } from '../../models/payment-record';
import { platform } from '../../platform';
import { registerShared, shared } from '../../utils/registry';
import { addPiece } from '../cart/cart-lines';
import { saleAt, SaleService } from '../cart/sale-service';
import { settleSale } from '../checkout/settle-sale';
import { OpenPayments } from '../payments/open-payments';
import { ProductCatalogue } from '../products/search/product-catalogue';
import { TillScale } from '../scales/till-scale';
import { AuthService } from '../session/auth-service';
import { saveSettings, setting } from '../shell/stored-settings';
import { addMedia, refreshMedia, removeMedia, storedMedia } from './display-media';
import type { DisplayMessage } from './display-messages';
import { LedDisplayService } from './led-display-service';
import { PoleDisplay } from './pole-display';
import { SecondaryScreenService } from './secondary-screen-service';

/** What the terminal's second screen was told last, by type; empty once it is hidden. */
let told = new Map<string, DisplayMessage>();

beforeEach(() => void (told = new Map()));

/** A terminal with a second screen of its own. */
function plugInScreen(): void {
  // Display 0 is the one that `secondScreen` skips, so 3 has to be chosen. `show` refuses any
  // other display or route, and `openCustomerWindow` would then answer null.
  platform.presentation = {
    displays: async () => [{ id: 0, name: 'built in' }, { id: 3, name: 'customer' }],
    show: async (display, route) => display === 3 && route === 'presentation',
    hide: async () => told.clear(),
    transfer: async (text) => {
      // A later message replaces an earlier one of its type. `told.has` therefore says whether a
      // type was sent since the last clearing, not how often or in what order.
      const message = JSON.parse(text) as DisplayMessage;
      told.set(message.type, message);
      return true;
    },
  };
}

/**
 * The goods are downloaded before the catalogue is loaded, and the list is taken from the loaded
 * catalogue. Weighed goods are left out because the tests add by the piece, and a stock above 5
 * leaves room for adding the same product repeatedly.
 */
async function openTill() {
  const control = await openShop();
  await download();
  await shared(LocalizationService).initialize();
  await shared(ProductCatalogue).load();
  const products = shared(ProductCatalogue).products.filter(({ isWeighed, stock }) => isWeighed !== 1 && stock > 5);
  return { control, products, service: shared(SaleService) };
}

/**
 * The amount is in yuan, while the totals of a sale are in hundredths of it; hence the division by
 * 100 wherever a due total is passed in.
 */
const cash = (amount: number) => ({ payOrderNo: '', method: 'cash' as const, amount, channel: null, transactionId: null, sxfUuid: null, memberCardNo: null, pointsUsed: null });

test('the second screen follows the sale, tells the change, and keeps nothing of the last customer', async () => {
  const { products, service } = await openTill();
  plugInScreen();
  const display = shared(SecondaryScreenService);
  const [first, second] = products;
  service.change('addProduct', (sale) => ({ ...sale, lines: addPiece(sale.lines, first!) }));
  // What was scanned before it opened is there too.
  expect(await display.enable()).toBe(true);
  expect(told.get('cart_update')).toMatchObject({ cartItems: [{ product: { name: first!.name } }], totalAmount: service.totals.due / 100 });
  service.change('addProduct', (sale) => ({ ...sale, lines: addPiece(sale.lines, second!) }));
  expect(told.get('cart_update')).toMatchObject({ lastAddedItem: { product: { name: second!.name } }, totalAmount: service.totals.due / 100, discountAmount: service.totals.saved / 100 });

  await shared(LocalizationService).setLanguage(AppLanguage.ug);
  expect(told.get('secondary_screen')).toMatchObject({ direction: 'rtl', textTotal: 'جەمئىي' });

  // Read before settling, because the sale is emptied by it and its totals no longer tell what was
  // paid.
  const due = service.totals.due / 100;
  told.clear();
  await service.save();
  // With 12.50 due, 20.00 would be handed over: the screen names the full 20.00 as the amount and
  // 7.50 as the change.
  await settleSale(service.sale, [cash(due + 7.5)]);
  expect(told.get('payment_status')).toMatchObject({ payType: 'cash', amount: due + 7.5, change: 7.5 });
  expect(told.has('cart_clear')).toBe(true);
  // The next customer need not wait for it to go.
  service.change('addProduct', (sale) => ({ ...sale, lines: addPiece(sale.lines, first!) }));
  // No time is advanced here, so it is the added product that takes the payment off the screen.
  expect(told.has('payment_status_hide')).toBe(true);

  const keyboardTill = saleAt('keyboard');
  // The keyboard till has a sale of its own. Changing it must leave the screen on the first sale
  // until `operation_mode` names the keyboard, which then brings its lines over without any
  // further change to them.
  keyboardTill.change('addProduct', (sale) => ({ ...sale, lines: addPiece(sale.lines, second!) }));
  expect(told.get('cart_update')).toMatchObject({ cartItems: [{ product: { name: first!.name } }] });
  await saveSettings({ operation_mode: 'keyboard' });
  expect(told.get('cart_update')).toMatchObject({ cartItems: [{ product: { name: second!.name } }] });

  await display.disable();
  // Hiding has emptied `told`, so a single message sent after `disable` would show up in its size.
  service.change('addProduct', (sale) => ({ ...sale, lines: addPiece(sale.lines, first!) }));
  expect(told.size).toBe(0);
});

test('a payment by code shows while somebody waits for it, then its outcome for a moment, or until the next goods', async () => {
  const { products, service } = await openTill();
  plugInScreen();
  await shared(SecondaryScreenService).enable();
  const payments = shared(OpenPayments);
  const status = (): unknown => (told.get('payment_status') as { status?: string } | undefined)?.status;
  const charge = { ...cash(12.5), method: 'alipay' as const, channel: 'leshua', purpose: { kind: 'sale' as const, saleId: 'S' }, wallet: null, reason: '', taken: false, message: '' };
  // The status also serves as the order number, which lets `change` find the payment just added.
  // Null stands for an outcome that is not shown at all.
  const cases: [next: PendingPayment['status'], shown: string | null][] = [['paid', 'success'], ['failed', 'failed'], ['pending', null], ['returning', null]];
  // Only these two are faked, so that the test decides when the outcome has been shown long enough
  // while promises go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  for (const [next, shown] of cases) {
    told.clear();
    await payments.add({ ...charge, payOrderNo: next, status: 'querying' });
    expect(told.get('payment_status')).toMatchObject({ status: 'waiting', payType: 'alipay', amount: 12.5 });
    // Forgets the waiting message, so that a status found below can only have been sent after the
    // change.
    told.delete('payment_status');
    await payments.change(next, () => ({ status: next }));
    expect(status() ?? null).toBe(shown);
    // A failure is cleared by the next goods, a success by 2000 ms passing. For `pending` and
    // `returning` neither happens, so the hiding must come with the change itself.
    if (next === 'failed') service.change('addProduct', (sale) => ({ ...sale, lines: addPiece(sale.lines, products[0]!) }));
    else if (shown) vi.advanceTimersByTime(2000);
    expect(told.has('payment_status_hide')).toBe(true);
  }
});

test('pictures belong to their merchant; the server decides what is on the list, and a failure changes nothing', async () => {
  const { control } = await openTill();
  const { connectStorage } = await import('../../../demo/routes/display-media');
  const display = shared(SecondaryScreenService);
  await display.begin();
  const [first, ...others] = storedMedia();
  await connectStorage(platform.serverBase, platform.secrets);
  await addMedia(new File([Uint8Array.of(1, 2, 3)], 'Film.MP4'), () => undefined);
  // The capital extension has to arrive in lower case, since `addMedia` compares it with `mp4` to
  // tell a video from an image.
  expect(storedMedia().at(-1)).toMatchObject({ type: 'video', url: expect.stringMatching(/secondary_screen\/\d+\/\d+_[a-z0-9]{8}\.mp4$/) });
  expect(new Uint8Array(await (await fetch(storedMedia().at(-1)!.url)).arrayBuffer())).toEqual(Uint8Array.of(1, 2, 3));

  // Only the first deletion fails. `removeMedia` throws before it refreshes, so the list still
  // holds the first picture, the others and the added film: `others.length + 2`.
  control.fail({ status: 500 }, { action: 'delete', times: 1 });
  await expect(removeMedia(first!.id!)).rejects.toThrow();
  expect(storedMedia()).toHaveLength(others.length + 2);
  await removeMedia(first!.id!);
  expect(storedMedia().map(({ id }) => id)).not.toContain(first!.id);

  await control.goOffline();
  await expect(refreshMedia()).rejects.toThrow();
  expect(storedMedia()).toHaveLength(others.length + 1);
  await control.comeBack();

  await saveSettings({ secondary_screen_member_qrcode_url: 'https://example.com/cache_1.png' });
  control.openShop({ merchantId: '200002', phone: '13800000009', password: 'another1', name: '另一家' });
  // With the list request dropped, the empty list below cannot be the new merchant's answer; it
  // must come from discarding what the former one left.
  control.fail('drop', { action: 'list', path: 'secondary-screen-api.php' });
  expect(await shared(AuthService).loginWithPhone('13800000009', 'another1')).toMatchObject({ success: true });
  await display.begin();
  expect([storedMedia(), setting('secondary_screen_member_qrcode_url')]).toEqual([[], '']);
});

test('the pole shows what is due, then the change for a while, and nothing after a sale on credit; a trader’s also what is weighed', async () => {
  const { products, service } = await openTill();
  let bytes = '';
  let isPluggedIn = true;
  let isOpen = false;
  const write = async ({ data }: { data: Uint8Array }): Promise<void> => {
    // A port that was closed fails just like a missing plug, and only `open` makes it writable
    // again, provided the plug is in.
    if (!isPluggedIn || !isOpen) throw new Error('unplugged');
    bytes += String.fromCharCode(...data).replaceAll('\x1B', '^');
  };
  platform.serial = { ...platform.serial, open: async () => (isOpen = isPluggedIn), write, close: async () => undefined };
  // Observable, so that setting the weight later is noticed by whoever follows it.
  const scale = observable({ weight: 0 });
  registerShared(TillScale, scale as unknown as TillScale);
  /** The light and the number of the last figure. */
  const figure = (): string | undefined => /\^s\d\^QA[\d.]+\r$/.exec(bytes)?.[0];
  await saveSettings({ led_display_enabled: true });
  shared(PoleDisplay).begin();
  service.change('addProduct', (sale) => ({ ...sale, lines: addPiece(sale.lines, products[0]!) }));
  const due = service.totals.due / 100;
  // Polled, because the bytes are written some time after the sale has changed.
  await expect.poll(figure).toBe(`^s2^QA${due.toFixed(2)}\r`);
  await service.save();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  await settleSale(service.sale, [cash(due + 3)]);
  await expect.poll(figure).toBe('^s4^QA3.00\r');
  // The change stays for 5000 ms: still there after 4900, gone with the last 100.
  vi.advanceTimersByTime(4900);
  expect(figure()).toBe('^s4^QA3.00\r');
  vi.advanceTimersByTime(100);
  await expect.poll(() => bytes.endsWith('^s0\x0C')).toBe(true);
  service.change('addProduct', (sale) => ({ ...sale, lines: addPiece(sale.lines, products[0]!) }));
  await expect.poll(figure).toBe(`^s2^QA${due.toFixed(2)}\r`);
  await settleSale(service.sale, [{ ...cash(due), method: 'credit' }]);
  await expect.poll(() => bytes.endsWith('^s0\x0C')).toBe(true);
  expect(bytes).not.toContain('^s3');

  scale.weight = 0.75;
  await saveSettings({ ai_scale_unit_jin: true });
  await platform.preferences.setBool('last_mode_wholesale', true);
  // 0.75 kg is 1.5 jin, written with three decimals where money has two.
  await expect.poll(figure).toBe('^s1^QA1.500\r');

  await saveSettings({ led_display_protocol: '纯文本' });
  bytes = '';
  await shared(LedDisplayService).showTotal(1.5);
  expect(bytes).toBe('\x0C1.50\r');

  const pole = shared(LedDisplayService);
  const log = vi.spyOn(console, 'log');
  isPluggedIn = false;
  expect([await pole.showTotal(2), await pole.showTotal(3)]).toEqual([false, false]);
  isPluggedIn = true;
  expect(await pole.showTotal(4)).toBe(true);
  expect(bytes.endsWith('\x0C4.00\r')).toBe(true);
  // Two failed writes in a row leave one line in the log, so an unplugged pole does not fill it
  // with every total.
  expect(log.mock.calls.filter(([line]) => String(line).includes('客显屏'))).toHaveLength(1);

  // The port is lost while the plug is in. The call still has to answer true, which takes opening
  // the port again and repeating the write within it.
  isOpen = false;
  expect(await pole.showTotal(5)).toBe(true);
  expect(bytes.endsWith('\x0C5.00\r')).toBe(true);
});

test('a till whose customer window stays shut asks nobody whether it may see other screens', async () => {
  await openShop();
  await saveSettings({ secondary_screen_enabled: true });
  vi.stubGlobal('navigator', { permissions: { query: async () => ({ state: 'prompt' }) } });
  // The browser's question stands there until somebody answers it.
  vi.stubGlobal('getScreenDetails', () => new Promise(() => undefined));
  onTestFinished(() => void vi.unstubAllGlobals());
  // Were the screens asked for in spite of the `prompt` state, waiting for them would never end
  // and the test would time out.
  await shared(SecondaryScreenService).begin();
  await shared(SecondaryScreenService).close();
});
