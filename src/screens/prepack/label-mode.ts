import { platform } from '../../platform';
import { PermissionService } from '../../services/session/permission-service';
import { SettingsService } from '../../services/shell/settings-service';
import { shared } from '../../utils/registry';
import { tillMessages } from '../../widgets/cart/till-messages';
import { ask } from '../../widgets/shell/layers/navigator';

/** A till that was given to weighing and labelling packs begins with their station, over the touch till. */
export async function openStation(): Promise<void> {
  if (!platform.preferences.getBool('label_print_mode') || shared(SettingsService).operationMode !== 'touch') return;
  if (!shared(PermissionService).hasPosPermission('cashier', 'process_sale')) return tillMessages.noPermission('rights.sell');
  await ask((await import('./ai-recognition-scale-dialog')).AiRecognitionScaleDialog, {}, { dismissible: false });
}
