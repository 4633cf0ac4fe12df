/*
 * Draws a card for each server of electronic shelf labels, with keys to test, fill, edit and
 * delete it. The states object does the work and keeps links and fills by server id, which the
 * cards read as they are drawn. The handlers here wait for its answers and turn them into
 * messages. Editing is passed up to the parent.
 */
import { observer } from 'mobx-react-lite';
import { S, textOf } from '../../l10n/localization-service';
import { type ElectronicPriceTagConfig, priceTagFields } from '../../models/electronic-price-tag';
import { errorText } from '../../utils/error-text';
import { Badge } from '../kit/badge';
import { FailureNotice, Notice } from '../kit/notice';
import { TouchButton } from '../kit/touch-button';
import { ScreenIcon } from '../shell/icons';
import { confirm } from '../shell/layers/confirm';
import { MessageBar } from '../shell/messages/message-bar';
import { Fill } from './fill';
import styles from './label-scales.module.css';
import { LinkChip } from './link-chip';
import type { PriceTagStates } from './price-tag-states';

/** The first two things that tell one server from another, and no secrets. */
const summaryOf = ({ brand, extra }: ElectronicPriceTagConfig): string =>
  priceTagFields(brand)
    .filter(({ key, obscure }) => !obscure && extra[key])
    .slice(0, 2)
    .map(({ key, label }) => `${textOf(label).split(' ')[0]}: ${extra[key]}`)
    .join('  |  ');

interface PriceTagCardsProps {
  /**
   * Shared with the form, so the draft read here is the one being edited there.
   */
  states: PriceTagStates;
  /** Whether the draft is in sight. */
  isEditing: boolean;
  onEdit: (server: ElectronicPriceTagConfig) => void;
}

/** The servers of the shop's electronic shelf labels. */
export const PriceTagCards = observer(function PriceTagCards({ states, isEditing, onEdit }: PriceTagCardsProps) {
  const { list, servers, draft, isFilling } = states;
  const test = async (server: ElectronicPriceTagConfig): Promise<void> => {
    const trouble = await states.test(server);
    // Null means that the connection works, and a text tells what went wrong. Undefined or an
    // empty text shows no message, which is why null is compared strictly.
    if (trouble === null) MessageBar.show(S('label_scales.connection_works'), { kind: 'success', seconds: 2 });
    else if (trouble) MessageBar.show(S('label_scales.connection_failed', { error: trouble }), { kind: 'error' });
  };
  const fill = async (server: ElectronicPriceTagConfig): Promise<void> => {
    const result = await states.fill(server);
    // Without a result nothing is said. A failure that brings no message of its own is told as
    // unknown.
    if (result?.success) MessageBar.show(S('label_scales.tags_done', { count: result.sent }), { kind: 'success', seconds: 2 });
    else if (result) MessageBar.show(S('settings.barcode_scale_sync_failed_msg', { error: result.message ?? S('common.unknown') }), { kind: 'error' });
  };
  const remove = async ({ id, name }: ElectronicPriceTagConfig): Promise<void> => {
    // Nothing is removed before the user agrees; any other answer leaves the server as it is.
    if (!(await confirm({ title: S('label_scales.delete_tag'), content: S('settings.barcode_scale_delete_content', { name }), yes: S('common.delete'), danger: true }))) return;
    // The message of success stands behind the await, so a removal that throws skips it and
    // reports the error instead.
    try {
      await states.remove(id);
      MessageBar.show(S('settings.barcode_scale_deleted'), { kind: 'warning', seconds: 2 });
    } catch (error) {
      MessageBar.show(S('label_scales.tag_not_saved', { error: errorText(error) }), { kind: 'error' });
    }
  };
  // Only a first load that failed takes the place of the cards. When a later one fails, the
  // earlier answer stays in sight.
  if (list.error && !list.answer) return <FailureNotice error={list.error} retry={states.load} />;
  // Waits for an answer: until then an empty list means only that nothing has been read, and no
  // hint is shown.
  if (list.answer && !servers.length) {
    return (
      <Notice icon={<ScreenIcon size={44} />} title={S('label_scales.no_tags')}>
        {S('label_scales.no_tags_hint')}
      </Notice>
    );
  }
  // A card is marked as current only while the form is in sight and holds that server. isFilling
  // is one flag for all servers, so it disables the fill key on every card, while test, edit and
  // delete stay usable.
  return servers.map((server) => (
    <article key={server.id} className={styles.card} aria-current={isEditing && server.id === draft.id}>
      <header>
        <h3>{server.name}</h3>
        <Badge color="info">{server.brand}</Badge>
        <LinkChip
          state={states.links.get(server.id)}
          labels={{ checking: 'settings.barcode_scale_checking', online: 'label_scales.connected', offline: 'label_scales.not_connected' }}
          untried="label_scales.test"
          onClick={() => test(server)}
        />
      </header>
      <p dir="auto">{summaryOf(server)}</p>
      <Fill fill={states.fills.get(server.id)} />
      <div className={styles.actions}>
        <TouchButton size="small" kind="soft" disabled={isFilling} onClick={() => fill(server)}>
          {S('settings.barcode_scale_one_key_sync')}
        </TouchButton>
        <TouchButton size="small" kind="soft" onClick={() => onEdit(server)}>
          {S('label_scales.edit_server')}
        </TouchButton>
        <TouchButton size="small" kind="softDanger" onClick={() => remove(server)}>
          {S('settings.barcode_scale_delete_title')}
        </TouchButton>
      </div>
    </article>
  ));
});
