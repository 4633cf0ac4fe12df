/*
 * Collects the details of a new member, checks them and stores them, then registers a face if a
 * photo was taken. Typing, whether from the system keyboard or the number pad, passes through
 * `write`, which keeps digit fields to digits; a scan goes through `takeCard` straight into the
 * card number. `save` lets one attempt run at a time and calls `store`, which has `findFault` look
 * for the first problem before `createMember` is called. The dialog closes as soon as the member
 * exists, so the face comes after that and can fail without undoing the member.
 */
import { Switch } from '@mantine/core';
import { useEffect, useRef, useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import type { Member } from '../../models/member';
import { MemberLevel } from '../../models/member-level';
import { codeSources } from '../../services/cart/code-sources';
import { readCode } from '../../services/cart/scanned-code';
import { createMember, isCardTaken } from '../../services/members/new-member';
import { getMemberByPhone } from '../../services/members/member-lookups';
import { registerFace } from '../../services/members/register-face';
import { MemberLevelService } from '../../services/members/terms/member-level-service';
import { setting } from '../../services/shell/stored-settings';
import { errorText } from '../../utils/error-text';
import { localDateText } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { sha256 } from '../../utils/sha256';
import { NumberKeyboard } from '../kit/number-keyboard';
import { TouchButton } from '../kit/touch-button';
import { DayPicker } from '../kit/day-picker';
import { refuseScan } from '../shell/keys/refuse-scan';
import { allowSystemKeyboard } from '../shell/keys/system-keyboard-gate';
import { markField } from '../shell/keys/marked-fields';
import { goToField } from '../shell/keys/text-field';
import { DialogFrame } from '../shell/layers/dialog-frame';
import type { DialogProps } from '../shell/layers/navigator';
import { CenteredToast } from '../shell/messages/centered-toast';
import styles from './add-member-dialog.module.css';
import { FacePanel } from './faces/face-panel';
import { erasedFrom, typedOver } from './typed-over';

interface Field {
  label: TextKey;
  hint: TextKey;
  /** So many digits, and nothing else. */
  digits?: number;
}

/**
 * Checked on saving and not while typing, because a scanned card number does not pass through
 * `write`.
 */
const longestCardNo = 20;

/**
 * `satisfies` checks each entry against `Field` while the keys stay literal, so `FieldName` and
 * `Entry` follow from this object. A field added here also needs a starting value in `entry`.
 */
const fields = {
  phone: { label: 'member_management.phone_label_input', hint: 'member_management.phone_hint', digits: 11 },
  name: { label: 'member_management.name_label_input', hint: 'member_management.name_hint' },
  cardNo: { label: 'member_management.card_no_label_input', hint: 'member_management.card_no_hint' },
  // As many as a member is asked for.
  password: { label: 'member_management.password_label', hint: 'member_management.password_hint', digits: 6 },
  address: { label: 'member_management.address_label_input', hint: 'member_management.address_hint' },
  remark: { label: 'member_management.remark_label_input', hint: 'member_management.remark_hint' },
} as const satisfies Record<string, Field>;

type FieldName = keyof typeof fields;
type Entry = Readonly<Record<FieldName, string>>;

/**
 * A function, so the setting is read each time the dialog is opened and not once when the module
 * loads.
 */
const firstPassword = (): string => setting('default_member_password');

/** Makes a member of whoever stands at the till. Nothing has to be known: card number and name make themselves. */
export function AddMemberDialog({ close }: DialogProps<Member>) {
  const [entry, setEntry] = useState<Entry>(() => ({ phone: '', name: '', cardNo: '', password: firstPassword(), address: '', remark: '' }));
  // The field that the number pad writes to. It follows the focus, and it stays put while the pad
  // is used because the pad's pointer events do not take the focus away.
  const [active, setActive] = useState<FieldName>('phone');
  const [birthday, setBirthday] = useState<Date | null>(null);
  const [hasPassword, setHasPassword] = useState(false);
  const [levels, setLevels] = useState<readonly MemberLevel[]>([]);
  const [level, setLevel] = useState<MemberLevel | null>(null);
  const [photo, setPhoto] = useState<Blob | null>(null);
  // A ref changes at once, whereas `isSaving` reaches the handlers only with the next render. Two
  // quick presses could both still see the old state, but not the old ref.
  const running = useRef(false);
  const [isSaving, setSaving] = useState(false);
  useEffect(() => {
    void shared(MemberLevelService).getMemberLevels().then((levels) => {
      setLevels(levels);
      // Chooses the default level, or else the first one; with no levels at all it stays null and
      // the member is created without one.
      setLevel(levels.find(({ isDefault }) => isDefault) ?? levels[0] ?? null);
    });
  }, []);

  const write = (name: FieldName, typed: string): void => {
    // Annotated as `Field` because the literal types of some entries have no `digits` at all and
    // could not be taken apart this way.
    const { digits }: Field = fields[name];
    // Scanners know no wide letters and digits.
    const text = digits || name === 'cardNo' ? typed.normalize('NFKC') : typed;
    // Text that does not fit is dropped whole and not cut: a twelfth digit in the phone field
    // leaves the eleven as they were, and so does a letter. Wide digits have become plain ones by
    // now, so "１３８" is kept as "138". An empty text passes, which is how a field is cleared.
    if (!digits || (text.length <= digits && /^\d*$/.test(text))) setEntry({ ...entry, [name]: text });
  };

  /** Answers which field is wrong, and why, in words for the cashier. */
  const findFault = async ({ phone, cardNo, password }: Entry): Promise<readonly [FieldName, string] | null> => {
    // An empty phone number is allowed. `write` has already kept out letters and anything over
    // eleven digits, so too few is the only fault left.
    if (phone && phone.length < 11) return ['phone', S('member_management.validation_phone_format')];
    // Cut short, it would find nobody.
    if (cardNo.length > longestCardNo) return ['cardNo', S('member_management.card_no_too_long', { most: longestCardNo })];
    // The password counts only when it is switched on. Its starting value comes from a setting and
    // has not been through `write`, so its length is not certain.
    if (hasPassword && password.length !== 6) return ['password', S('member_management.validation_password_format')];
    // The lookups come last, after the checks that need no waiting. Each is skipped for an empty
    // field.
    if (phone && (await getMemberByPhone(phone))) return ['phone', S('member_management.validation_phone_exists')];
    return cardNo && (await isCardTaken(cardNo)) ? ['cardNo', S('member_management.validation_card_exists')] : null;
  };
  const store = async (): Promise<void> => {
    // Trimmed before the check, so that the number looked up is the same one that is stored.
    const cardNo = entry.cardNo.trim();
    const { phone, name, password, address, remark } = entry;
    const fault = await findFault({ ...entry, cardNo });
    if (fault) {
      const [name, reason] = fault;
      // This `name` is that of the faulty field and hides the member's name within the block. The
      // cursor moves there, and the dialog stays open with everything typed so far.
      goToField(name);
      return CenteredToast.error(reason);
    }
    // An unset birthday stays null. The password leaves here only as a hash, and only when it is
    // switched on; the one waiting in the disabled field is not used.
    const rest = { birthday: birthday && localDateText(birthday), address: address.trim(), remarks: remark.trim(), payPasswordEnabled: hasPassword, payPassword: hasPassword ? await sha256(password) : null };
    const made = await createMember({ ...rest, phone, name: name.trim(), memberNo: cardNo }, level);
    // `createMember` answers a refusal as text and not as an error, so it is told apart by its
    // type. A thrown error is caught in `save`.
    if (typeof made === 'string') return CenteredToast.error(`${S('member_management.member_create_failed')}: ${made}`);
    // From here on the member counts as created, even where `made` is null and the caller is given
    // nothing.
    close(made ?? undefined);
    CenteredToast.success(S('member_management.member_create_success'));
    if (!photo) return;
    // Null means that the face was registered; a text gives the reason why not and is shown as a
    // warning only. Without a member object there is nobody to register it for.
    const refused = made ? await registerFace(made, photo) : S('faces.nobody');
    if (refused !== null) CenteredToast.warning(S('faces.not_registered', { reason: refused }));
  };
  const save = async (): Promise<void> => {
    if (running.current) return;
    running.current = true;
    setSaving(true);
    // Catching here also makes sure that the two lines below are reached, so that saving can be
    // tried again after an error.
    await store().catch((error: unknown) => CenteredToast.error(`${S('member_management.member_create_failed')}: ${errorText(error)}`));
    running.current = false;
    setSaving(false);
  };

  /** Goods that go past the scanner, and a customer's payment code, are no card. */
  const takeCard = (cardNo: string): void => {
    const { kind } = readCode(cardNo, codeSources('touch'));
    // An unknown code is accepted, since a new card belongs to no member yet. The update starts
    // from the latest entry, not the one of this render, so a scan does not overwrite what was
    // typed just before it.
    if (kind === 'unknown' || kind === 'member') setEntry((now) => ({ ...now, cardNo }));
    else refuseScan();
  };

  const switchPassword = (isOn: boolean): void => {
    setHasPassword(isOn);
    // Switching on leads straight to the password. Switching off leaves its text in `entry`, where
    // it shows again when switched back on.
    if (isOn) goToField('password');
  };

  // A field with `digits` is marked as a figure, while the others are given `allowSystemKeyboard`
  // as their ref. The password input stays disabled until its switch is on.
  const field = (name: FieldName) => {
    const { label, hint, digits }: Field = fields[name];
    return (
      <label>
        {S(label)}
        <input
          ref={digits ? undefined : allowSystemKeyboard}
          name={name}
          autoFocus={name === 'phone'}
          data-active={active === name || undefined}
          type={name === 'password' ? 'password' : 'text'}
          autoComplete="off"
          data-codes={name === 'cardNo' || undefined}
          data-figure={digits ? true : undefined}
          disabled={name === 'password' && !hasPassword}
          value={entry[name]}
          placeholder={S(hint)}
          onFocus={() => setActive(name)}
          onChange={({ target }) => write(name, target.value)}
        />
      </label>
    );
  };
  const actions = (
    <>
      <TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>
      <TouchButton kind="primary" busy={isSaving} onClick={save}>
        {S('member_management.save_member_btn')}
      </TouchButton>
    </>
  );
  // The number pad shares its state with the inputs: each key works out the new text of the active
  // field and sends it through `write`, so the limits are the same as for typing. What `remember`
  // returns puts back the whole entry as it was at that render.
  return (
    <DialogFrame title={S('member_management.add_member_title')} width={980} actions={actions} onConfirm={() => void save()} onClose={() => close()} scans={takeCard}>
      <div className={styles.panels}>
        <div className={styles.fields}>
          {field('phone')}
          {field('name')}
          {field('cardNo')}
          <label>
            {S('member_management.birthday_label_input')}
            <DayPicker w={undefined} size="md" placeholder={S('member_management.birthday_hint')} valueFormat="YYYY-MM-DD" minDate="1900-01-01" defaultDate="1990-01-01" value={birthday} onPick={setBirthday} />
          </label>
          <Switch className={styles.switch} size="md" label={S('member_management.set_password')} checked={hasPassword} onChange={({ target }) => switchPassword(target.checked)} />
          {field('password')}
          <div className={styles.levels} role="radiogroup" aria-label={S('member_management.member_level_title')}>
            {levels.map((one) => (
              <button type="button" key={one.id} role="radio" aria-checked={one === level} onClick={() => setLevel(one)}>
                {one.levelName} <small>{MemberLevel.discountText(one)}</small>
              </button>
            ))}
            {!levels.length && S('member_management.no_member_levels')}
          </div>
          {field('address')}
          {field('remark')}
        </div>
        {/* The cursor stays in its field. */}
        <div className={styles.keys} onPointerDown={(event) => event.preventDefault()}>
          <NumberKeyboard
            allowDecimal={false}
            onDotPressed={() => undefined}
            onNumberPressed={(key) => write(active, typedOver(active, entry[active], key))}
            onBackspacePressed={() => write(active, erasedFrom(active, entry[active]))}
            onClearPressed={() => write(active, '')}
            remember={() => () => setEntry(entry)}
            renew={markField}
            onConfirmPressed={() => void save()}
          />
          <FacePanel label={S('member_management.face_register_btn')} hint={S('member_management.face_click_start')} photo={photo} onPhoto={setPhoto} />
        </div>
      </div>
    </DialogFrame>
  );
}
