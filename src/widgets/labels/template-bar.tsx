/*
 * Shows the name, size and element count of one template, with a row of buttons that act on it as
 * a whole. The work itself is done by the editor; this code only asks first where something would
 * be lost, and passes the editor's rotation on to the test print. Resetting and deleting go
 * through a confirm dialog, the other actions run at once.
 */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { S } from '../../l10n/localization-service';
import type { SavedLabelTemplate } from '../../models/saved-label-template';
import { TapShield } from '../kit/tap-shield';
import { useWork } from '../kit/use-work';
import { CopyIcon, PrinterIcon, RefreshIcon, StarIcon, TrashIcon } from '../shell/icons';
import { confirm } from '../shell/layers/confirm';
import { ask } from '../shell/layers/navigator';
import { MessageBar } from '../shell/messages/message-bar';
import { TurnIcon } from './icons';
import type { LabelEditor } from './label-editor';
import styles from './template-bar.module.css';
import { sizeText } from './template-size';
import { TestPrintDialog } from './test-print-dialog';

interface TemplateBarProps {
  editor: LabelEditor;
  template: SavedLabelTemplate;
}

/** What is done to a template as a whole. */
export const TemplateBar = observer(function TemplateBar({ editor, template }: TemplateBarProps) {
  // The rotation is read from the editor while drawing, so the angle on the turn button follows
  // it. The test print gets the value of that same render. turnLabel is handed over as a bare
  // reference and must therefore work without its receiver.
  return (
    <div className={styles.bar}>
      <div className={styles.about}>
        <b>{template.name}</b>
        <small>
          <bdi dir="ltr">{sizeText(template)}mm</bdi> · {template.elements.length}
          {S('label_editor.elements_count')}
        </small>
      </div>
      <Action color="success" icon={<PrinterIcon size={20} />} onClick={() => ask(TestPrintDialog, { template, rotation: editor.templateRotation })}>
        {S('label_editor.test_print')}
      </Action>
      <Action icon={<StarIcon size={20} />} onClick={() => editor.makeDefault(template)}>
        {S('label_editor.set_default')}
      </Action>
      <Action icon={<CopyIcon size={20} />} onClick={() => editor.copy(template)}>
        {S('label_editor.copy')}
      </Action>
      <Action icon={<RefreshIcon size={20} />} onClick={() => reset(editor, template)}>
        {S('label_editor.reset')}
      </Action>
      <Action color="warning" icon={<TurnIcon size={20} />} onClick={editor.turnLabel}>
        {S('label_editor.rotate')}
        {editor.templateRotation}°
      </Action>
      <Action color="danger" icon={<TrashIcon size={20} />} onClick={() => remove(editor, template)}>
        {S('label_editor.delete')}
      </Action>
      <TapShield of={template.id} />
    </div>
  );
});

/**
 * Handlers return their promise instead of dropping it, so that useWork receives it. Without a
 * color the data-color attribute is left out and the plain style applies.
 */
function Action({ color, icon, onClick, children }: { color?: 'success' | 'warning' | 'danger'; icon: ReactNode; onClick: () => unknown; children: ReactNode }) {
  const { click } = useWork(onClick);
  return (
    <button type="button" className={styles.action} data-color={color} onClick={click}>
      {icon}
      <span>{children}</span>
    </button>
  );
}

/**
 * Nothing changes unless the question is answered with yes.
 */
async function reset(editor: LabelEditor, template: SavedLabelTemplate): Promise<void> {
  const { name, presetId } = template;
  // The start of presetId picks the question: an id such as 'custom_1' asks with the text for
  // custom templates, any other id with the one for presets. Both texts take the template's name.
  const content = S(presetId.startsWith('custom_') ? 'label_editor.confirm_reset_custom' : 'label_editor.confirm_reset_preset', { name });
  if (await confirm({ title: S('label_editor.confirm_reset'), content, yes: S('label_editor.reset'), no: S('label_editor.cancel'), danger: true })) await editor.reset(template);
}

async function remove(editor: LabelEditor, template: SavedLabelTemplate): Promise<void> {
  // A template the editor will not let go is refused before the question, so nobody confirms a
  // deletion that cannot follow.
  if (!editor.mayDelete(template)) return MessageBar.show(S('label_editor.builtin_cannot_delete'), { kind: 'warning' });
  const content = `${S('label_editor.confirm_delete_template')} "${template.name}" ?`;
  if (await confirm({ title: S('label_editor.confirm_delete'), content, yes: S('label_editor.delete'), no: S('label_editor.cancel'), danger: true })) await editor.delete(template);
}
