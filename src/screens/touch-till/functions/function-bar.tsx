/*
 * Draws a bar of four buttons for member, temporary item, cash drawer and the menu with the rest.
 * Two of them reuse the definitions and the runner of the function buttons, so their rights and
 * effects stay the same in both places. The member button checks its right here and calls the
 * member function directly.
 */
import { observer } from 'mobx-react-lite';
import type { CSSProperties, ReactNode } from 'react';
import { S } from '../../../l10n/localization-service';
import type { TextKey } from '../../../l10n/text-keys';
import { SaleService } from '../../../services/cart/sale-service';
import { PermissionService } from '../../../services/session/permission-service';
import { shared } from '../../../utils/registry';
import { addMemberToSale } from '../../../widgets/members/choose-member';
import { type IconProps, UserIcon } from '../../../widgets/shell/icons';
import { DrawerIcon, MoreIcon, TemporaryIcon } from '../icons';
import styles from './function-bar.module.css';
import { mayRun, runFunction } from './function-actions';
import { chooseFunction } from './function-menu';
import { allButtons } from './function-buttons';

/**
 * The id has to exist in allButtons. The assertion only quiets the type check: a missing one would
 * be undefined, and mayRun would throw on it while the bar is being drawn.
 */
const buttonOf = (id: string) => allButtons.find((button) => button.id === id)!;
const temporary = buttonOf('3');
const drawer = buttonOf('5');

interface BarButton {
  /**
   * Also serves as the React key, so no two buttons may share a label.
   */
  label: TextKey;
  Icon: (props: IconProps) => ReactNode;
  color: string;
  /**
   * A function instead of a value, because the list below is built once when the module loads.
   * Called during rendering, it reads the rights as they are then.
   */
  isAllowed: () => boolean;
  run: () => unknown;
}

/**
 * The order here is the order on the screen. The services are fetched inside the arrow functions,
 * so loading this module does not ask the registry for them.
 */
const buttons: readonly BarButton[] = [
  { label: 'member.title', Icon: UserIcon, color: 'var(--primary-dark)', isAllowed: () => shared(PermissionService).hasPosPermission('cashier', 'member_sale'), run: () => addMemberToSale(shared(SaleService)) },
  { label: 'cashier.func_btn.temp_short', Icon: TemporaryIcon, color: 'var(--success)', isAllowed: () => mayRun(temporary), run: () => runFunction(temporary) },
  { label: 'cashier.func_btn.cash_drawer', Icon: DrawerIcon, color: 'var(--trade)', isAllowed: () => mayRun(drawer), run: () => runFunction(drawer) },
  { label: 'cashier.more', Icon: MoreIcon, color: 'var(--ink-soft)', isAllowed: () => true, run: chooseFunction },
];

/** Stands for the function column where the screen is held upright: always these four. */
export const FunctionBar = observer(function FunctionBar() {
  // The right only sets data-allowed. A tap runs the button all the same, and for the two taken
  // from the function list runFunction then names the missing right.
  return (
    <nav className={styles.bar}>
      {buttons.map(({ label, Icon, color, isAllowed, run }) => (
        <button type="button" key={label} style={{ '--color': color } as CSSProperties} data-allowed={isAllowed()} onClick={() => void run()}>
          <Icon size={24} />
          {S(label)}
        </button>
      ))}
    </nav>
  );
});
