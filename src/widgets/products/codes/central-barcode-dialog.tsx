/*
 * Lets a cashier complete a scanned product and save it. Each opening has one
 * `CentralBarcodeForm`, which holds the values and the rules; the components here observe it and
 * write into it. The number pad and the physical keys meet in `form.pressKey`, which writes into
 * whichever price is active. Saving yields an outcome that either closes the dialog with the
 * stored product or leaves it open and points to what is wrong. Cancelling closes it without an
 * answer.
 */
import { Select, TextInput } from '@mantine/core';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { Product } from '../../../models/product';
import type { LibraryRecord } from '../../../services/products/codes/central-barcode-service';
import type { ProductChoice } from '../../../services/products/product-choices';
import { SmartImage } from '../../pictures/smart-image';
import { tellTaken } from '../form/product-taken';
import { TouchButton } from '../../kit/touch-button';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { CheckIcon, EditIcon, PictureIcon } from '../../shell/icons';
import { useKeys } from '../../shell/keys/keyboard';
import { goToField, isTextField } from '../../shell/keys/text-field';
import { MessageBar } from '../../shell/messages/message-bar';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { allowSystemKeyboard } from '../../shell/keys/system-keyboard-gate';
import { CloudIcon } from '../catalogue-icons';
import styles from './central-barcode-dialog.module.css';
import { CentralBarcodeForm, type PriceField } from './central-barcode-form';

/** Has a cashier complete a scanned product that the shop does not know yet. Answers it as it was stored. */
export const CentralBarcodeDialog = {
  show: (barcode: string, found: LibraryRecord): Promise<Product | undefined> => ask(BarcodeDialog, { barcode, found }, { dismissible: false, name: 'CentralBarcodeDialog' }),
};

const BarcodeDialog = observer(function BarcodeDialog({ barcode, found, close }: { barcode: string; found: LibraryRecord } & DialogProps<Product>) {
  const [form] = useState(() => new CentralBarcodeForm(barcode, found));
  useEffect(() => {
    // Focusing the retail box also makes it the active price. The lists load meanwhile, so a price
    // can be typed before they arrive; `load` catches its own errors and logs them.
    goToField('retail');
    void form.load();
  }, [form]);

  const cancel = (): void => {
    // While a save is running the dialog stays, so that its outcome still finds it open and the
    // stored product reaches the caller.
    if (!form.isSaving) close();
  };
  const save = async (): Promise<void> => {
    const outcome = await form.save();
    if (outcome.kind === 'saved') return close(outcome.product);
    // The dialog stays open here, with everything that was entered.
    if (outcome.kind === 'taken') return tellTaken(outcome.by);
    // Field and message come independently. A missing name has only a field, which shows its own
    // error; a missing category has only a message; a wrong price has both. A save pressed again
    // during a save has neither, so nothing happens.
    if (outcome.field) goToField(outcome.field);
    if (outcome.message) MessageBar.show(outcome.message, { kind: 'error' });
  };
  // Answers whether the key was used. A text field that can be written in keeps its keys, so
  // digits typed into the name stay there; with the focus elsewhere, or in a read-only field, they
  // go into the active price.
  const type = ({ key, target }: KeyboardEvent): boolean => {
    if (isTextField(target) && !target.readOnly) return false;
    // Physical keys are translated into the characters of the pad. Only digits, the point and
    // Backspace count: clearing with `C` is left to the pad, and a typed letter is not used.
    if (key === 'Backspace') form.pressKey('⌫');
    else if (/^[\d.]$/.test(key)) form.pressKey(key);
    else return false;
    return true;
  };
  // `rememberPrices` notes the prices as they stand and answers a function that brings them back,
  // with which `useKeys` can take back digits already written into a price.
  useKeys(type, { remember: form.rememberPrices });

  const title = (
    <span className={styles.title}>
      {S(form.isKnown ? 'dialogs.central_barcode.cloud_product' : 'dialogs.central_barcode.quick_entry')}
      <small>
        <kbd>ESC</kbd> {S('common.cancel')}
        <kbd>Enter</kbd> {S('common.confirm')}
      </small>
    </span>
  );
  const actions = (
    <>
      <p className={styles.hint}>{S(form.isKnown ? 'dialogs.central_barcode.known_hint' : 'dialogs.central_barcode.new_hint')}</p>
      <TouchButton disabled={form.isSaving} onClick={cancel}>
        {S('common.cancel')}
      </TouchButton>
      <TouchButton kind="primary" style={form.isKnown ? undefined : { background: 'var(--warning)' }} disabled={form.isSaving} icon={<CheckIcon size={22} />} onClick={() => void save()}>
        {S(form.isSaving ? 'dialogs.central_barcode.saving' : 'dialogs.central_barcode.confirm_add_cart')}
      </TouchButton>
    </>
  );
  return (
    <DialogFrame title={title} icon={form.isKnown ? <CloudIcon size={28} /> : <EditIcon size={28} />} width={900} actions={actions} onConfirm={() => void save()} onClose={cancel}>
      <div className={styles.columns} data-known={form.isKnown || undefined}>
        <div className={styles.picture}>
          <SmartImage image={form.image} width={120} height={120} radius={10} errorView={<NoPicture />} />
          <code>{barcode}</code>
        </div>
        <Fields form={form} />
        <NumberPad form={form} />
      </div>
    </DialogFrame>
  );
});

