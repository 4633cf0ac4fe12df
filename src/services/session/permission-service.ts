/*
 * Answers whether the person logged in may use a right or open a module. The getters name single
 * rights and lead through hasPosPermission or hasNewSensitivePermission to one private check, as
 * hasModuleAccess does too. That check reads the current login from AuthService, settles the cases
 * that need no look at the codes, and otherwise puts the caller's question to the employee's
 * record.
 */
import type { PosModule, PosRight, PosRights } from '../../models/pos-rights';
import type { PermissionModel } from '../../models/user-model';
import { shared } from '../../utils/registry';
import { AuthService } from './auth-service';

/** Pages that open to whoever may use any of several modules. */
const modulesOf: Partial<Record<PosModule, readonly PosModule[]>> = { inventory: ['inventory', 'wholesale', 'purchase', 'supplier'] };

/**
 * The one place that tells whether whoever works at the till may do something. Only employees are limited: the
 * owner may do everything. Asked anew each time, never remembered.
 */
export class PermissionService {
  /**
   * Module and action are passed on together as one tuple, so the type ties each action to its
   * module.
   */
  hasPosPermission(...right: PosRight): boolean {
    return this.allows((record) => record.hasPosPermission(...right));
  }

  /** Rights over money that came with the second version of the codes: older records grant them. */
  hasNewSensitivePermission(action: PosRights['cashier']): boolean {
    // A record of version 1 grants the discount without a look at its codes, while one of version
    // 2 must hold the cashier code for it. An employee with no record at all is granted these
    // rights too, though the same employee is refused the ordinary ones.
    return this.allows((record) => record.schemaVersion < 2 || record.hasPosPermission('cashier', action), { withoutRecord: true });
  }

  hasModuleAccess(module: PosModule): boolean {
    // One module of the group is enough: an employee with nothing but purchase codes still opens
    // inventory. A module without an entry in modulesOf stands for itself.
    return this.allows((record) => (modulesOf[module] ?? [module]).some((name) => record.hasModuleAccess(name)));
  }

  get canRoundOff(): boolean {
    return this.hasNewSensitivePermission('round_off');
  }

  get canOrderPriceChange(): boolean {
    return this.hasNewSensitivePermission('price_change');
  }

  get canOrderDiscount(): boolean {
    return this.hasNewSensitivePermission('discount');
  }

  get canHoldOrder(): boolean {
    return this.hasPosPermission('cashier', 'hold_order');
  }

  get canRecallOrder(): boolean {
    return this.hasPosPermission('cashier', 'recall_order');
  }

  get canPrintOrder(): boolean {
    return this.hasPosPermission('orders', 'print');
  }

  get canRefund(): boolean {
    return this.hasPosPermission('orders', 'refund');
  }

  get canViewOrderDetail(): boolean {
    return this.hasPosPermission('orders', 'view_detail');
  }

  get canAddProduct(): boolean {
    return this.hasPosPermission('products', 'add');
  }

  get canEditProduct(): boolean {
    return this.hasPosPermission('products', 'edit');
  }

  get canDeleteProduct(): boolean {
    return this.hasPosPermission('products', 'delete');
  }

  get canManageCategory(): boolean {
    return this.hasPosPermission('products', 'category');
  }

  get canImportExportProducts(): boolean {
    return this.hasPosPermission('products', 'import_export');
  }

  get canAddMember(): boolean {
    return this.hasPosPermission('members', 'add');
  }

  get canEditMember(): boolean {
    return this.hasPosPermission('members', 'edit');
  }

  get canDeleteMember(): boolean {
    return this.hasPosPermission('members', 'delete');
  }

  get canRechargeMember(): boolean {
    return this.hasPosPermission('members', 'recharge');
  }

  get canManagePoints(): boolean {
    return this.hasPosPermission('members', 'points');
  }

  get canAddMarketing(): boolean {
    return this.hasPosPermission('marketing', 'add');
  }

  get canEditMarketing(): boolean {
    return this.hasPosPermission('marketing', 'edit');
  }

  get canDeleteMarketing(): boolean {
    return this.hasPosPermission('marketing', 'delete');
  }

  get canStocktake(): boolean {
    return this.hasPosPermission('inventory', 'stocktake');
  }

  get canInventoryLoss(): boolean {
    return this.hasPosPermission('inventory', 'loss');
  }

  get canPurchaseInbound(): boolean {
    return this.hasPosPermission('purchase', 'inbound');
  }

  get canPurchaseReturn(): boolean {
    return this.hasPosPermission('purchase', 'return');
  }

  get canManageSupplier(): boolean {
    return this.hasPosPermission('supplier', 'manage');
  }

  get canManageCustomer(): boolean {
    return this.hasPosPermission('wholesale', 'customer');
  }

  get canWholesaleOrder(): boolean {
    return this.hasPosPermission('wholesale', 'order');
  }

  get canWholesaleReturn(): boolean {
    return this.hasPosPermission('wholesale', 'return');
  }

  private allows(asked: (record: PermissionModel) => boolean, { withoutRecord = false } = {}): boolean {
    // Looked up at each question, so a new login or changed permissions count from the next call
    // on.
    const { userType, currentUser } = shared(AuthService);
    // This also lets through a userType of null, when nobody is logged in.
    if (userType !== 'employee') return true;
    const record = currentUser?.permissions;
    if (!record) return withoutRecord;
    // An empty list of codes means no limits, so the question is put only to records with at least
    // one code. PermissionModel must therefore not turn codes it cannot read into an empty list,
    // or a damaged record would grant everything.
    return record.pos.length === 0 || asked(record);
  }
}
