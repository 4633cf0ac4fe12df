import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { Wheel } from '../kit/wheel';
import styles from './label-scales.module.css';
import type { LinkState } from './scale-states';

interface LinkChipProps {
  state: LinkState | undefined;
  labels: Readonly<Record<LinkState, TextKey>>;
  /** What it says before anybody has tried. */
  untried?: TextKey;
  onClick: () => unknown;
}

/** Whether a device answers; a tap asks it again. */
export const LinkChip = ({ state, labels, untried = labels.offline, onClick }: LinkChipProps) => (
  <button type="button" className={styles.link} data-state={state} onClick={() => void onClick()}>
    {state === 'checking' ? <Wheel size={16} /> : <i />}
    {S(state ? labels[state] : untried)}
  </button>
);
