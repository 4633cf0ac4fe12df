/*
 * Draws the group-buying settings from one GroupBuyingState, which the page creates, loads and
 * disposes of, and which its cards share. The answer in state.info decides what appears: a wheel
 * or failure while there is none, a notice while the platform is not ready, then either the
 * connecting card or the cards of a bound shop. The cards keep no copies of server data; they send
 * commands and loads through the state and, as observers, draw again when it changes.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { integer, text } from '../../models/read-json';
import { type JsonObject, objectsOf } from '../../utils/json';
import { Badge, type BadgeColor } from '../kit/badge';
import { FailureNotice, Notice } from '../kit/notice';
import { QrCode } from '../kit/qr-code';
import { SettingCard, SwitchRow } from '../kit/setting-card';
import { TouchButton } from '../kit/touch-button';
import { Wheel } from '../kit/wheel';
import { BoxIcon, CheckCircleIcon, CopyIcon, HistoryIcon, RefreshIcon, ShopIcon, TuneIcon, WarningIcon } from '../shell/icons';
import { confirm } from '../shell/layers/confirm';
import { MessageBar } from '../shell/messages/message-bar';
import { DouyinSkuMappingDialog } from './douyin-sku-mapping-dialog';
import styles from './group-buying.module.css';
import { GroupBuyingState } from './group-buying-state';

/**
 * `info` is handed over apart from the state because the page has already checked that it is
 * there, so the cards can read its fields without a null check.
 */
interface PartProps {
  state: GroupBuyingState;
  info: JsonObject;
}

/** Connects the shop to the platform that sells its coupons, and says what a redeemed one does. */
export const DouyinSettingsWidget = observer(function DouyinSettingsWidget() {
  // The initializer function runs for the first render only, so every later render and every card
  // works with the same instance.
  const [state] = useState(() => new GroupBuyingState());
  // `state` keeps its identity, so later renders do not load again. The cleanup disposes of it
  // when the page goes away.
  useEffect(() => {
    void state.load();
    return () => state.dispose();
  }, [state]);
  const { answer: info, error } = state.info;
  // An error takes the whole page only while there is no answer. With an answer at hand the cards
  // are drawn, whatever `error` holds.
  if (!info) return <div className={styles.nothing}>{error ? <FailureNotice error={error} retry={state.load} /> : <Wheel size={40} />}</div>;
  // A missing flag counts as not ready, just as false does. This check comes before `bound`, so
  // even a bound shop gets the notice while the platform is not ready.
  if (!info.platform_ready) {
    const again = (
      <TouchButton kind="primary" icon={<RefreshIcon size={20} />} onClick={state.load}>
        {S('common.refresh')}
      </TouchButton>
    );
    return (
      <div className={styles.nothing}>
        <Notice icon={<WarningIcon size={44} />} title={S('group_buying.not_ready')} action={again}>
          {S('group_buying.not_ready_hint')}
        </Notice>
      </div>
    );
  }
  const refresh = <TouchButton kind="soft" size="small" icon={<RefreshIcon size={20} />} aria-label={S('common.refresh')} onClick={state.load} />;
  return (
    <div className={styles.columns}>
      <SettingCard icon={<ShopIcon size={20} />} title={S('group_buying.title')} hint={S('group_buying.title_hint')} end={refresh} />
      <div>{info.bound ? <BoundCard state={state} info={info} /> : <ConnectCard state={state} />}</div>
      {info.bound === true && (
        <div>
          <RecordsCard state={state} />
        </div>
      )}
    </div>
  );
});

/**
 * Two steps in one card: the business solution is chosen above, and the authorization link is
 * fetched and shown below. Without a link the only action is to get one; with a link, the QR code,
 * the copy button and the check appear, and the first button turns into a plain "get again".
 */
