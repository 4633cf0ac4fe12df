/*
 * Holds the table of settings sections and picks from it those the current user may open. A row
 * joins a right, a button text and a loader, so the settings screen can draw buttons and content
 * without knowing any section. The loaders import their modules dynamically, so the code of a
 * section is fetched when it is first needed.
 */
import type { TextKey } from '../../l10n/text-keys';
import type { PosRights } from '../../models/pos-rights';
import { PermissionService } from '../../services/session/permission-service';
import { shared } from '../../utils/registry';
import type { LoadView } from '../shell/lazy-view';

/**
 * The key must be unique in the table: besides being the right, it is what the settings screen
 * remembers as chosen and uses as the React key.
 */
interface Section {
  /** Also the right that opens it. */
  key: PosRights['settings'];
  /**
   * A key and not a text, because the table is built once, when the module loads, and the text is
   * looked up at each drawing.
   */
  label: TextKey;
  /**
   * LazyView remembers fetched code by the identity of this function. It has to be created once,
   * as in the table, and not anew at each render.
   */
  load: LoadView;
  /** Also for whoever may open the settings at all. */
  isForAll?: boolean;
}

/** In the order of their buttons. */
const sections: readonly Section[] = [
  { key: 'printer', label: 'settings.tab_printer', load: async () => (await import('../../widgets/printing/printer-settings-widget')).PrinterSettingsWidget },
  { key: 'price_tag', label: 'settings.tab_price_tag', load: async () => (await import('../../widgets/labels/label-template-screen')).LabelTemplateScreen },
  { key: 'receipt', label: 'settings.tab_receipt', load: async () => (await import('../printing/receipt-template-screen')).ReceiptTemplateScreen },
  { key: 'barcode_scale', label: 'settings.tab_barcode_scale', load: async () => (await import('../../widgets/label-scales/barcode-scale-settings-widget')).BarcodeScaleSettingsWidget },
  { key: 'ai_recognition', label: 'settings.tab_ai', load: async () => (await import('./card-sections')).RecognitionSection },
  { key: 'secondary_screen', label: 'settings.tab_secondary_screen', load: async () => (await import('./card-sections')).CustomerDisplaySection },
  { key: 'douyin', label: 'settings.tab_douyin', isForAll: true, load: async () => (await import('../../widgets/cloud-orders/douyin-settings-widget')).DouyinSettingsWidget },
  { key: 'mode', label: 'settings.tab_mode', load: async () => (await import('./card-sections')).ModeSection },
  { key: 'other', label: 'settings.tab_other', load: async () => (await import('./card-sections')).DevicesSection },
  { key: 'system', label: 'settings.tab_system', load: async () => (await import('./card-sections')).SystemSection },
  { key: 'member_level', label: 'member_management.member_level', load: async () => (await import('../../widgets/members/terms/member-level-management-panel')).MemberLevelManagementPanel },
];

/**
 * Keeps the order of the table and may return an empty list. Somebody with access to the settings
 * module but without a right to a single section gets just 'douyin'; somebody with the right
 * 'printer' gets that section even without module access.
 */
export function visibleSections(): Section[] {
  const permissions = shared(PermissionService);
  return sections.filter(({ key, isForAll }) => permissions.hasPosPermission('settings', key) || (isForAll && permissions.hasModuleAccess('settings')));
}
