/*
 * Maps an operation log code to the colour and icon it is shown with. `lookOf` takes a plain
 * string, looks it up in the `looks` table and falls back to a grey info icon, so a caller gets
 * something to draw even for a code the table lacks. The table holds icon components, not
 * elements, so whoever draws one chooses its props.
 */
import type { ComponentType } from 'react';
import type { OperationCode } from '../../models/operation-log';
import { CheckCircleIcon, type IconProps, InfoIcon, TrashIcon, UserIcon } from '../shell/icons';
import * as icons from './operation-icons';

interface OperationLook {
  color: string;
  Icon: ComponentType<IconProps>;
}

/**
 * The `Record` over `OperationCode` makes a missing entry a type error, so a new code has to be
 * given a look here before the program compiles.
 */
const looks: Readonly<Record<OperationCode, OperationLook>> = {
  price_change: { color: '#FF9800', Icon: icons.EditIcon },
  order_price_change: { color: '#FF9800', Icon: icons.EditIcon },
  order_discount: { color: '#9C27B0', Icon: icons.PercentIcon },
  round_off: { color: '#9C27B0', Icon: icons.MinusCircleIcon },
  refund: { color: '#F44336', Icon: icons.UndoIcon },
  item_delete: { color: '#EF5350', Icon: TrashIcon },
  cart_clear: { color: '#EF5350', Icon: icons.EmptyCartIcon },
  checkout: { color: '#4CAF50', Icon: CheckCircleIcon },
  suspend: { color: '#2196F3', Icon: icons.PauseCircleIcon },
  resume: { color: '#2196F3', Icon: icons.PlayCircleIcon },
  open_drawer: { color: '#009688', Icon: icons.DrawerIcon },
  member_recharge: { color: '#3F51B5', Icon: icons.WalletIcon },
  login: { color: '#00BCD4', Icon: icons.LoginIcon },
  logout: { color: '#607D8B', Icon: icons.LogoutIcon },
  product_add: { color: '#43A047', Icon: icons.AddBoxIcon },
  product_edit: { color: '#FFA000', Icon: icons.EditNoteIcon },
  product_delete: { color: '#E57373', Icon: TrashIcon },
  member_add: { color: '#1E88E5', Icon: icons.AddUserIcon },
  member_edit: { color: '#42A5F5', Icon: UserIcon },
  member_delete: { color: '#E57373', Icon: icons.RemoveUserIcon },
  member_level_change: { color: '#673AB7', Icon: icons.StarIcon },
  member_points_adjust: { color: '#F57C00', Icon: icons.StarCircleIcon },
  member_balance_adjust: { color: '#D81B60', Icon: icons.TuneIcon },
  product_batch_delete: { color: '#E57373', Icon: TrashIcon },
  sync_tasks_clear: { color: '#E57373', Icon: TrashIcon },
};

/**
 * The cast only satisfies the index type and checks nothing at run time; `??` is what catches a
 * code outside the table.
 */
export const lookOf = (code: string): OperationLook => looks[code as OperationCode] ?? { color: '#9E9E9E', Icon: InfoIcon };
