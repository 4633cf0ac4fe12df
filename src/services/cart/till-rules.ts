import type { Till } from '../../models/sale';

interface TillRules {
  /** The price of a product before members and activities. */
  prices: 'retail' | 'wholesale';
  memberPrices: boolean;
  /** Where the discounts of activities show: in the lines, or in one sum under them. */
  promotions: 'lines' | 'order';
  /** Whether activities put gifts into the cart. */
  gifts: boolean;
  /** Which codes that nobody knows can be those of new goods. */
  newGoods: 'barcodes' | 'any';
  /** Whether a plain number can name a member, where the shop wants that. */
  membersByNumber: boolean;
  /** Whether up to four digits, typed or scanned, are a price. */
  typedPrices: boolean;
  /** Whether weighed goods whose barcode is scanned are put on the scale; elsewhere they count as one. */
  weighsScanned: boolean;
  /** Whether a customer's code pays at once; elsewhere the cashier sees the amount first. */
  paysByCode: boolean;
  /** Whether a member who shows a live code is offered to pay from the balance. */
  offersBalance: boolean;
  /** Whether one less leaves a part of a unit: 1.5 becomes 0.5. Elsewhere the line goes. */
  leavesParts: boolean;
  /** Whether the line after a removed one is selected then; elsewhere the last one is. */
  selectsNext: boolean;
  /** Whether goods that are in no catalogue earn points. */
  pointsForTemporary: boolean;
  /** The drawer at the receipt printer's socket, whichever pin it hangs on, or the one that opens for cash. */
  drawer: 'receiptPrinter' | 'cash';
}

const retail = { prices: 'retail', memberPrices: true, promotions: 'lines' } as const;
const byTouch = { typedPrices: false, weighsScanned: true, paysByCode: true, offersBalance: false, leavesParts: false, selectsNext: false, pointsForTemporary: true, drawer: 'cash' } as const;

/** All that differs between the tills. */
export const tillRules: Readonly<Record<Till, TillRules>> = {
  touch: { ...retail, ...byTouch, gifts: true, newGoods: 'barcodes', membersByNumber: true },
  keyboard: {
    ...retail,
    gifts: false,
    newGoods: 'any',
    membersByNumber: false,
    typedPrices: true,
    weighsScanned: false,
    paysByCode: false,
    offersBalance: true,
    leavesParts: true,
    selectsNext: true,
    pointsForTemporary: false,
    drawer: 'receiptPrinter',
  },
  wholesale: { ...byTouch, prices: 'wholesale', memberPrices: false, promotions: 'order', gifts: false, newGoods: 'barcodes', membersByNumber: false },
};
