import type { TextKey } from '../../l10n/text-keys';
import { PermissionService } from '../../services/session/permission-service';
import { shared } from '../../utils/registry';
import type { LoadView } from '../shell/lazy-view';

interface Section {
  key: string;
  label: TextKey;
  load: LoadView;
  /** Also for whoever may open the settings at all. */
  isForAll?: boolean;
}

/** In the order of their buttons. */
const sections: readonly Section[] = [
  { key: 'receipt', label: 'settings.tab_receipt', load: async () => (await import('../printing/receipt-template-screen')).ReceiptTemplateScreen },
];

export function visibleSections(): Section[] {
  const permissions = shared(PermissionService);
  return sections.filter(({ key, isForAll }) => permissions.hasPosPermission('settings', key) || (isForAll && permissions.hasModuleAccess('settings')));
}
