/*
 * Lets the cashier type how many points go towards a purchase and answers that number, or nothing
 * when closed. The points rules supply the upper limit, which is also proposed as the first entry,
 * and the value in money shown beside it. The entry is the single source: the dialog redraws from
 * it with every key.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { Member } from '../../models/member';
import type { MemberLevel } from '../../models/member-level';
import type { PointsConfig } from '../../models/points-config';
import { mostPoints, pointsForYuan, pointsWorth } from '../../services/members/terms/points-rules';
import { Money } from '../../utils/money';
import { KeypadDialog, Row } from '../kit/keypad-dialog';
import { NumberEntry } from '../kit/number-entry';
import { MessageBar } from '../shell/messages/message-bar';
import type { DialogProps } from '../shell/layers/navigator';
import styles from './member-payment.module.css';

export interface PointsPaymentDialogProps {
  member: Member;
  level: MemberLevel | null;
  config: PointsConfig;
  /** Cents still due. */
  owed: number;
  /** Cents that points have paid of this purchase already. */
  paid?: number;
}

/** Asks how many points pay; answers that number. */
export const PointsPaymentDialog = observer(function PointsPaymentDialog({ member, level, config, owed, paid = 0, close }: PointsPaymentDialogProps & DialogProps<number>) {
  // The rules get both what is still due and what points have paid already, so that a second
  // payment by points is measured against the same purchase.
  const most = mostPoints(config, member, owed, paid);
  // Created once, so later renders keep what was typed. Whole points only, with the limit as the
  // starting text.
  const [entry] = useState(() => new NumberEntry(String(most), { decimals: 0, most }));
  const points = entry.value;
  const [forYuan, yuan] = pointsForYuan(config);
  // Zero is refused with a message and the dialog stays open; an answer is therefore always above
  // zero.
  const confirm = () => {
    if (points > 0) close(points);
    else MessageBar.show(S('dialogs.points_payment.enter_points'), { kind: 'error', seconds: 2 });
  };
  // The deduction shown is capped at what is due: if 1050 cents are owed and the points are worth
  // 1100, it reads 10.50.
  return (
    <KeypadDialog title={S('dialogs.points_payment.title')} entry={entry} width={560} onConfirm={confirm} onClose={() => close()}>
      <Row label={S('dialogs.points_payment.use_points')} active>
        {entry.text || '0'} / {most}
      </Row>
      <Row label={S('dialogs.points_payment.deduction_amount')} color="green">
        ¥{Money.display(Math.min(owed, pointsWorth(config, points)))}
      </Row>
      <div className={styles.member}>
        <b>
          {member.name}
          {level?.levelName && <small>{level.levelName}</small>}
        </b>
        <span>
          {member.phone} · {S('dialogs.points_payment.available_points')}: {Math.floor(member.points)}
        </span>
      </div>
      <small>
        {S('dialogs.points_payment.points_equals', { points: forYuan, amount: yuan.toFixed(2) })} · {S('dialogs.points_payment.max_deduct_rule', { percent: config.redeemMaxPercent.toFixed(0), max: most })}
      </small>
    </KeypadDialog>
  );
});
