import type { TextKey } from '../l10n/text-keys';

/** What the server can allow an employee at the till: the actions of each module. A code names both: "orders.refund". */
export interface PosRights {
  cashier: 'process_sale' | 'member_sale' | 'temp_product' | 'print_receipt' | 'hold_order' | 'recall_order' | 'round_off' | 'price_change' | 'discount';
  orders: 'view_detail' | 'refund' | 'print';
  products: 'add' | 'edit' | 'delete' | 'category' | 'import_export';
  members: 'add' | 'edit' | 'delete' | 'recharge' | 'points';
  marketing: 'add' | 'edit' | 'delete';
  inventory: 'view' | 'stocktake' | 'loss';
  purchase: 'inbound' | 'return';
  supplier: 'manage' | 'bills';
  wholesale: 'order' | 'return' | 'customer' | 'receivables';
  statistics: 'current_shift' | 'today' | 'business' | 'shift_records' | 'member_consume' | 'refund_gift' | 'category' | 'product' | 'profit';
  settings: 'printer' | 'price_tag' | 'receipt' | 'barcode_scale' | 'ai_recognition' | 'secondary_screen' | 'douyin' | 'mode' | 'other' | 'system' | 'member_level';
}

export type PosModule = keyof PosRights;

/** A module and one of its actions. */
export type PosRight = { [Module in PosModule]: readonly [module: Module, action: PosRights[Module]] }[PosModule];

/** A right, and how it is called where somebody lacks it. */
export interface NamedRight {
  right: PosRight;
  name: TextKey;
}
