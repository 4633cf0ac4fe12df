/*
 * Lists the label templates grouped by kind, with a button that creates a new one and the scan
 * mode card below. The kinds come from labelKinds and the templates from the shared service, while
 * the editor holds which template is open. Tapping a card hands that template to the editor, whose
 * change then moves the mark to it.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import type { SavedLabelTemplate } from '../../models/saved-label-template';
import { LabelTemplateService } from '../../services/labels/label-template-service';
import { shared } from '../../utils/registry';
import { IconButton } from '../kit/icon-button';
import { Panel } from '../kit/panel';
import { PlusIcon } from '../shell/icons';
import { ask } from '../shell/layers/navigator';
import { CreateTemplateDialog } from './create-template-dialog';
import { TagIcon } from './icons';
import type { LabelEditor } from './label-editor';
import { labelKinds } from './label-kinds';
import { ScaleBarcodeModeCard } from './scale-barcode-mode-card';
import styles from './template-list.module.css';
import { sizeText } from './template-size';

export const TemplateList = observer(function TemplateList({ editor }: { editor: LabelEditor }) {
  // The dialog receives the editor's create function and does the creating through it; the result
  // of asking is not used here.
  const add = (
    <IconButton className={styles.add} title={S('label_editor.new_template')} aria-label={S('label_editor.new_template')} onClick={() => void ask(CreateTemplateDialog, { create: editor.create })}>
      <PlusIcon size={24} />
    </IconButton>
  );
  return (
    <Panel isSide icon={<TagIcon size={22} />} title={S('label_editor.template_list')} actions={add}>
      <div className={styles.groups}>
        {labelKinds.map(({ type, title, Icon }) => {
          // Read during the render, so the count, the cards and the text for an empty kind all
          // come from the same list. A kind without templates keeps its heading and shows 0.
          const templates = shared(LabelTemplateService).getTemplatesByType(type);
          return (
            <section key={type}>
              <h3>
                <Icon size={18} />
                {S(title)}
                <small>
                  {templates.length}
                  {S('label_editor.count_unit')}
                </small>
              </h3>
              {templates.map((template) => (
                <TemplateCard key={template.id} template={template} isHere={template.id === editor.template?.id} onClick={() => editor.choose(template)} />
              ))}
              {templates.length === 0 && <p>{S('label_editor.no_template')}</p>}
            </section>
          );
        })}
      </div>
      <ScaleBarcodeModeCard />
    </Panel>
  );
});

/**
 * The card knows nothing of the editor: the list compares ids, not objects, and passes the answer
 * in as isHere. When false, it becomes undefined so that aria-current is left out altogether.
 */
const TemplateCard = ({ template, isHere, onClick }: { template: SavedLabelTemplate; isHere: boolean; onClick: () => void }) => (
  <button type="button" className={styles.card} aria-current={isHere || undefined} onClick={onClick}>
    <b>{template.name}</b>
    <span>
      <bdi dir="ltr">{sizeText(template)}mm</bdi>
      {template.isDefault && <small>{S('label_editor.default_tag')}</small>}
    </span>
  </button>
);
