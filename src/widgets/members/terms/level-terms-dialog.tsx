/*
 * Offers a level's main terms in one narrow dialog, for an existing level or a new one. It uses
 * the same form, the same saving and the same cashback part as the full editor, and merely shows
 * fewer fields. What it leaves out is still in the form, with the values of the level or the
 * defaults of the model.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import { MemberLevel } from '../../../models/member-level';
import { Card } from '../../kit/fields';
import { FormDialog, FormRow } from '../../kit/form-dialog';
import { TypedField } from '../../kit/typed-field';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { levelForm } from './level-form';
import { Cashback } from './member-level-edit-dialog';
import { saveLevel } from './save-level';

/** The short editor: what a level is called, what it grants, and who reaches it. A new one comes after so many others. */
export const editLevelTerms = (level: MemberLevel | null, place: number): Promise<void> => ask(LevelTermsDialog, { level, place }, { dismissible: false, name: 'LevelTermsDialog' });

/**
 * `place` matters only for a new level; one that is edited keeps its own order.
 */
const LevelTermsDialog = observer(function LevelTermsDialog({ level, place, close }: { level: MemberLevel | null; place: number } & DialogProps<void>) {
  // Built once, so typing survives each render. With a `place` of 3, a new level starts with a
  // `sort_order` of 3. The keys are spelled as in the server's records, because the model reads it
  // like one of them.
  const [form] = useState(() => levelForm(level ?? MemberLevel.fromJson({ level_name: '', sort_order: place })));
  const save = async (): Promise<void> => {
    // `saveLevel` gets the level as it was opened, or null for a new one, beside the form. Unless
    // it succeeds, the dialog stays open with everything that was typed.
    if (await saveLevel(form, level)) close();
  };
  return (
    <FormDialog title={S(level ? 'member_management.level_edit_title' : 'member_management.level_add_title')} width={820} isSaving={form.isSaving} saveLabel={S(level ? 'common.save' : 'common.add')} onSave={save} onClose={() => close()}>
      <Card title="member_management.basic_info">
        <FormRow>
          <TypedField form={form} name="levelName" label="member_management.level_name_label" isRequired />
          <TypedField form={form} name="levelCode" label="member_management.level_code" placeholder={S('member_management.level_code_hint')} />
        </FormRow>
        <FormRow>
          <TypedField form={form} name="discountRate" suffix="%" />
          <TypedField form={form} name="pointsRatio" suffix="×" />
        </FormRow>
        <small>{S('member_management.discount_rate_hint')}</small>
      </Card>
      <Card title="member_management.upgrade_terms">
        <FormRow>
          <TypedField form={form} name="minPoints" label="member_management.min_points" />
          <TypedField form={form} name="minAmount" label="member_management.min_amount_term" unit="¥" />
        </FormRow>
      </Card>
      <Card title="member_management.cashback_settings">
        <Cashback form={form} part="principal" isShort />
        <Cashback form={form} part="gift" isShort />
      </Card>
    </FormDialog>
  );
});