const ConnectCard = observer(function ConnectCard({ state }: { state: GroupBuyingState }) {
  // This answer arrives apart from `info` and can still be empty here. The optional reads below
  // then give no options and the general version label, so the card can be drawn at once.
  const { answer: solution } = state.solution;
  // While checksLeft is above 0 a wheel turns beside the waiting text; at 0 the text changes, but
  // the link and its QR code stay usable.
  const { link, checksLeft, isSaving } = state;
  const copy = async (): Promise<void> => {
    // The success message waits for the clipboard; a refused write throws here and the message is
    // not shown.
    await globalThis.navigator.clipboard.writeText(link);
    MessageBar.show(S('group_buying.copied'), { kind: 'success' });
  };
  // Only the source 'override' counts as a choice by hand. It alone brings up the button that
  // sends 'auto' to give the choice back.
  const isByHand = solution?.source === 'override';
  return (
    <SettingCard icon={<ShopIcon size={20} />} title={S('group_buying.auth_title')} hint={S('group_buying.auth_hint')}>
      <div className={styles.line}>
        <b>{S('group_buying.business')}</b>
        <Badge>{isByHand ? S('group_buying.by_hand') : S('group_buying.by_version', { version: text(solution?.version_label) || S('group_buying.merchant_version') })}</Badge>
        {isByHand && (
          <TouchButton kind="quiet" disabled={isSaving} onClick={() => state.chooseBusiness('auto')}>
            {S('group_buying.automatic')}
          </TouchButton>
        )}
      </div>
      <small>{S('group_buying.business_hint')}</small>
      <div className={styles.choices}>
        {objectsOf(solution?.options).map(({ solution_key, label, desc }) => (
          <button type="button" key={String(solution_key)} className={styles.choice} aria-pressed={solution_key === solution?.solution_key} disabled={isSaving} onClick={() => void state.chooseBusiness(String(solution_key))}>
            <b>{text(label)}</b>
            <small>{text(desc)}</small>
          </button>
        ))}
      </div>
      {link && (
        <div className={styles.code}>
          <QrCode text={link} label={S('group_buying.get_link')} />
          <div>
            <b className={styles.line}>
              {checksLeft > 0 && <Wheel size={20} />}
              {S(checksLeft > 0 ? 'group_buying.waiting' : 'group_buying.waited')}
            </b>
            <small>{S('group_buying.or_link')}</small>
            <code className={styles.link}>{link}</code>
          </div>
        </div>
      )}
      <div className={styles.line}>
        <TouchButton kind={link ? 'plain' : 'primary'} onClick={state.getLink}>
          {S(link ? 'group_buying.get_again' : 'group_buying.get_link')}
        </TouchButton>
        {link && (
          <>
            <TouchButton kind="primary" icon={<CopyIcon size={20} />} onClick={copy}>
              {S('group_buying.copy')}
            </TouchButton>
            <TouchButton onClick={state.load}>{S('group_buying.check')}</TouchButton>
          </>
        )}
      </div>
    </SettingCard>
  );
});

/**
 * Everything about a bound shop except its records: the binding itself, what a redeemed coupon
 * does, and, only when it adds goods to the cart, the mapping of packages to products. Switches
 * show what `info` says rather than what was pressed, so a press becomes visible once the state
 * holds a new answer.
 */
