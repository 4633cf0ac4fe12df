/*
 * Shows the fields of a batch and hands the finished batch to whoever opened the dialog. A
 * BatchEntryForm holds the typed texts, the errors and the computed expiry date; the dialog draws
 * them and passes input back. Saving runs the form's checks first: a batch closes the dialog with
 * a result, a refusal leaves it open with the errors beside their fields. Cancelling closes it
 * without a result.
 */
import { InputWrapper, Textarea, TextInput } from '@mantine/core';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import { DayPicker } from '../../kit/day-picker';
import { TouchButton } from '../../kit/touch-button';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { CalendarIcon } from '../../shell/icons';
import type { DialogProps } from '../../shell/layers/navigator';
import { allowSystemKeyboard } from '../../shell/keys/system-keyboard-gate';
import styles from './batch-entry-dialog.module.css';
import { type BatchData, BatchEntryForm, type BatchSource } from './batch-entry-form';
import { PackageIcon } from '../catalogue-icons';

/** Takes the dates of goods that a purchase brings in. It stores nothing: that waits until the purchase is approved. */
export const BatchEntryDialog = observer(function BatchEntryDialog({ close, ...source }: BatchSource & DialogProps<{ success: true; batch_data: BatchData }>) {
  // The form is made on the first render and kept, so that what was typed survives later ones. A
  // changed source after that no longer reaches it.
  const [form] = useState(() => new BatchEntryForm(source));
  // Serves both the primary button and the frame's onConfirm, so both ways pass the same checks.
  // With a quantity of '-1' form.save returns null, close is not called, and the observer shows
  // the new errors.
  const save = (): void => {
    const batch = form.save();
    if (batch) close({ success: true, batch_data: batch });
  };
  const title = (
    <div className={styles.title}>
      {S('batch_entry.title')}
      <small>{source.productName}</small>
    </div>
  );
  // Calling close without a value is how the opener tells a cancelled dialog from a saved one.
  const actions = (
    <>
      <TouchButton onClick={() => close()}>
        {S('common.cancel')}
      </TouchButton>
      <TouchButton kind="primary" onClick={save}>{S('batch_entry.save')}</TouchButton>
    </>
  );
  // The production date and the shelf life go through setters, as one clears its old error and the
  // other drops whatever is not a digit; the remaining fields are assigned directly. The expiry
  // date is no input because it follows from those two. The cost has no error to show: the form
  // turns a blank or unreadable one into null.
  return (
    <DialogFrame title={title} icon={<PackageIcon size={28} />} width={450} actions={actions} onConfirm={save} onClose={() => close()}>
      <div ref={allowSystemKeyboard} className={styles.fields}>
        <DayPicker
          className={styles.wide}
          w={undefined}
          label={S('batch_entry.production_date')}
          placeholder={S('batch_entry.production_hint')}
          valueFormat="YYYY-MM-DD"
          minDate="2020-01-01"
          leftSection={<CalendarIcon size={20} />}
          value={form.productionDate}
          error={form.errors.productionDate}
          onPick={form.setProductionDate}
        />
        <TextInput label={S('batch_entry.shelf_life')} data-figure placeholder="365" value={form.shelfLife} error={form.errors.shelfLife} onChange={({ currentTarget }) => form.setShelfLife(currentTarget.value)} />
        <InputWrapper label={S('batch_entry.expiry_date')}>
          <div className={styles.expiry} data-known={form.expiryDate ? true : undefined}>
            {form.expiryDate ?? S('batch_entry.computed')}
          </div>
        </InputWrapper>
        <TextInput label={S('batch_entry.quantity')} data-figure placeholder="0" value={form.quantity} error={form.errors.quantity} onChange={({ currentTarget }) => (form.quantity = currentTarget.value)} />
        <TextInput label={S('batch_entry.cost')} data-figure placeholder="0.00" value={form.purchasePrice} onChange={({ currentTarget }) => (form.purchasePrice = currentTarget.value)} />
        <Textarea className={styles.wide} label={S('batch_entry.remark')} placeholder={S('batch_entry.optional')} rows={2} value={form.remark} onChange={({ currentTarget }) => (form.remark = currentTarget.value)} />
      </div>
    </DialogFrame>
  );
});
