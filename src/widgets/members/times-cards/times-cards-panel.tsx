/*
 * Shows the active times card templates as coloured cards, with buttons to add, edit and delete
 * them. The templates come through useStored, which is given the name of their table, and
 * PanelFrame receives them together with the notice for an empty list. The handlers for editing
 * and deleting go to the dialog or the service and don't touch the list themselves.
 */
import { S } from '../../../l10n/localization-service';
import { coveredProducts, TimesCardTemplate } from '../../../models/times-card-template';
import { TimesCardConfigService } from '../../../services/members/times-cards/times-card-config-service';
import { shared } from '../../../utils/registry';
import { Notice } from '../../kit/notice';
import { TouchButton } from '../../kit/touch-button';
import { useStored } from '../../kit/use-stored';
import { CardIcon, PlusIcon, RefreshIcon } from '../../shell/icons';
import { confirm } from '../../shell/layers/confirm';
import { attemptChange } from '../terms/attempt-change';
import { PanelFrame } from '../terms/panel-frame';
import { offerColor, yuan } from '../terms/recharge-packages-panel';
import styles from '../terms/recharge-packages-panel.module.css';
import { editTimesCard } from './times-card-config-dialog';

/** The kinds of times cards that the shop sells. It fills its place. */
export function TimesCardsPanel() {
  // The refresh button and PanelFrame share this one `reload`, so both read the templates again in
  // the same way.
  const { latest, reload } = useStored(['member_times_card_config'], () => shared(TimesCardConfigService).getActiveTimesCardTemplates());
  const actions = (
    <>
      <TouchButton size="small" icon={<RefreshIcon size={20} />} aria-label={S('member_management.refresh')} onClick={reload} />
      <TouchButton kind="go" size="small" icon={<PlusIcon size={20} />} onClick={() => void editTimesCard(null)}>
        {S('member_management.add_times_card')}
      </TouchButton>
    </>
  );
  const empty = (
    <Notice icon={<CardIcon size={44} />} title={S('member_management.no_times_card_config')}>
      {S('member_management.add_times_card_hint')}
    </Notice>
  );
  // The child function gets the templates from PanelFrame rather than from `latest`, so it needs
  // no test of its own for a missing list. Colours go by position, not by template: once the card
  // at index 1 is gone, the one from index 2 moves up and takes offerColor(1).
  return (
    <PanelFrame icon={<CardIcon size={24} />} title={S('member_management.times_card_config_title')} actions={actions} list={latest} reload={reload} empty={empty}>
      {(templates) => (
        <div className={styles.cards}>
          {templates.map((template, index) => (
            <TemplateCard key={template.id} template={template} color={offerColor(index)} />
          ))}
        </div>
      )}
    </PanelFrame>
  );
}

/**
 * Deletes only after a yes; any other answer ends here with nothing changed. attemptChange gets
 * the deletion as a function, along with the texts for success and failure.
 */
async function remove({ id, cardName }: TimesCardTemplate): Promise<void> {
  const question = { title: S('member_management.confirm_delete'), content: S('member_management.confirm_delete_times_card', { name: cardName }), yes: S('member_management.delete'), danger: true };
  if (!(await confirm(question))) return;
  // `id!` relies on the template having been stored, which holds for the cards drawn here, as they
  // come from the service's list.
  await attemptChange(() => shared(TimesCardConfigService).deleteTimesCardTemplate(id!), { done: S('member_management.times_card_deleted'), failed: S('member_management.delete_failed') });
}

function TemplateCard({ template, color }: { template: TimesCardTemplate; color: string }) {
  // flatMap drops products without a name, because an empty array adds nothing: the names "A", ""
  // and "B" become ["A", "B"]. If none is left, the line below the validity isn't drawn at all.
  const products = coveredProducts(template.applicableProducts).flatMap(({ name }) => name || []);
  return (
    <article className={styles.card} style={{ borderColor: color }}>
      <h3>{template.cardName}</h3>
      <strong>{S('member_management.times', { count: template.totalTimes })}</strong>
      <span dir="ltr">{yuan(template.salePrice)}</span>
      <p>
        {S('member_management.validity')}
        <b>{TimesCardTemplate.validityText(template)}</b>
      </p>
      {products.length > 0 && <small>{products.join('、')}</small>}
      <footer>
        <TouchButton kind="soft" size="small" onClick={() => void editTimesCard(template)}>
          {S('member_management.edit')}
        </TouchButton>
        <TouchButton kind="softDanger" size="small" onClick={() => remove(template)}>
          {S('member_management.delete')}
        </TouchButton>
      </footer>
    </article>
  );
}
