/*
 * Lets the user pick how the till is worked, one of the modes in a radio-like list. A click only
 * changes a copy held by the dialog, and OK hands that copy to the shared TillModeChoice and then
 * closes. Cancel closes without touching the choice, so the login screen keeps the mode it had.
 */
import { Button } from '@mantine/core';
import { type ComponentType, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { DialogFrame } from '../../widgets/shell/layers/dialog-frame';
import { CheckIcon, ShopIcon, TuneIcon, type IconProps } from '../../widgets/shell/icons';
import type { DialogProps } from '../../widgets/shell/layers/navigator';
import { KeyboardIcon, KitchenIcon, LabelIcon, RestaurantIcon, TouchIcon } from './icons';
import styles from './mode-dialog.module.css';
import { type TillMode, type TillModeChoice, tillModeTitles } from './operation-mode';

interface Look {
  Icon: ComponentType<IconProps>;
  /**
   * Must be a six-digit hex colour: the list appends 17 to it as an alpha byte, so #4a7fc1 becomes
   * the faint tint #4a7fc117, about 9 % opaque.
   */
  color: string;
  /**
   * A function, so that the text is looked up when the dialog renders and not when the module
   * loads.
   */
  description: () => string;
}

/**
 * The order of the keys is the order on screen. The Record type makes a new TillMode without an
 * entry here a compile error.
 */
const looks: Readonly<Record<TillMode, Look>> = {
  touch: { Icon: TouchIcon, color: '#4a7fc1', description: () => S('settings.mode_touch_desc') },
  keyboard: { Icon: KeyboardIcon, color: '#2e8b3a', description: () => S('settings.mode_keyboard_desc') },
  wholesale: { Icon: ShopIcon, color: '#e07b00', description: () => S('settings.mode_wholesale_desc') },
  label_print: { Icon: LabelIcon, color: '#7b4fc9', description: () => S('settings.mode_label_print_desc') },
  catering: { Icon: RestaurantIcon, color: '#d6336c', description: () => S('settings.mode_catering_desc') },
  kds: { Icon: KitchenIcon, color: '#0c8599', description: () => S('settings.mode_kds_desc') },
};

export function ModeDialog({ mode, close }: { mode: TillModeChoice } & DialogProps<void>) {
  const [chosen, setChosen] = useState(mode.current);
  const save = async (): Promise<void> => {
    // Wholesale may change only mode.current at this point and be stored after the login, so
    // closing does not prove that the preferences were written.
    await mode.choose(chosen);
    close();
  };
  const actions = (
    <>
      <Button variant="default" onClick={() => close()}>
        {S('common.cancel')}
      </Button>
      <Button onClick={() => void save()}>{S('common.ok')}</Button>
    </>
  );
  return (
    <DialogFrame title={S('settings.mode_title')} icon={<TuneIcon size={28} />} width={380} actions={actions}>
      <div className={styles.modes} role="radiogroup">
        {(Object.keys(looks) as TillMode[]).map((value) => {
          const { Icon, color, description } = looks[value];
          return (
            <button type="button" key={value} role="radio" aria-checked={value === chosen} className={styles.mode} style={{ '--color': color, '--tint': `${color}17` } as object} onClick={() => setChosen(value)}>
              <Icon size={28} />
              <span>
                <strong>{tillModeTitles[value]()}</strong>
                <small>{description()}</small>
              </span>
              <i>{value === chosen && <CheckIcon size={16} />}</i>
            </button>
          );
        })}
      </div>
    </DialogFrame>
  );
}
