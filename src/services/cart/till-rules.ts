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
}

/** All that differs between the tills. */
export const tillRules: Readonly<Record<Till, TillRules>> = {
  touch: { prices: 'retail', memberPrices: true, promotions: 'lines', gifts: true, newGoods: 'barcodes', membersByNumber: true },
  keyboard: { prices: 'retail', memberPrices: true, promotions: 'lines', gifts: false, newGoods: 'any', membersByNumber: false },
  wholesale: { prices: 'wholesale', memberPrices: false, promotions: 'order', gifts: false, newGoods: 'barcodes', membersByNumber: false },
};
