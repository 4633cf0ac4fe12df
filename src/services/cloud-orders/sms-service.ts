import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { StorageService } from '../session/storage-service';
import { callServer } from '../sync/server-client';

interface MoneyNotice {
  phone: string;
  shopName: string;
  /** Yuan, as all amounts here. */
  amount: number;
  balance: number;
}

/** Has the server tell members by text message what became of their money. Each answers whether it was sent; a lost one is lost. */
export class SmsService {
  sendConsumeNotify({ phone, shopName, amount, balance }: MoneyNotice): Promise<boolean> {
    return this.send('consume', phone, { shop_name: shopName, amount: Money.format(amount), balance: Money.format(balance) });
  }

  sendRechargeNotify({ phone, shopName, amount, balance }: MoneyNotice): Promise<boolean> {
    return this.send('recharge', phone, { shop_name: shopName, amount: Money.format(amount), balance: Money.format(balance) });
  }

  sendRechargeGiftNotify({ phone, shopName, amount, balance, memberName, gift }: MoneyNotice & { memberName: string; gift: number }): Promise<boolean> {
    return this.send('recharge_gift', phone, { member_name: memberName, card_no: '', shop_name: shopName, amount: Money.format(amount), gift: Money.format(gift), balance: Money.format(balance) });
  }

  /** One use was taken off a times card. */
  sendTimesCardNotify(cardName: string, phone: string, remaining: number): Promise<boolean> {
    return this.send('times_card', phone, { card_name: cardName, times_used: '1', remaining_times: String(remaining) });
  }

  private async send(type: string, phone: string, params: Readonly<Record<string, string>>): Promise<boolean> {
    const merchant_id = await shared(StorageService).getMerchantId().catch(() => null);
    if (phone.length < 11 || !merchant_id) return false;
    const { verdict } = await callServer({ method: 'POST', path: '/api/sms/send.php', body: { merchant_id, phone, type, params }, timeouts: { receive: 10_000 }, keepsLogin: true });
    return verdict === 'accepted';
  }
}
