/*
 * Lists the extra actions of the top bar, which draws a button for each entry and calls its run on
 * a tap. The code of a dialog is imported only at that moment, so it adds nothing to the loading
 * of the bar.
 */
import type { ReactNode } from 'react';
import { S } from '../../l10n/localization-service';
import { type IconProps, SpeakerIcon, ToolIcon } from '../../widgets/shell/icons';
import { ask } from '../../widgets/shell/layers/navigator';

export interface QuickAction {
  name: string;
  /**
   * A function rather than a text, so that the label is looked up anew at each drawing and not
   * fixed in the language that was set when the list was built.
   */
  label: () => string;
  Icon: (props: IconProps) => ReactNode;
  color: string;
  run: () => Promise<unknown>;
}

/** What the top bar offers on every page, beside the label printing switch. */
export const quickActions: readonly QuickAction[] = [
  {
    name: 'maintenance',
    label: () => S('shell.maintenance'),
    Icon: ToolIcon,
    color: '#EF6C00',
    run: async () => ask((await import('../../widgets/maintenance/maintenance-tools-dialog')).MaintenanceToolsDialog, {}),
  },
  {
    name: 'announcements',
    label: () => S('nav.promo_broadcast'),
    Icon: SpeakerIcon,
    color: '#7B3FA0',
    run: async () => ask((await import('../../widgets/voice/promo-broadcast-dialog')).PromoBroadcastDialog, {}),
  },
];
