export type Fields = Record<string, unknown>;

export interface Row extends Fields {
  id: number;
}

/** What the server keeps of each shop, named as the till names its tables. */
export type ShopRecords =
  | 'balance_details'
  | 'coupon_templates'
  | 'coupons'
  | 'deleted_products'
  | 'group_coupons'
  | 'group_mappings'
  | 'group_records'
  | 'group_settings'
  | 'display_media'
  | 'display_settings'
  | 'employees'
  | 'inventory_checks'
  | 'inventory_losses'
  | 'loss_alerts'
  | 'loss_summaries'
  | 'member_coupons'
  | 'member_faces'
  | 'member_gift_claim_records'
  | 'member_levels'
  | 'member_points_records'
  | 'member_points_settings'
  | 'member_recharge_config'
  | 'member_recharge_records'
  | 'member_settings'
  | 'member_times_card_config'
  | 'member_times_cards'
  | 'member_transactions'
  | 'members'
  | 'miniprogram_orders'
  | 'notices'
  | 'orders'
  | 'own_barcodes'
  | 'plu_reservations'
  | 'print_templates'
  | 'product_batches'
  | 'product_categories'
  | 'product_units'
  | 'products'
  | 'promotions'
  | 'purchase_inbounds'
  | 'purchase_returns'
  | 'refunds'
  | 'scale_stations'
  | 'shift_records'
  | 'stock_changes'
  | 'stock_records'
  | 'suppliers'
  | 'times_card_consumption'
  | 'wholesale_orders'
  | 'wholesale_returns'
  | 'wholesalers'
  /** Answers to requests that may come again. */
  | 'answers';

/** What belongs to no shop. */
export type ServerRecords = 'merchants' | 'sessions' | 'devices' | 'barcode_library' | 'pictures' | 'payment_accounts' | 'payment_trades' | 'payment_refunds' | 'scale_goods' | 'shelf_labels' | 'stored_files';

type Index = Map<string, Set<number>>;

interface Keeper {
  keep(row: Row): void;
  remove(id: number): void;
}

/** The records of one kind. The server gives the ids. (Spreading such wide rows takes five times as long as assigning them.) */
export class Records {
  private readonly rows = new Map<number, Row>();
  private readonly indexes = new Map<string, Index>();
  private lastId = 0;

  constructor(
    private readonly keeper: Keeper | undefined,
    private readonly now: () => unknown,
  ) {}

  get size(): number {
    return this.rows.size;
  }

  /** That of the next record: none is given twice. */
  get nextId(): number {
    return this.lastId + 1;
  }

  all(): Row[] {
    return [...this.rows.values()];
  }

  get(id: unknown): Row | undefined {
    return this.rows.get(Number(id));
  }

  /** A record with all of these values; a number and its text are the same. */
  find(values: Fields): Row | undefined {
    const [[name, value], ...others] = Object.entries(values) as [[string, unknown], ...[string, unknown][]];
    for (const id of this.indexOf(name).get(String(value)) ?? []) {
      const row = this.rows.get(id)!;
      if (others.every(([name, value]) => String(row[name]) === String(value))) return row;
    }
    return undefined;
  }

  add(fields: Fields): Row {
    const now = this.now();
    return this.store(Object.assign({ created_at: now }, fields, { updated_at: now, id: ++this.lastId }));
  }

  /** Sets these fields and leaves the others. */
  change(row: Row, fields: Fields): Row {
    return this.store(Object.assign({}, row, fields, { updated_at: this.now(), id: row.id }));
  }

  remove(row: Row): void {
    this.unlist(row.id);
    this.rows.delete(row.id);
    this.keeper?.remove(row.id);
  }

  /** Takes back what an earlier run kept. */
  restore(row: Row): void {
    this.enlist(row);
    this.lastId = Math.max(this.lastId, row.id);
  }

  private store(row: Row): Row {
    this.unlist(row.id);
    this.enlist(row);
    this.keeper?.keep(row);
    return row;
  }

  private enlist(row: Row): void {
    this.rows.set(row.id, row);
    for (const [name, index] of this.indexes) list(index, name, row);
  }

  private unlist(id: number): void {
    const row = this.rows.get(id);
    if (row) for (const [name, index] of this.indexes) index.get(String(row[name]))?.delete(id);
  }

  /** The ids by the values of a field; made when it is first asked for. */
  private indexOf(name: string): Index {
    const known = this.indexes.get(name);
    if (known) return known;
    const index: Index = new Map();
    for (const row of this.rows.values()) list(index, name, row);
    this.indexes.set(name, index);
    return index;
  }
}

function list(index: Index, name: string, row: Row): void {
  const value = String(row[name]);
  const ids = index.get(value);
  if (ids) ids.add(row.id);
  else index.set(value, new Set([row.id]));
}
