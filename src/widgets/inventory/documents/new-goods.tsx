import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import { real } from '../../../models/read-json';
import { CentralBarcodeService } from '../../../services/products/codes/central-barcode-service';
import { shared } from '../../../utils/registry';
import { TextField } from '../../kit/fields';
import { TouchButton } from '../../kit/touch-button';
import { BoxIcon } from '../../shell/icons';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { ToastUtils } from '../../shell/messages/toast-utils';
import type { FormLine } from './form-line';

/** A line of goods that have no product yet. */
export interface NewGoods extends FormLine {
  /** What others sell them for, in yuan; 0 where nobody knows. */
  knownPrice: number;
}

/** Goods that this shop has never sold: named by the library that all shops share, else by whoever scans them, while their document `isOpen`; null where nobody does. */
export async function newGoods(barcode: string, foundText: string, isOpen: () => boolean): Promise<NewGoods | null> {
  const known = await shared(CentralBarcodeService).queryByBarcode(barcode);
  if (!known && !isOpen()) return null;
  const name = known ? (known.product_name ?? '') : await ask(NameDialog, { barcode });
  if (name === undefined) return null;
  if (known) ToastUtils.info(foundText);
  return { productId: null, name, barcode, code: '', unit: known?.unit_name || '件', quantity: '1', writtenBy: 'scan', price: '0.00', formerQuantity: 0, isNew: true, knownPrice: real(known?.retail_price) ?? 0 };
}

function NameDialog({ barcode, close }: { barcode: string } & DialogProps<string>) {
  const [name, setName] = useState('');
  const confirm = (): void => {
    if (name.trim()) close(name.trim());
  };
  const actions = (
    <>
      <TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>
      <TouchButton kind="primary" onClick={confirm}>
        {S('common.confirm')}
      </TouchButton>
    </>
  );
  return (
    <DialogFrame title={S('inventory.enter_product_name')} icon={<BoxIcon />} actions={actions} onConfirm={confirm}>
      <p style={{ margin: '0 0 12px', color: 'var(--ink-soft)' }}>
        {S('inventory.barcode')}: <bdi>{barcode}</bdi>
      </p>
      <TextField autoFocus isRequired label={S('inventory.product_name')} placeholder={S('inventory.enter_product_name_hint')} value={name} onChange={setName} />
    </DialogFrame>
  );
}
