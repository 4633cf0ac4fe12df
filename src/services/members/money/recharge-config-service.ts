/*
 * Keeps a shop's recharge packages and the gifts that belong to them in two local tables. Reads of
 * the class go through orNone, which turns a failure into an empty list, while
 * readRechargePackages itself lets it through. Writes go through change, which asks for the right
 * to recharge and then runs everything in one transaction. There the package row comes first,
 * because saveGifts needs its id, and the gifts follow to the server as one list.
 */
import { currentId, database } from '../../../database/database-helper';
import { type Executor, places, type Values } from '../../../database/executor';
import { storeChange } from '../../../database/store-change';
import { S } from '../../../l10n/localization-service';
import { integer, readList } from '../../../models/read-json';
import { RechargeGiftProduct, RechargePackage } from '../../../models/recharge-package';
import { debugLog } from '../../../utils/debug-logger';
import { localTimeText } from '../../../utils/local-time';
import { shared } from '../../../utils/registry';
import { NotAllowed } from '../../session/not-allowed';
import { PermissionService } from '../../session/permission-service';

const table = 'member_recharge_config';
const giftTable = 'member_recharge_gift_products';

/** What can be said of a package; what is left out stays as it is. */
export type PackageChanges = Partial<Pick<RechargePackage, 'name' | 'rechargeAmount' | 'bonusAmount' | 'giftProducts'>>;

/** Those on offer, with their gifts. Throws where they cannot be read. */
export async function readRechargePackages(): Promise<RechargePackage[]> {
  // A package without a status counts as active, and the id decides between equal sort orders.
  const rows = await database().query(`SELECT * FROM ${table} WHERE COALESCE(status, 'active') IN ('active', '1') AND ${database().getMerchantIdWhereClause()} ORDER BY sort_order, id`, database().getMerchantIdWhereArgs());
  const gifts = await database().query(`SELECT * FROM ${giftTable} WHERE recharge_config_id IN (${places(rows)}) ORDER BY id`, rows.map(({ id }) => id!));
  return readList(rows, (row) => RechargePackage.fromJson({ ...row, gift_products: gifts.filter((gift) => gift.recharge_config_id === row.id) }), '储值套餐');
}

/** The shop's recharge packages. What cannot be read is answered with none; what cannot be changed throws. */
export class RechargeConfigService {
  getActiveRechargePackages(): Promise<RechargePackage[]> {
    // An empty list can mean a failed read as well as no packages; whoever must tell them apart
    // calls readRechargePackages.
    return orNone('获取启用的储值配置失败', readRechargePackages);
  }

  getGiftProducts(packageId: number): Promise<RechargeGiftProduct[]> {
    return orNone('获取储值赠品失败', async () => readList(await database().query(`SELECT * FROM ${giftTable} WHERE recharge_config_id = ? ORDER BY id`, [currentId(table, packageId)]), RechargeGiftProduct.fromJson, '储值赠品'));
  }

  /** Comes last in the list. Answers its number. */
  addRechargePackage({ giftProducts = [], ...changes }: PackageChanges): Promise<number> {
    return change('add recharge package', async (txn) => {
      // An empty table gives 0, so the first package gets 1; after a highest value of 4 the next
      // gets 5.
      const [row] = await txn.query<{ last: number }>(`SELECT COALESCE(MAX(sort_order), 0) AS last FROM ${table}`);
      const now = localTimeText();
      const values = { merchant_id: database().currentMerchantIdInt, ...columnsOf(changes), bonus_points: 0, sort_order: row!.last + 1, status: 'active', created_at: now, updated_at: now };
      const { id } = await storeChange(txn, table, 'INSERT', values);
      await saveGifts(txn, id, giftProducts);
      return id;
    });
  }

  updateRechargePackage(givenId: number, { giftProducts, ...changes }: PackageChanges): Promise<void> {
    return change('change recharge package', async (txn) => {
      const id = currentId(table, givenId);
      // Throws before any gift is touched, so no gifts are written for a package that is gone.
      if (!(await storeChange(txn, table, 'UPDATE', { id, ...columnsOf(changes), updated_at: localTimeText() }))) throw new Error(S('member_management.package_gone'));
      // Left out, the gifts stay as they are; an empty list removes them all.
      if (giftProducts) await saveGifts(txn, id, giftProducts);
    });
  }

  /** Its gifts stay: members have paid for them, and may not have fetched them yet. */
  deleteRechargePackage(givenId: number): Promise<void> {
    // The result is dropped, so unlike a change, deleting a package that is already gone raises no
    // error here.
    return change('delete recharge package', async (txn) => void (await storeChange(txn, table, 'DELETE', { id: currentId(table, givenId) })));
  }
}

function change<T>(what: string, work: (txn: Executor) => Promise<T>): Promise<T> {
  // The right is checked before the transaction opens, and a refusal arrives as a rejected
  // promise.
  return shared(PermissionService).canRechargeMember ? database().transaction(what, work) : Promise.reject(new NotAllowed('rights.recharge'));
}

function columnsOf({ name, rechargeAmount, bonusAmount }: PackageChanges): Values {
  const columns = { name, recharge_amount: rechargeAmount, bonus_amount: bonusAmount };
  // Only undefined is dropped: a bonus of 0 or an empty name is still written.
  return Object.fromEntries(Object.entries(columns).filter(([, value]) => value !== undefined));
}

/** What members have fetched refers to the row of a gift, so each product keeps its own. The server takes them as a list of the package. */
async function saveGifts(txn: Executor, packageId: number, gifts: readonly RechargeGiftProduct[]): Promise<void> {
  const stored = await txn.query(`SELECT * FROM ${giftTable} WHERE recharge_config_id = ? ORDER BY id`, [packageId]);
  const sent: Values[] = [];
  const now = localTimeText();
  for (const gift of gifts) {
    const productId = currentId('products', gift.productId);
    const place = stored.findIndex((row) => integer(row.product_id) === productId);
    // A matched row leaves the list, so a product given twice takes two rows. With stored products
    // 5, 5, 8 and gifts 5, 9, the first row is updated, 9 is inserted, and the second 5 and the 8
    // are left for deletion.
    const [known] = place < 0 ? [] : stored.splice(place, 1);
    const values = { product_id: productId, barcode: gift.barcode, product_name: gift.productName, quantity: gift.quantity, limit_type: gift.limitType, limit_quantity: gift.limitQuantity, valid_days: gift.validDays, status: 'active' };
    sent.push(values);
    if (known) await txn.update(giftTable, { ...values, updated_at: now }, 'id = ?', [known.id!]);
    else await txn.insert(giftTable, { ...values, merchant_id: database().currentMerchantIdInt, recharge_config_id: packageId, created_at: now, updated_at: now });
  }
  for (const { id } of stored) await txn.delete(giftTable, 'id = ?', [id!]);
  // Queued through the same transaction as the rows, and also when the list is empty, so that
  // removed gifts are reported too.
  await database().addToSyncQueue(table, packageId, 'UPDATE', { id: packageId, gift_products: sent }, { executor: txn });
}

async function orNone<T>(failure: string, read: () => Promise<T[]>): Promise<T[]> {
  try {
    // Without the await a rejected read would slip past the catch.
    return await read();
  } catch (error) {
    debugLog(`❌ ${failure}: ${String(error)}`);
    return [];
  }
}
