/*
 * Checks that a missing right holds whichever way a cashier comes to an action. The till is
 * started, the permission service is replaced by one that refuses every right asked through
 * hasPosPermission, and then two actions of other screens are called directly, with no button in
 * between.
 */
import { expect, test } from 'vitest';
import { startTill } from '../../../test/till';
import { platform } from '../../platform';
import { printsReceipts } from '../../services/printing/after-sale';
import { PermissionService } from '../../services/session/permission-service';
import { registerShared } from '../../utils/registry';
import { navigator } from '../../widgets/shell/layers/navigator';
import { KeyboardTillState } from '../keyboard-till/keyboard-till-state';
import { switchReceipts } from '../keyboard-till/order-actions';
import { openStation } from '../prepack/label-mode';

test('what a cashier may not do at one till, no other till does for them', async () => {
  await startTill();
  await platform.preferences.setBool('label_print_mode', true);
  registerShared(PermissionService, { hasPosPermission: () => false } as unknown as PermissionService);
  const before = printsReceipts();
  await switchReceipts(new KeyboardTillState());
  await openStation();
  // Both results are compared at once: the receipt setting still has its earlier value, whatever
  // that was, and no layer has been opened.
  expect([printsReceipts(), navigator().layers]).toEqual([before, []]);
});
