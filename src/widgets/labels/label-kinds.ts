import type { TextKey } from '../../l10n/text-keys';
import type { LabelTemplateType } from '../../models/label-template-preset';
import { CartIcon, QrCodeIcon, TagIcon } from './icons';

/** What labels are for, in the order in which they are listed. */
export const labelKinds: readonly { type: Exclude<LabelTemplateType, 'custom'>; title: TextKey; Icon: typeof TagIcon }[] = [
  { type: 'productLabel', title: 'label_editor.product_label', Icon: QrCodeIcon },
  { type: 'shelfTag', title: 'label_editor.shelf_tag', Icon: TagIcon },
  { type: 'onlineOrder', title: 'label_editor.online_order', Icon: CartIcon },
];
