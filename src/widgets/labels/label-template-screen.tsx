/*
 * Puts the parts of the label editor on one screen around a single LabelEditor: a choice in the
 * list or an edit in the panel reaches the sheet through it. Until the editor has opened its store
 * there is just a wheel. With no template in hand, a notice takes the place of bar, sheet and
 * fields.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { Notice } from '../kit/notice';
import { Wheel } from '../kit/wheel';
import { EditorToolbar } from './editor-toolbar';
import { FieldsBar } from './fields-bar';
import { TagIcon } from './icons';
import { LabelEditor } from './label-editor';
import { LabelSheet } from './label-sheet';
import styles from './label-template-screen.module.css';
import { PropertyPanel } from './property-panel';
import { TemplateBar } from './template-bar';
import { TemplateList } from './template-list';

/** Where the shop draws its labels, as they print. */
export const LabelTemplateScreen = observer(function LabelTemplateScreen() {
  // The function form makes one editor per mount and not one per drawing.
  const [editor] = useState(() => new LabelEditor());
  // void drops the promise, as an effect may return nothing but a cleanup.
  useEffect(() => void editor.open(), [editor]);
  if (editor.isLoading) {
    return (
      <div className={styles.loading} aria-busy>
        <Wheel size={40} />
      </div>
    );
  }
  const { template } = editor;
  return (
    <div className={styles.screen}>
      <TemplateList editor={editor} />
      <section>
        <EditorToolbar editor={editor} />
        {template ? (
          <>
            <TemplateBar editor={editor} template={template} />
            <LabelSheet editor={editor} template={template} />
            <FieldsBar editor={editor} />
          </>
        ) : (
          <Notice icon={<TagIcon size={64} />} title={S('label_editor.select_or_create_template')} />
        )}
      </section>
      <PropertyPanel editor={editor} />
    </div>
  );
});