const BoundCard = observer(function BoundCard({ state, info }: PartProps) {
  const { isSaving } = state;
  // Anything but true, a missing value included, counts as off and shows "prints only" as the
  // pressed choice.
  const adds = info.auto_add_cart === true;
  const isByHand = info.auto_add_cart_from === 'manual';
  const unbind = async (): Promise<void> => {
    const isSure = await confirm({ title: S('group_buying.unbind_title'), content: S('group_buying.unbind_question'), yes: S('group_buying.unbind_yes'), danger: true });
    if (isSure) await state.command('unbind', {}, { done: S('group_buying.unbound'), failed: S('group_buying.unbind_failed') });
  };
  // Sends only the keys that were touched. A switch travels as 1 or 0, and auto_add_cart also
  // takes 'auto', which hands the choice back to the version.
  const choose = (changes: JsonObject) => state.command('setVerifySwitches', changes, { done: S('common.settings_saved') });
  const manage = async (): Promise<void> => {
    await DouyinSkuMappingDialog.show();
    // Packages may have been set up in the dialog, so the count on the badge is read again once it
    // closes, however it was left.
    await state.loadUnmapped();
  };
  // `points` is one translated text with a line for each point: "a\nb" gives two small lines. The
  // text of a point is also its key, so the points of one choice must differ from each other.
  const choice = (value: boolean, title: string, points: string) => (
    <button type="button" className={styles.choice} aria-pressed={adds === value} disabled={isSaving} onClick={() => void choose({ auto_add_cart: value ? 1 : 0 })}>
      <b>{title}</b>
      {points.split('\n').map((point) => (
        <small key={point}>· {point}</small>
      ))}
    </button>
  );
  // A print setting made by hand comes first. Otherwise the hint follows the cart choice: adding
  // goods gives print_auto_off, printing only gives print_auto_on.
  const printHint = info.print_from === 'manual' ? 'group_buying.print_by_hand' : adds ? 'group_buying.print_auto_off' : 'group_buying.print_auto_on';
  // Until the unmapped packages are read this is 0, which hides the badge instead of showing a
  // count that is not known.
  const open = state.unmapped.answer?.length ?? 0;
  return (
    <>
      <SettingCard icon={<CheckCircleIcon size={20} />} title={S('group_buying.bound')} end={<Badge color="success">{S('group_buying.can_redeem')}</Badge>}>
        <Binding state={state} info={info} />
        <div className={styles.line}>
          <TouchButton kind="soft" onClick={state.test}>
            {S('group_buying.test')}
          </TouchButton>
          <TouchButton kind="softDanger" onClick={unbind}>
            {S('group_buying.unbind')}
          </TouchButton>
        </div>
      </SettingCard>
      <SettingCard icon={<TuneIcon size={20} />} title={S('group_buying.how')} hint={S(isByHand ? 'group_buying.set_by_hand' : 'group_buying.set_by_version')}>
        <div className={styles.choices}>
          {choice(false, S('group_buying.prints_only'), S('group_buying.prints_only_hint'))}
          {choice(true, S('group_buying.adds_goods'), S('group_buying.adds_goods_hint'))}
        </div>
        {isByHand && (
          <TouchButton kind="quiet" disabled={isSaving} onClick={() => choose({ auto_add_cart: 'auto' })}>
            {S('group_buying.automatic')}
          </TouchButton>
        )}
        <SwitchRow label={S('group_buying.print')} isOn={info.print_verify_receipt === true} disabled={isSaving} onSwitch={(isOn) => choose({ print_verify_receipt: isOn ? 1 : 0 })} />
        <small>{S(printHint)}</small>
      </SettingCard>
      {adds && (
        <SettingCard icon={<BoxIcon size={20} />} title={S('group_buying.mapping')} hint={S('group_buying.mapping_what')}>
          <div className={styles.line}>
            <TouchButton kind="soft" onClick={() => void manage()}>
              {S('group_buying.manage_mapping')}
            </TouchButton>
            {open > 0 && <Badge color="warning">{S('group_buying.to_configure', { count: open })}</Badge>}
          </div>
        </SettingCard>
      )}
    </>
  );
});

/** What the platform knows the shop by. */
const Binding = observer(function Binding({ state, info }: PartProps) {
  const key = text(info.solution_key);
  // The two ids fall back to '-' and so keep their rows; the other facts drop out when empty. With
  // key "k1" and label "Food" the solution reads "Food (k1)", with no label just "(k1)", and with
  // no key the row goes.
  const facts = [
    [S('group_buying.poi_id'), text(info.poi_id) || '-'],
    [S('group_buying.account_id'), text(info.account_id) || '-'],
    [S('group_buying.solution'), key && [text(state.solution.answer?.solution_label), `(${key})`].filter(Boolean).join(' ')],
    [S('group_buying.shop_name'), text(info.poi_name)],
    [S('group_buying.bound_at'), text(info.bound_at)],
  ];
  return (
    <dl className={styles.facts}>
      {facts.map(
        ([label, value]) =>
          value && (
            <div key={label}>
              <dt>{label}</dt>
              <dd>
                <bdi>{value}</bdi>
              </dd>
            </div>
          ),
      )}
    </dl>
  );
});

/**
 * Badge colours by record status. A status that is missing or not listed finds no entry, so the
 * badge gets no colour of its own. Status 2 is also the one whose result_msg is printed under the
 * record.
 */
