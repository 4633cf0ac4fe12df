/*
 * Sets three panels side by side: the list of templates, the settings of the chosen one and its
 * preview. They share one state object made by the screen: the list selects a template, the rows
 * change the draft, and the preview redraws from that same draft. Which templates exist and which
 * is in use the list reads from the template service. Until there is a draft, the other two panels
 * show a hint.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { ReceiptTemplateModel } from '../../models/receipt-template-model';
import { ReceiptTemplateService } from '../../services/printing/receipt-template-service';
import { shared } from '../../utils/registry';
import { Panel } from '../../widgets/kit/panel';
import { TouchButton } from '../../widgets/kit/touch-button';
import { confirm } from '../../widgets/shell/layers/confirm';
import { CheckIcon, CloseIcon, EyeIcon, PlusIcon, PrinterIcon, ReceiptIcon, StarIcon, TuneIcon } from '../../widgets/shell/icons';
import { ask } from '../../widgets/shell/layers/navigator';
import { AddTemplateDialog } from './add-template-dialog';
import { ElementRow } from './element-row';
import { DocumentIcon } from './icons';
import { sections } from './receipt-elements';
import { ReceiptPreview } from './receipt-preview';
import { ReceiptTemplateState } from './receipt-template-state';
import styles from './receipt-template-screen.module.css';

/** Where the shop chooses and shapes the layout of its receipts. */
export const ReceiptTemplateScreen = observer(function ReceiptTemplateScreen() {
  // Made once per visit, so redraws keep the draft in hand.
  const [state] = useState(() => new ReceiptTemplateState());
  // React takes what `open` returns as the cleanup for leaving the screen, so it may return a
  // function or nothing, but not a promise.
  useEffect(() => state.open(), [state]);
  return (
    <div className={styles.screen}>
      <TemplateList state={state} />
      <Configuration state={state} />
      <Panel isSide icon={<EyeIcon size={22} />} title={S('settings.rt_preview_title')}>
        <div className={styles.preview}>{state.draft ? <ReceiptPreview template={state.draft} shopName={state.shopName} /> : S('settings.rt_no_preview')}</div>
      </Panel>
    </div>
  );
});

const TemplateList = observer(function TemplateList({ state }: { state: ReceiptTemplateState }) {
  const store = shared(ReceiptTemplateService);
  const current = store.getCurrentTemplate();
  // A cancelled dialog answers undefined and an unfilled one an empty string; neither adds a
  // template.
  const add = async () => {
    const name = await ask(AddTemplateDialog, {});
    if (name) await state.add(name);
  };
  // Deletes only after a yes. That the default template is spared rests on the list below, which
  // gives it no delete button; nothing here checks it.
  const remove = async (template: ReceiptTemplateModel) => {
    if (await confirm({ title: S('printing.template_delete'), content: S('printing.template_delete_question', { name: template.name }), yes: S('common.delete'), danger: true })) await state.remove(template);
  };
  // Two marks that can sit on different templates: `aria-current` is the one being edited,
  // `data-in-use` the one the service holds as current. They part when another template is
  // selected but not applied.
  return (
    <Panel isSide icon={<ReceiptIcon size={22} />} title={S('settings.rt_title')}>
      <ul className={styles.templates}>
        {store.getAllTemplates().map((template) => (
          <li key={template.id} className={styles.template} aria-current={template.id === state.draft?.id} data-in-use={template.id === current?.id || undefined}>
            <button type="button" className={styles.name} onClick={() => state.select(template)}>
              {template.isDefault ? <StarIcon size={20} /> : <DocumentIcon size={20} />}
              <span>
                {template.name}
                {template.id === current?.id && <small>{S('settings.rt_in_use')}</small>}
              </span>
            </button>
            {!template.isDefault && (
              <button type="button" className={styles.remove} aria-label={`${S('common.delete')} ${template.name}`} onClick={() => void remove(template)}>
                <CloseIcon size={20} />
              </button>
            )}
          </li>
        ))}
      </ul>
      <TouchButton kind="primary" wide className={styles.add} icon={<PlusIcon />} onClick={() => void add()}>
        {S('settings.rt_add_custom')}
      </TouchButton>
    </Panel>
  );
});

const Configuration = observer(function Configuration({ state }: { state: ReceiptTemplateState }) {
  const { draft, isInUse } = state;
  // Everything below reads fields of the draft, so this return has to come first.
  if (!draft) return <p className={styles.empty}>{S('settings.rt_select_template')}</p>;
  // The state's methods are handed over without their object and so must be bound to it. Applying
  // is barred for the template already in use, but saving is not, since its draft may still have
  // changed.
  const actions = (
    <>
      <TouchButton size="small" icon={<PrinterIcon />} onClick={state.testPrint}>
        {S('settings.rt_test_print')}
      </TouchButton>
      <TouchButton size="small" kind="go" icon={<CheckIcon />} disabled={isInUse} onClick={state.apply}>
        {S(isInUse ? 'settings.rt_in_use' : 'settings.rt_apply')}
      </TouchButton>
      <TouchButton size="small" kind="primary" onClick={state.save}>
        {S('common.save')}
      </TouchButton>
    </>
  );
  // Each row gets its element straight from the draft and writes back through the state, so the
  // preview beside it shows a change without a save.
  return (
    <Panel isSide icon={<TuneIcon size={22} />} title={draft.name} actions={actions}>
      <div className={styles.sections}>
        {sections.map(({ title, elements }) => (
          <section key={title}>
            <h3>{S(title)}</h3>
            {elements.map((name) => (
              <ElementRow key={name} name={name} element={draft[name]} state={state} />
            ))}
          </section>
        ))}
      </div>
    </Panel>
  );
});
