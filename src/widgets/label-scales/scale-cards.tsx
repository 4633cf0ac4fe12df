/*
 * Shows the stored label scales as cards, each with its link state, its last fill and buttons to
 * sync, edit or delete it. The list comes from storedScales and is altered through changeScales,
 * while links and fills live in the ScaleStates that the cards and the result dialog share by
 * scale id. Filling all scales runs from the bar on top and ends in the result dialog if the page
 * is still in view. Closing that dialog empties the shared fills, so the cards lose their fill
 * lines as well.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import { BarcodeScaleConfig } from '../../models/label-scale';
import { BarcodeScaleSyncManager } from '../../services/label-scales/barcode-scale-sync-manager';
import { changeScales, storedScales } from '../../services/label-scales/stored-scales';
import { setting } from '../../services/shell/stored-settings';
import { shared } from '../../utils/registry';
import { Badge } from '../kit/badge';
import { Notice } from '../kit/notice';
import { SwitchRow } from '../kit/setting-card';
import { TouchButton } from '../kit/touch-button';
import { ScaleIcon, SyncIcon } from '../shell/icons';
import { confirm } from '../shell/layers/confirm';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../shell/layers/navigator';
import { useInSight } from '../shell/layers/page-shown';
import { MessageBar } from '../shell/messages/message-bar';
import { Fill } from './fill';
import styles from './label-scales.module.css';
import { LinkChip } from './link-chip';
import { ScaleEditDialog } from './scale-edit-dialog';
import type { ScaleStates } from './scale-states';
import { ScaleSyncDialog } from './scale-sync-dialog';

/** The shop's label scales, and what they were given last. */
export const ScaleCards = observer(function ScaleCards({ states }: { states: ScaleStates }) {
  const scales = storedScales();
  const isInSight = useInSight();
  const fillAll = async (): Promise<void> => {
    // The answer is null when the run went through, and a word when it could not. A word other
    // than the two below shows nothing here.
    const trouble = await states.fillAll();
    if (trouble === 'no products') MessageBar.show(S('settings.barcode_scale_no_products'), { kind: 'warning', seconds: 2 });
    if (trouble === 'offline') MessageBar.show(S('settings.barcode_scale_offline'), { kind: 'warning', seconds: 2 });
    // The cards say it too.
    if (trouble === null && isInSight()) await ask(ResultDialog, { states });
  };
  return (
    <>
      <div className={styles.bar}>
        <SwitchRow label={S('settings.barcode_scale_auto_sync')} isOn={setting('barcode_scale_auto_sync')} onSwitch={(isOn) => shared(BarcodeScaleSyncManager).setAutoSync(isOn)} />
        <TouchButton size="small" kind="primary" icon={<SyncIcon size={20} />} disabled={!scales.length} busy={states.isFilling} onClick={fillAll}>
          {S('settings.barcode_scale_one_key_sync')}
        </TouchButton>
      </div>
      {!scales.length && (
        <Notice icon={<ScaleIcon size={44} />} title={S('settings.barcode_scale_empty')}>
          {S('settings.barcode_scale_add_hint')}
        </Notice>
      )}
      {scales.map((scale) => (
        <ScaleCard key={scale.id} scale={scale} states={states} />
      ))}
    </>
  );
});

const ScaleCard = observer(function ScaleCard({ scale, states }: { scale: BarcodeScaleConfig; states: ScaleStates }) {
  const { id, name, brand, prefixCode: prefix, port } = scale;
  // Undefined until something has been recorded for this scale. The sync button asks for 'online'
  // exactly, so it is disabled for an unknown, a checking and an offline scale alike.
  const link = states.links.get(id);
  const edit = async (): Promise<void> => {
    const edited = await ask(ScaleEditDialog, { scale });
    // The dialog answers nothing when it is cancelled, and then neither the store nor the link is
    // touched.
    if (!edited) return;
    // Replaces by id within the list that changeScales hands in, not the one drawn here. A scale
    // that was deleted while the dialog was open therefore stays deleted, since map adds nothing.
    await changeScales((scales) => scales.map((other) => (other.id === id ? edited : other)));
    MessageBar.show(S('settings.barcode_scale_save_success'), { kind: 'success', seconds: 2 });
    // Checks the edited scale, because the one in this closure still has the old address and port.
    await states.check(edited);
  };
  const remove = async (): Promise<void> => {
    // Nothing is removed before the user has agreed; any falsy answer ends it here.
    if (!(await confirm({ title: S('settings.barcode_scale_delete_title'), content: S('settings.barcode_scale_delete_content', { name }), yes: S('common.delete'), danger: true }))) return;
    await changeScales((scales) => scales.filter((other) => other.id !== id));
    MessageBar.show(S('settings.barcode_scale_deleted'), { kind: 'warning', seconds: 2 });
  };
  return (
    <article className={styles.card}>
      <header>
        <h3>{name}</h3>
        <Badge color="info">{brand}</Badge>
        <LinkChip
          state={link}
          labels={{ checking: 'settings.barcode_scale_checking', online: 'settings.barcode_scale_online', offline: 'settings.barcode_scale_offline' }}
          onClick={() => states.check(scale)}
        />
      </header>
      <p>{S('settings.barcode_scale_ip_port_prefix', { address: `${BarcodeScaleConfig.fullIp(scale)}:${port}`, prefix })}</p>
      <Fill fill={states.fills.get(id)} />
      <div className={styles.actions}>
        <TouchButton size="small" kind="soft" disabled={link !== 'online'} onClick={() => ask(ScaleSyncDialog, { devices: [BarcodeScaleConfig.toDevice(scale)] }, { dismissible: false })}>
          {S('settings.barcode_scale_one_key_sync')}
        </TouchButton>
        <TouchButton size="small" kind="soft" onClick={edit}>
          {S('settings.barcode_scale_edit_title')}
        </TouchButton>
        <TouchButton size="small" kind="softDanger" onClick={remove}>
          {S('settings.barcode_scale_delete_title')}
        </TouchButton>
      </div>
    </article>
  );
});

/**
 * Lists how the last run went for each stored scale, read live from the same fills that the cards
 * draw.
 */
const ResultDialog = observer(function ResultDialog({ states, close }: { states: ScaleStates } & DialogProps<void>) {
  // The button, the confirm key and closing all lead through here, so the results are cleared
  // whichever way the dialog ends. The whole map is emptied, not just the entries listed.
  const end = (): void => {
    states.fills.clear();
    close();
  };
  const actions = (
    <TouchButton kind="primary" onClick={end}>
      {S('settings.barcode_scale_sync_ok')}
    </TouchButton>
  );
  return (
    <DialogFrame title={S('settings.barcode_scale_sync_result_title')} icon={<SyncIcon size={24} />} actions={actions} onConfirm={end} onClose={end}>
      <div className={styles.results}>
        <p className={styles.hint}>{S('settings.barcode_scale_syncable_hint')}</p>
        {storedScales().map(({ id, name }) => (
          <div key={id}>
            <b>{name}</b>
            <Fill fill={states.fills.get(id)} />
          </div>
        ))}
      </div>
    </DialogFrame>
  );
});
