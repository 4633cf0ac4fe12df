import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import { integer, text } from '../../../models/read-json';
import { InventoryService } from '../../../services/inventory/inventory-service';
import { nameOf, type Party } from '../../../services/inventory/parties';
import { errorText } from '../../../utils/error-text';
import { shared } from '../../../utils/registry';
import { Dropdown } from '../../kit/dropdown';
import { Field } from '../../kit/fields';
import { goToCodes } from '../../kit/line-table';
import { TouchButton } from '../../kit/touch-button';
import { PlusIcon } from '../../shell/icons';
import { ToastUtils } from '../../shell/messages/toast-utils';
import { type FetchedChoices, useFetchedChoices } from '../fetched-choices';
import { editParty } from './edit-party';
import { partyTexts } from './party-texts';

/** A supplier or a customer, as a document names them. */
export interface Trader {
  id: number;
  name: string;
  phone?: string;
  contact?: string;
}

/** All that the server knows. */
export const useTraders = (party: Party): FetchedChoices<Trader> => useFetchedChoices(() => readTraders(party));

async function readTraders(party: Party): Promise<Trader[]> {
  const rows = await shared(InventoryService).all(party === 'supplier' ? 'getSuppliers' : 'getWholesaleCustomers').catch((error: unknown) => {
    ToastUtils.error(errorText(error));
    throw error;
  });
  return rows.flatMap((row): Trader[] => {
    const id = integer(row.id);
    return id === null ? [] : [{ id, name: nameOf(party, row), phone: text(row.phone) ?? '', contact: text(row.contact_person) ?? '' }];
  });
}

interface TraderFieldProps {
  party: Party;
  traders: FetchedChoices<Trader>;
  /** With the name: the server may not list them any more. */
  chosen: Trader | null;
  onChange: (trader: Trader) => void;
  onClear?: () => void;
}

/** Found by name, phone or contact. Once somebody is chosen, the goods come next. */
export const TraderField = observer(function TraderField({ party, traders: { rows, opening }, chosen, onChange, onClear }: TraderFieldProps) {
  const texts = partyTexts[party];
  const known = !chosen || rows.some(({ id }) => id === chosen.id) ? rows : [chosen, ...rows];
  const choose = (value: string): void => {
    onChange(known.find(({ id }) => String(id) === value)!);
    goToCodes();
  };
  return (
    <div style={{ flex: 1 }}>
      <Field isRequired label={S(texts.field)}>
        <Dropdown
          {...opening}
          isSearched
          name="trader"
          label={S(texts.field)}
          hint={S(texts.hint)}
          width="100%"
          nothingFound={S(texts.nothingFound)}
          choices={known.map(({ id, name, phone, contact }) => ({ value: String(id), label: name || '-', note: phone, words: contact }))}
          value={chosen ? String(chosen.id) : ''}
          onChange={choose}
          onClear={onClear}
        />
      </Field>
    </div>
  );
});

/** Beside the field: whom the shop has not dealt with yet is chosen as soon as they are saved. */
export function NewTraderButton({ party, reload, onAdded }: { party: Party; reload: () => Promise<readonly Trader[]>; onAdded: (trader: Trader) => void }) {
  const add = async (): Promise<void> => {
    const id = await editParty({ party, record: null, isQuick: true });
    // The server may keep the id to itself; whoever is new then stands in the list.
    const traders = id === undefined ? [] : await reload();
    if (!id) return;
    onAdded(traders.find((trader) => trader.id === id) ?? { id, name: '' });
    goToCodes();
  };
  const label = S(partyTexts[party].add);
  return <TouchButton kind="soft" size="small" style={{ padding: 0 }} title={label} aria-label={label} icon={<PlusIcon size={20} />} onClick={add} />;
}
