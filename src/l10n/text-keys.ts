import type cart from '../../assets/texts/cart.json';
import type checkout from '../../assets/texts/checkout.json';
import type common from '../../assets/texts/common.json';
import type database from '../../assets/texts/database.json';
import type keyboardTill from '../../assets/texts/keyboard-till.json';
import type logs from '../../assets/texts/logs.json';
import type members from '../../assets/texts/members.json';
import type orders from '../../assets/texts/orders.json';
import type payments from '../../assets/texts/payments.json';
import type printing from '../../assets/texts/printing.json';
import type products from '../../assets/texts/products.json';
import type promotions from '../../assets/texts/promotions.json';
import type session from '../../assets/texts/session.json';
import type settings from '../../assets/texts/settings.json';
import type shell from '../../assets/texts/shell.json';
import type statistics from '../../assets/texts/statistics.json';
import type sync from '../../assets/texts/sync.json';
import type touchTill from '../../assets/texts/touch-till.json';

/** Every text of the till, by its key. A new file of texts is named here, so that the compiler knows its keys. */
export type TextKey = keyof typeof cart | keyof typeof checkout | keyof typeof common | keyof typeof database | keyof typeof keyboardTill | keyof typeof logs | keyof typeof members | keyof typeof orders | keyof typeof payments | keyof typeof printing | keyof typeof products | keyof typeof promotions | keyof typeof session | keyof typeof settings | keyof typeof shell | keyof typeof statistics | keyof typeof sync | keyof typeof touchTill;
