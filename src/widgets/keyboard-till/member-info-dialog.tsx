/*
 * Shows the facts of one member as rows of label and value, and lets the sale go on with or
 * without that member. The rows are gathered first and then drawn in a single loop, so a further
 * fact needs no markup of its own. The answer travels through close: 'clear' from one button,
 * nothing from the other or from the confirm key.
 */
import { S } from '../../l10n/localization-service';
import type { Member } from '../../models/member';
import { Money } from '../../utils/money';
import { TouchButton } from '../kit/touch-button';
import type { DialogProps } from '../shell/layers/navigator';
import styles from './member-info-dialog.module.css';
import { TillDialog } from './till-dialog';

/** Who the customer is; answers "clear" where the sale shall go on without. */
export function MemberInfoDialog({ member, close }: { member: Member } & DialogProps<'clear'>) {
  const { name, levelName, phone, memberNo, balance, points, discountRate } = member;
  const end = () => close();
  // The optional third entry is the colour of the value; rows without one pass undefined, which
  // sets no inline colour.
  const rows: [string, string, string?][] = [
    [S('keyboard.member_phone'), phone || '-'],
    [S('keyboard.member_card'), memberNo || '-'],
    [S('keyboard.balance'), `¥${Money.format(balance)}`, '#10b981'],
    [S('keyboard.points'), String(Math.trunc(points)), '#ff9800'],
  ];
  // A rate of null or of 1 and above adds no row. Rounding to six places comes before the cut,
  // because 0.57 * 100 is 56.99999999999999 in floating point and would be cut to 56; toFixed(6)
  // makes it 57.000000, so 57 is shown.
  if (discountRate !== null && discountRate < 1) rows.push([S('keyboard.member_discount'), S('keyboard.member_percent', { rate: Math.trunc(Number((discountRate * 100).toFixed(6))) }), '#ef5350']);
  const title = (
    <span className={styles.title}>
      <i>{name.slice(0, 1) || '会'}</i>
      <span>
        {name}
        <small>{levelName || S('keyboard.member_plain')}</small>
      </span>
    </span>
  );
  const actions = (
    <>
      <TouchButton className={styles.clear} onClick={() => close('clear')}>
        {S('keyboard.member_clear')}
      </TouchButton>
      <TouchButton kind="go" onClick={end}>
        {S('common.ok')}
      </TouchButton>
    </>
  );
  return (
    <TillDialog title={title} width={440} actions={actions} onConfirm={end}>
      <dl className={styles.facts}>
        {rows.map(([label, value, color]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd style={{ color }}>{value}</dd>
          </div>
        ))}
      </dl>
    </TillDialog>
  );
}
