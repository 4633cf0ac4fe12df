/*
 * Reads the suppliers from the server and lets the user choose one of them. The hook keeps the
 * list and gives out a reload, and the field gets that list from its owner and reports the choice.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { integer, text } from '../../../models/read-json';
import { InventoryService } from '../../../services/inventory/inventory-service';
import { errorText } from '../../../utils/error-text';
import { shared } from '../../../utils/registry';
import { Dropdown } from '../../kit/dropdown';
import { Field } from '../../kit/fields';
import { ToastUtils } from '../../shell/messages/toast-utils';

export interface Supplier {
  id: number;
  name: string;
}

/** All that the server knows, and how to read them anew. */
export function useSuppliers(): { suppliers: readonly Supplier[]; reload: () => Promise<void> } {
  const [suppliers, setSuppliers] = useState<readonly Supplier[]>([]);
  // Kept in state so that it stays the same function; the effect below depends on it and thus
  // reads once on mounting, not after each render.
  const [reload] = useState(() => async () => {
    // A failure is shown as a message and becomes null, which leaves the former list standing.
    const rows = await shared(InventoryService).all('getSuppliers').catch((error: unknown) => (ToastUtils.error(errorText(error)), null));
    // Rows without a whole number as id are dropped, since choices are told apart by it.
    if (rows) setSuppliers(rows.flatMap(({ id, supplier_name }) => (integer(id) === null ? [] : [{ id: integer(id)!, name: text(supplier_name) ?? '' }])));
  });
  useEffect(() => void reload(), [reload]);
  return { suppliers, reload };
}

interface SupplierFieldProps {
  suppliers: readonly Supplier[];
  /** Its name too: it may be gone by now. */
  supplier: Supplier | null;
  onChange: (supplier: Supplier) => void;
}

export const SupplierField = observer(function SupplierField({ suppliers, supplier, onChange }: SupplierFieldProps) {
  // A chosen supplier that has left the list is put in front, so its name still shows.
  const known = suppliers.some(({ id }) => id === supplier?.id) || !supplier ? suppliers : [supplier, ...suppliers];
  return (
    <Field isRequired label="供应商">
      <Dropdown
        isSearched
        label="供应商"
        hint="请选择供应商"
        width={280}
        choices={known.map(({ id, name }) => ({ value: String(id), label: name }))}
        value={supplier ? String(supplier.id) : ''}
        onChange={(value) => onChange(known.find(({ id }) => String(id) === value)!)}
      />
    </Field>
  );
});
