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

interface PartProps {
  state: GroupBuyingState;
  info: JsonObject;
}

/** Connects the shop to the platform that sells its coupons, and says what a redeemed one does. */
export const DouyinSettingsWidget = observer(function DouyinSettingsWidget() {
  const [state] = useState(() => new GroupBuyingState());
  useEffect(() => {
    void state.load();
    return () => state.dispose();
  }, [state]);
  const { answer: info, error } = state.info;
  if (!info) return <div className={styles.nothing}>{error ? <FailureNotice error={error} retry={state.load} /> : <Wheel size={40} />}</div>;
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
  return (
    <div className={styles.columns}>
      <div>{info.bound ? <BoundCard state={state} info={info} /> : <ConnectCard state={state} />}</div>
      {info.bound === true && (
        <div>
          <RecordsCard state={state} />
        </div>
      )}
    </div>
  );
});

const ConnectCard = observer(function ConnectCard({ state }: { state: GroupBuyingState }) {
  const { answer: solution } = state.solution;
  const { link, checksLeft, isSaving } = state;
  const copy = async (): Promise<void> => {
    await globalThis.navigator.clipboard.writeText(link);
    MessageBar.show(S('group_buying.copied'), { kind: 'success' });
  };
  const isByHand = solution?.source === 'override';
  return (
    <SettingCard icon={<ShopIcon size={20} />} title={S('group_buying.auth_title')} hint={S('group_buying.auth_hint')}>
      <div className={styles.line}>
        <b>{S('group_buying.business')}</b>
        <Badge>{isByHand ? S('group_buying.by_hand') : `${text(solution?.version_label) ?? ''} ${S('group_buying.auto')}`}</Badge>
        {isByHand && (
          <TouchButton kind="quiet" disabled={isSaving} onClick={() => state.chooseBusiness('auto')}>
            {S('group_buying.automatic')}
          </TouchButton>
        )}
      </div>
      <small>{S('group_buying.business_hint')}</small>
      <div className={styles.choices}>
        {objectsOf(solution?.options).map(({ solution_key, label, desc }) => (
          <button type="button" key={String(solution_key)} aria-pressed={solution_key === solution?.solution_key} disabled={isSaving} onClick={() => void state.chooseBusiness(String(solution_key))}>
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

const BoundCard = observer(function BoundCard({ state, info }: PartProps) {
  const { isSaving } = state;
  const adds = info.auto_add_cart === true;
  const unbind = async (): Promise<void> => {
    if (await confirm({ title: S('group_buying.unbind'), content: S('group_buying.unbind_question'), danger: true })) await state.command('unbind');
  };
  const manage = async (): Promise<void> => {
    await DouyinSkuMappingDialog.show();
    await state.loadUnmapped();
  };
  const choice = (value: boolean, title: string, hint: string) => (
    <button type="button" aria-pressed={adds === value} disabled={isSaving} onClick={() => void state.command('setVerifySwitches', { auto_add_cart: value ? 1 : 0 })}>
      <b>{title}</b>
      <small>{hint}</small>
    </button>
  );
  const open = state.unmapped.answer?.length ?? 0;
  return (
    <>
      <SettingCard icon={<CheckCircleIcon size={20} />} title={S('group_buying.bound')} hint={[info.poi_name, info.bound_at].map(text).filter(Boolean).join(' · ')}>
        <span>
          poi_id: <bdi>{text(info.poi_id) || '-'}</bdi> · account_id: <bdi>{text(info.account_id) || '-'}</bdi>
        </span>
        <div className={styles.line}>
          <TouchButton kind="soft" onClick={state.test}>
            {S('group_buying.test')}
          </TouchButton>
          <TouchButton kind="softDanger" onClick={unbind}>
            {S('group_buying.unbind')}
          </TouchButton>
        </div>
      </SettingCard>
      <SettingCard icon={<TuneIcon size={20} />} title={S('group_buying.how')} end={<Badge>{S(info.auto_add_cart_from === 'manual' ? 'group_buying.by_hand' : 'group_buying.auto')}</Badge>}>
        <div className={styles.choices}>
          {choice(false, S('group_buying.prints_only'), S('group_buying.prints_only_hint'))}
          {choice(true, S('group_buying.adds_goods'), S('group_buying.adds_goods_hint'))}
        </div>
        {info.auto_add_cart_from === 'manual' && (
          <TouchButton kind="quiet" disabled={isSaving} onClick={() => state.command('setVerifySwitches', { auto_add_cart: 'auto' })}>
            {S('group_buying.automatic')}
          </TouchButton>
        )}
        <SwitchRow label={S('group_buying.print')} isOn={info.print_verify_receipt === true} disabled={isSaving} onSwitch={(isOn) => state.command('setVerifySwitches', { print_verify_receipt: isOn ? 1 : 0 })} />
      </SettingCard>
      {adds && (
        <SettingCard icon={<BoxIcon size={20} />} title={S('group_buying.mapping')} hint={S('group_buying.mapping_hint')}>
          <div className={styles.line}>
            <TouchButton kind="soft" onClick={() => void manage()}>
              {S('group_buying.mapping')}
            </TouchButton>
            {open > 0 && <Badge color="warning">{S('group_buying.to_configure', { count: open })}</Badge>}
          </div>
        </SettingCard>
      )}
    </>
  );
});

const colors: Readonly<Record<number, BadgeColor>> = { 1: 'success', 2: 'danger', 3: 'warning' };

const RecordsCard = observer(function RecordsCard({ state }: { state: GroupBuyingState }) {
  const { stats, records, recordPage, recordCount, isSaving } = state;
  const figure = (name: string): string => text(stats.answer?.[name]) ?? '-';
  const undo = async ({ id }: JsonObject): Promise<void> => {
    if (await confirm({ title: S('group_buying.cancel'), content: S('group_buying.cancel_question'), danger: true })) await state.command('cancelVerify', { record_id: integer(id), reason: '收银员撤销' });
  };
  const refresh = (
    <TouchButton kind="soft" size="small" icon={<RefreshIcon size={20} />} onClick={state.load}>
      {S('common.refresh')}
    </TouchButton>
  );
  return (
    <>
      <SettingCard icon={<CheckCircleIcon size={20} />} title={S('group_buying.today')} end={refresh}>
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
      <SettingCard icon={<HistoryIcon size={20} />} title={S('group_buying.records')} hint={S('common.total_rows', { count: recordCount })}>
        {recordPage.error !== null && <FailureNotice error={recordPage.error} retry={() => state.loadRecords(1)} />}
        {!records.length && !recordPage.error && (recordPage.isLoading ? <Wheel size={24} /> : <span>{S('group_buying.records_none')}</span>)}
        {records.map((record) => (
          <div key={String(record.id)} className={styles.record}>
            <Badge color={colors[integer(record.status) ?? 0]}>{text(record.status_text) || '-'}</Badge>
            <span className={styles.what}>
              <b>{text(record.sku_title) || S('coupons.coupon')}</b>
              <small>{[record.origin_code, record.verified_at ?? record.created_at, record.verified_by].map(text).filter(Boolean).join(' · ')}</small>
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