const colors: Readonly<Record<number, BadgeColor>> = { 1: 'success', 2: 'danger', 3: 'warning' };

/**
 * Today's figures and the list of redeemed coupons. They load and refresh separately, so a failure
 * in the records leaves the figures standing.
 */
const RecordsCard = observer(function RecordsCard({ state }: { state: GroupBuyingState }) {
  const { stats, records, recordPage, recordCount, isSaving } = state;
  // Only null and undefined become '-'; this also covers the time before the figures have arrived.
  const figure = (name: string): string => text(stats.answer?.[name]) ?? '-';
  // Takes back one redemption after a question that names its code. The button exists only on
  // records whose can_cancel is true, and is disabled while the state is saving.
  const undo = async ({ id, origin_code }: JsonObject): Promise<void> => {
    const isSure = await confirm({ title: S('group_buying.cancel_title'), content: S('group_buying.cancel_question', { code: text(origin_code) ?? '-' }), yes: S('group_buying.cancel_yes'), danger: true });
    if (isSure) await state.command('cancelVerify', { record_id: integer(id), reason: '收银员撤销' }, { done: S('group_buying.cancel_done'), failed: S('group_buying.cancel_failed') });
  };
  // The button has only an icon, so the label serves as its name for assistive technology.
  const refresh = (label: string, load: () => unknown) => <TouchButton kind="soft" size="small" icon={<RefreshIcon size={20} />} aria-label={label} onClick={load} />;
  // Refresh and retry ask for page 1, while "more" passes no page and leaves the next one to the
  // state. That button shows only between the ends: with 20 of 45 records it is there, with 0 or
  // with 45 of 45 it is not.
  return (
    <>
      <SettingCard icon={<CheckCircleIcon size={20} />} title={S('group_buying.today')} end={refresh(S('group_buying.refresh_stats'), state.loadStats)}>
        <div className={styles.figures}>
          <span>
            {S('group_buying.successes')} <b>{figure('ok_count')}</b>
          </span>
          <span>
            {S('group_buying.failures')} <b>{figure('fail_count')}</b>
          </span>
          <span>
            {S('group_buying.cancelled')} <b>{figure('cancel_count')}</b>
          </span>
          <span>
            {S('group_buying.taken')} <b dir="ltr">¥{figure('pay_amount_yuan')}</b>
          </span>
        </div>
      </SettingCard>
      <SettingCard icon={<HistoryIcon size={20} />} title={S('group_buying.records')} hint={S('common.total_rows', { count: recordCount })} end={refresh(S('common.refresh'), () => state.loadRecords(1))}>
        {recordPage.error !== null && <FailureNotice error={recordPage.error} retry={() => state.loadRecords(1)} />}
        {!records.length && !recordPage.error && (recordPage.isLoading ? <Wheel size={24} /> : <span>{S('group_buying.records_none')}</span>)}
        {records.map((record) => (
          <div key={String(record.id)} className={styles.record}>
            <Badge color={colors[integer(record.status) ?? 0]}>{text(record.status_text) || '-'}</Badge>
            <span className={styles.what}>
              <b>{text(record.sku_title) || S('coupons.coupon')}</b>
              <small>{[S('coupons.code', { code: text(record.origin_code) || '-' }), text(record.verified_at) || text(record.created_at), text(record.verified_by)].filter(Boolean).join('  ·  ')}</small>
              {integer(record.status) === 2 && <small className={styles.failure}>{text(record.result_msg)}</small>}
            </span>
            <b dir="ltr">¥{text(record.pay_amount_yuan) || '0.00'}</b>
            {record.can_cancel === true && (
              <TouchButton kind="softDanger" size="small" disabled={isSaving} onClick={() => undo(record)}>
                {S('group_buying.cancel')}
              </TouchButton>
            )}
          </div>
        ))}
        {records.length > 0 && records.length < recordCount && (
          <TouchButton busy={recordPage.isLoading} onClick={() => state.loadRecords()}>
            {S('group_buying.more')}
          </TouchButton>
        )}
      </SettingCard>
    </>
  );
});