function NoPicture() {
  return (
    <div className={styles.noPicture}>
      <PictureIcon size={40} />
      {S('dialogs.central_barcode.no_image')}
    </div>
  );
}

const Fields = observer(function Fields({ form }: { form: CentralBarcodeForm }) {
  const label = S('dialogs.central_barcode.product_name');
  // Builds one drop-down. `Select` works with strings, so an id of 7 travels as "7" and is
  // compared as text on the way back. The entry with the empty value matches no id and thus
  // becomes null. It is also the way to clear a choice, since `allowDeselect` is off and picking
  // the chosen entry again changes nothing.
  const choice = (name: string, choices: readonly ProductChoice[], chosen: ProductChoice | null, choose: (choice: ProductChoice | null) => void) => (
    <Select
      label={name}
      data={[{ value: '', label: S('dialogs.central_barcode.please_select') }, ...choices.map(({ id, name }) => ({ value: String(id), label: name }))]}
      value={chosen ? String(chosen.id) : ''}
      allowDeselect={false}
      onChange={(id) => choose(choices.find((other) => String(other.id) === id) ?? null)}
    />
  );
  return (
    <div className={styles.fields}>
      <TextInput
        ref={allowSystemKeyboard}
        className={styles.wide}
        name="name"
        label={`${label} *`}
        value={form.name}
        error={form.isNameMissing && `${S('common.please_enter')}${label}`}
        onChange={({ currentTarget }) => form.setName(currentTarget.value)}
      />
      <PriceBox form={form} field="retail" label={S('dialogs.central_barcode.retail_price')} />
      <PriceBox form={form} field="purchase" label={S('dialogs.central_barcode.purchase_price')} />
      {choice(S('dialogs.central_barcode.category'), form.categories, form.category, (category) => (form.category = category))}
      {choice(S('dialogs.central_barcode.unit'), form.units, form.unit, (unit) => (form.unit = unit))}
      <div className={styles.wide}>{choice(S('dialogs.central_barcode.supplier'), form.suppliers, form.supplier, (supplier) => (form.supplier = supplier))}</div>
    </div>
  );
});

/** A field, though no text field: the keys write into whichever was chosen last. It has a name, as fields do, by which the cursor finds it. */
const PriceBox = observer(function PriceBox({ form, field, label }: { form: CentralBarcodeForm; field: PriceField; label: string }) {
  // Runs on focus, so a click, the Tab key and `goToField` all switch the price that the keys
  // write into.
  const activate = (): void => void (form.activePrice = field);
  // `name` goes in through a spread because the typed props of a `div` do not have it. An emptied
  // price is the empty string in the form and is shown as 0.
  return (
    <div role="textbox" {...{ name: field }} tabIndex={0} aria-label={label} aria-current={form.activePrice === field} className={styles.price} onFocus={activate}>
      <small>
        {label}
        {form.activePrice === field && <EditIcon size={16} />}
      </small>
      <bdi dir="ltr">¥ {form.prices[field] || '0'}</bdi>
    </div>
  );
});

const NumberPad = observer(function NumberPad({ form }: { form: CentralBarcodeForm }) {
  // Spreading the string gives one button for each character, and that character is what
  // `pressKey` receives. The buttons are out of the tab order and cancel the pointer's default
  // action, so pressing one does not take the focus from the field in use.
  return (
    <div className={styles.pad}>
      <h3>{S('dialogs.central_barcode.number_keyboard')}</h3>
      <p>{S(form.activePrice === 'retail' ? 'dialogs.central_barcode.entering_retail' : 'dialogs.central_barcode.entering_purchase')}</p>
      {[...'789456123C0.⌫'].map((key) => (
        <button type="button" key={key} data-key={key} tabIndex={-1} onPointerDown={(event) => event.preventDefault()} onClick={() => form.pressKey(key)}>
          {key}
        </button>
      ))}
    </div>
  );
});
