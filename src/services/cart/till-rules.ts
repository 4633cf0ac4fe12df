import type { Product } from '../../models/product';
import type { Till } from '../../models/sale';

interface TillRules {
  /** Whether a cashier needs rights of their own for what is done to a sale. Elsewhere it is up to whoever may open the till. */
  asksRights: boolean;
  /** The price of a product before members and activities. */
  prices: 'retail' | 'wholesale';
  memberPrices: boolean;
  /** Where the discounts of activities show: in the lines, or in one sum under them. */
  promotions: 'lines' | 'order';
  /** Whether activities put gifts into the cart. */
  gifts: boolean;
  /** Whether the shop's standing choice rounds what is due. */
  standingRounding: boolean;
  /** Whether a sale earns its member points. */
  points: boolean;
  /** Whether small change can go to the member's card. */
  changeToCard: boolean;
  /** In cents: more change than this is a slip of the finger. Traders pay with bundles of notes. */
  mostChange: number;
  /** Which codes that nobody knows can be those of new goods. */
  newGoods: 'barcodes' | 'any' | 'none';
  /** Whether a plain number can name a member, where the shop wants that. */
  membersByNumber: boolean;
  /** Whether up to four digits, typed or scanned, are a price. */
  typedPrices: boolean;
  /** Weighed goods whose barcode is scanned: they must be weighed, or count with what lies on the scale and else as one, or always count as one. */
  scannedWeight: 'needed' | 'taken' | 'none';
  /** Whether a customer's code pays at once; elsewhere the cashier sees the amount first. */
  paysByCode: boolean;
  /** Whether a member who shows a live code is offered to pay from the balance. */
  offersBalance: boolean;
  /** Whether one less leaves a part of a unit: 1.5 becomes 0.5. Elsewhere the line goes. */
  leavesParts: boolean;
  /** Whether goods that must not be oversold are refused once they are gone. Traders sell what is on its way. */
  asksStock: boolean;
  /** Whether a cleared cart is filled anew for the same customer. */
  keepsCustomer: boolean;
  /** Whether the line after a removed one is selected then; elsewhere the last one is. */
  selectsNext: boolean;
  /** Whether goods that are in no catalogue earn points. */
  pointsForTemporary: boolean;
  /** The drawer at the receipt printer's socket, whichever pin it hangs on, or the one that opens for cash. */
  drawer: 'receiptPrinter' | 'cash';
}

const retail = { asksRights: true, prices: 'retail', memberPrices: true, promotions: 'lines', standingRounding: true, points: true, changeToCard: true, mostChange: 10_000, asksStock: true, keepsCustomer: false } as const;
const trade = { asksRights: false, prices: 'wholesale', memberPrices: false, promotions: 'order', standingRounding: false, points: false, changeToCard: false, mostChange: Infinity, asksStock: false, keepsCustomer: true } as const;
const byTouch = { typedPrices: false, paysByCode: true, leavesParts: false, selectsNext: false, pointsForTemporary: true, drawer: 'cash' } as const;

/** All that differs between the tills. */
export const tillRules: Readonly<Record<Till, TillRules>> = {
  touch: { ...retail, ...byTouch, gifts: true, newGoods: 'barcodes', membersByNumber: true, scannedWeight: 'needed', offersBalance: false },
  keyboard: {
    ...retail,
    gifts: false,
    newGoods: 'any',
    membersByNumber: false,
    typedPrices: true,
    scannedWeight: 'none',
    paysByCode: false,
    offersBalance: true,
    leavesParts: true,
    selectsNext: true,
    pointsForTemporary: false,
    drawer: 'receiptPrinter',
  },
  wholesale: { ...trade, ...byTouch, gifts: false, newGoods: 'none', membersByNumber: false, scannedWeight: 'taken', offersBalance: true },
};

/** What a till charges for one unit, in yuan, before members and activities. Goods without a wholesale price cost traders as much as everybody. */
export const listPriceOf = (till: Till, { price, wholesalePrice }: Pick<Product, 'price' | 'wholesalePrice'>): number =>
  tillRules[till].prices === 'wholesale' && wholesalePrice && wholesalePrice > 0 ? wholesalePrice : price;
