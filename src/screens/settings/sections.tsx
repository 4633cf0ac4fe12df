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
  { key: 'printer', label: 'settings.tab_printer', load: async () => (await import('../../widgets/printing/printer-settings-widget')).PrinterSettingsWidget },
  { key: 'receipt', label: 'settings.tab_receipt', load: async () => (await import('../printing/receipt-template-screen')).ReceiptTemplateScreen },
  { key: 'ai_recognition', label: 'settings.tab_ai', load: async () => (await import('./card-sections')).RecognitionSection },
  { key: 'douyin', label: 'settings.tab_douyin', isForAll: true, load: async () => (await import('../../widgets/cloud-orders/douyin-settings-widget')).DouyinSettingsWidget },
  { key: 'mode', label: 'settings.tab_mode', load: async () => (await import('./card-sections')).ModeSection },
  { key: 'other', label: 'settings.tab_other', load: async () => (await import('./card-sections')).DevicesSection },
  { key: 'system', label: 'settings.tab_system', load: async () => (await import('./card-sections')).SystemSection },
  { key: 'member_level', label: 'member_management.member_level', load: async () => (await import('../../widgets/members/terms/member-level-management-panel')).MemberLevelManagementPanel },
];

export function visibleSections(): Section[] {
  const permissions = shared(PermissionService);
  return sections.filter(({ key, isForAll }) => permissions.hasPosPermission('settings', key) || (isForAll && permissions.hasModuleAccess('settings')));
}
