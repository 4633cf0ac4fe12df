/*
 * Shows the member's face, name, level, discount and holdings, with ways to correct them. Name and
 * level are put into the profile's form, and what is drawn comes from that form first, so a change
 * is seen at once. Balance, gift and points go through the adjust dialog instead, and the face
 * through the register dialog. The face is read apart from the member and kept in the Face
 * component.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { TextKey } from '../../../l10n/text-keys';
import { getMemberFace } from '../../../services/members/member-lookups';
import { PermissionService } from '../../../services/session/permission-service';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { tillMessages } from '../../cart/till-messages';
import { TextField } from '../../kit/fields';
import { TouchButton } from '../../kit/touch-button';
import { SmartImage } from '../../pictures/smart-image';
import { EditIcon, UserIcon } from '../../shell/icons';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { CenteredToast } from '../../shell/messages/centered-toast';
import { type MemberAdjustType, showMemberAdjustDialog } from '../adjust/member-adjust-dialog';
import { showFaceRegisterDialog } from '../faces/face-register-dialog';
import { showMemberLevelSelector } from '../terms/member-level-selector-dialog';
import styles from './member-detail-dialog.module.css';
import type { MemberProfile } from './member-profile';

/** Who it is, what the card holds, and the corrections of it. */
export const MemberHead = observer(function MemberHead({ profile }: { profile: MemberProfile }) {
  const { member, form } = profile;
  const { name, level } = form.entry;
  // A level chosen in the form goes before the one the member has; a general name stands in when
  // there is neither.
  const levelName = level?.levelName ?? member.levelName ?? S('member_management.default_member');
  // The two sources use different scales. A level holds a percentage, so 85 becomes 0.85, while
  // the member's own rate is a fraction already. Without either the rate is 1, which means no
  // discount.
  const rate = level ? level.discountRate / 100 : (member.discountRate ?? 1);
  // The three buttons for principal, gift and points differ only in type and text. Each opens the
  // dialog with the member as last drawn and does not wait for its end.
  const change = (type: MemberAdjustType, text: TextKey) => (
    <TouchButton kind="soft" size="small" onClick={() => void showMemberAdjustDialog(member, type)}>
      {S(text)}
    </TouchButton>
  );
  const rename = async () => {
    const wanted = await ask(NameDialog, { name });
    // A cancelled dialog gives undefined. An unchanged name stops here too, so the form is not set
    // and no toast claims a change.
    if (!wanted || wanted === name) return;
    form.set({ name: wanted });
    CenteredToast.show(S('member_management.name_changed', { name: wanted }));
  };
  // The selector starts from the level in the form, or from the member's own if none was chosen.
  // Cancelling leaves the form alone.
  const chooseLevel = async () => {
    const chosen = await showMemberLevelSelector(level?.id ?? member.levelId);
    if (!chosen) return;
    form.set({ level: chosen });
    CenteredToast.show(S('member_management.level_changed', { name: chosen.levelName }));
  };
  // The discount is written in tenths, as is usual in Chinese: a rate of 0.85 reads 8.5. A rate of
  // 0, of 1 or above shows the text for no discount. Coupons are counted only with status 1, and a
  // member without a coupon list has 0.
  return (
    <section className={styles.who}>
      <Face profile={profile} />
      <div className={styles.line}>
        <TouchButton className={styles.chip} size="small" disabled={form.isSaving} onClick={() => void rename()}>
          <span>
            {S('member_management.name_label_input')}: {name}
          </span>
          <EditIcon size={18} />
        </TouchButton>
        <TouchButton className={styles.chip} size="small" disabled={form.isSaving} onClick={() => void chooseLevel()}>
          <span>
            {S('member_management.level_header')}: {levelName}
          </span>
          <EditIcon size={18} />
        </TouchButton>
        <b className={styles.discount}>{rate > 0 && rate < 1 ? S('member_management.discount_text', { rate: (rate * 10).toFixed(1) }) : S('member_management.no_discount_text')}</b>
      </div>
      <div className={`${styles.line} ${styles.holdings}`}>
        <div className={styles.figures}>
          <Figure label="member_management.stat_balance" color="in">
            {Money.format(member.balance)}
          </Figure>
          <Figure label="member_management.stat_coupon">{(member.coupons ?? []).filter(({ status }) => status === 1).length}</Figure>
          <Figure label="member_management.stat_points">{member.points.toFixed(1)}</Figure>
          <Figure label="member_management.stat_consumption">{member.consumptionCount}</Figure>
        </div>
        {change('principal', 'member_management.change_principal')}
        {change('gift', 'member_management.change_gift')}
        {change('points', 'member_management.change_points')}
      </div>
    </section>
  );
});

/**
 * Without a color React leaves the data-color attribute out, so the figure keeps its plain look.
 */
const Figure = ({ label, color, children }: { label: TextKey; color?: 'in'; children: string | number }) => (
  <span>
    <small>{S(label)}</small>
    <b data-color={color}>{children}</b>
  </span>
);

const Face = observer(function Face({ profile: { member } }: { profile: MemberProfile }) {
  const [image, setImage] = useState<string | null>(null);
  const { id, memberNo } = member;
  // Runs again only when id or memberNo changes, not with each new member object, so a changed
  // balance does not load the face again. The flag drops an answer that arrives after the member
  // has changed or the component is gone; without it an earlier member's face could replace the
  // right one.
  useEffect(() => {
    let isShown = true;
    void getMemberFace({ id, memberNo }).then((found) => isShown && setImage(found));
    return () => void (isShown = false);
  }, [id, memberNo]);
  const renew = async () => {
    // The right is checked before the dialog opens, so nobody takes a picture only to be turned
    // away afterwards.
    if (!shared(PermissionService).canEditMember) return tillMessages.noPermission('rights.edit_members');
    // A new picture changes neither id nor memberNo, so the effect above would not notice it. That
    // is why the face is read again here, and only when the dialog answered that there is a new
    // one.
    if (await showFaceRegisterDialog(member)) setImage(await getMemberFace({ id, memberNo }));
  };
  const nobody = <UserIcon size={42} />;
  return (
    <button type="button" className={styles.face} onClick={() => void renew()}>
      <i>{image ? <SmartImage image={image} width={66} height={66} errorView={nobody} /> : nobody}</i>
      {S('member_management.update_avatar')}
    </button>
  );
});

/**
 * Answers with the trimmed name, or with undefined when cancelled. It starts with the current
 * name, so confirming at once gives that name back and rename ignores it.
 */
function NameDialog({ name, close }: { name: string } & DialogProps<string>) {
  const [text, setText] = useState(name);
  // The check repeats what disables the button, because onConfirm of the frame calls this without
  // going through the button. A name of blanks alone keeps the dialog open.
  const confirm = () => {
    if (text.trim()) close(text.trim());
  };
  const actions = (
    <>
      <TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>
      <TouchButton kind="primary" disabled={!text.trim()} onClick={confirm}>
        {S('common.confirm')}
      </TouchButton>
    </>
  );
  return (
    <DialogFrame title={S('member_management.edit_name_title')} actions={actions} onConfirm={confirm}>
      <TextField label={S('member_management.name_label_input')} placeholder={S('member_management.name_hint')} value={text} onChange={setText} autoFocus />
    </DialogFrame>
  );
}
