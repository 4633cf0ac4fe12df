/*
 * Shows in a dialog what has moved the stock of one product, with the current stock above a table
 * of movements. The dialog owns a Latest, which holds the answer, the error and the loading state;
 * it is asked on opening, by the refresh button and by the table's retry. The columns are built
 * for the product, because weights and pieces are written differently. Name and colour of a
 * movement type are found separately, so a type without a known name can still have a colour.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import type { Product } from '../../models/product';
import { type ProductMovements, readProductMovements, type StockMovement } from '../../services/inventory/product-movements';
import { Latest } from '../../widgets/kit/latest';
import { TouchButton } from '../../widgets/kit/touch-button';
import { type TableColumn, VirtualTable } from '../../widgets/kit/virtual-table';
import { HistoryIcon, RefreshIcon } from '../../widgets/shell/icons';
import { DialogFrame } from '../../widgets/shell/layers/dialog-frame';
import { ask, type DialogProps } from '../../widgets/shell/layers/navigator';
import styles from './products.module.css';
import { movedText, stockText } from './stock-text';

/** What came to the stock of a product, and what left it. */
export const showMovements = (product: Product): Promise<void> | void => (product.id === null ? undefined : ask(MovementsDialog, { product }, { name: 'ProductMovementsDialog' }));

const MovementsDialog = observer(function MovementsDialog({ product }: { product: Product } & DialogProps<void>) {
  const [latest] = useState(() => new Latest<ProductMovements>(true));
  // The id cannot be null here, as showMovements opens the dialog only for a product that has one.
  const load = (): Promise<void> => latest.ask(() => readProductMovements(product.id!));
  // Asks directly instead of through load, which is a new function at each render and, as a
  // dependency, would start the effect again each time.
  useEffect(() => {
    void latest.ask(() => readProductMovements(product.id!));
    return () => latest.dispose();
  }, [latest, product]);
  const { answer, error, isLoading } = latest;
  // Once there is an answer, the table is told of neither loading nor error and keeps its rows; a
  // running refresh then shows only on the button.
  return (
    <DialogFrame title={S('product_management.stock_records', { name: product.name })} icon={<HistoryIcon />} width={900} height={600}>
      <div className={styles.movements}>
        <header>
          <b>{S('product_management.current_stock', { stock: stockText(product) })}</b>
          <TouchButton size="small" busy={isLoading} icon={<RefreshIcon size={20} />} onClick={load}>
            {S('common.refresh')}
          </TouchButton>
        </header>
        {answer && !answer.isWhole && <p className={styles.partly}>{S('product_management.only_this_till')}</p>}
        <div>
          <VirtualTable columns={movementColumns(product)} rows={answer?.movements ?? []} isLoading={!answer && isLoading} error={answer ? null : error} onRetry={load} empty={S('product_management.no_stock_records')} />
        </div>
      </div>
    </DialogFrame>
  );
});

const movementColumns = (product: Product): readonly TableColumn<StockMovement>[] => {
  // Null means that no amount is known and gives a dash, whereas 0 is a real amount and is written
  // as a number.
  const stock = (amount: number | null): string => (amount === null ? '-' : movedText(amount, product));
  // The time is cut to 19 characters, which for ISO text leaves date and time to the second; it is
  // not converted to another time zone. The ltr direction keeps its parts in order in languages
  // written from right to left.
  return [
    { key: 'time', title: S('product_management.stock_record_time'), width: '196px', cell: ({ time }) => <span dir="ltr">{time.replace('T', ' ').slice(0, 19)}</span> },
    { key: 'type', title: S('product_management.stock_record_type'), width: '120px', cell: (movement) => <b style={{ color: colorOf(movement.type) }}>{nameOf(movement)}</b> },
    { key: 'before', title: S('product_management.stock_record_before'), width: '90px', align: 'end', cell: ({ before }) => stock(before) },
    {
      key: 'change',
      title: S('product_management.stock_record_change'),
      width: '90px',
      align: 'end',
      // The minus comes with the number itself, only the plus is added. For pieces, -2 gives "-2"
      // in the danger colour, 3 gives "+3", and 0 counts as a gain and gives "+0".
      cell: ({ change }) => (
        <b style={{ color: `var(--${change < 0 ? 'danger' : 'success'})` }}>
          {change >= 0 && '+'}
          {stock(change)}
        </b>
      ),
    },
    { key: 'after', title: S('product_management.stock_record_after'), width: '90px', align: 'end', cell: ({ after }) => stock(after) },
    { key: 'operator', title: S('product_management.stock_record_operator'), width: '100px', align: 'center', cell: ({ operator }) => operator },
    { key: 'remark', title: S('product_management.stock_record_remark'), width: '1fr', align: 'center', cell: ({ remark }) => remark },
  ];
};

/**
 * Some movements go by two spellings, such as purchase_in and purchase_inbound, and share one
 * text. A type that is missing here yields undefined, which nameOf provides for.
 */
const typeNames: Readonly<Record<string, TextKey>> = {
  purchase_inbound: 'product_management.type_purchase_inbound',
  purchase_in: 'product_management.type_purchase_inbound',
  purchase_return: 'product_management.type_purchase_return',
  wholesale: 'product_management.type_wholesale',
  wholesale_out: 'product_management.type_wholesale',
  wholesale_return: 'product_management.type_wholesale_return',
  check_profit: 'product_management.type_check_profit',
  check_loss: 'product_management.type_check_loss',
  check: 'product_management.type_check',
  inventory_loss: 'product_management.type_inventory_loss',
  loss: 'product_management.type_loss',
  sale: 'product_management.type_sale',
  refund: 'product_management.type_refund',
  manual_adjust_in: 'product_management.type_manual_adjust_in',
  manual_adjust_out: 'product_management.type_manual_adjust_out',
  manual: 'product_management.type_manual',
  init: 'product_management.type_init',
  in: 'product_management.type_in',
  out: 'product_management.type_out',
};

/**
 * A name that comes with the movement wins over the translated one; failing both, the raw type is
 * shown, and the text for unknown only when the type is empty.
 */
function nameOf({ type, typeName }: StockMovement): string {
  const known = typeNames[type];
  return typeName ?? (known ? S(known) : type || S('product_management.change_type_unknown'));
}

/** The first that fits counts, so that types which are not known here have a colour too. */
const colors: readonly (readonly [RegExp, string])[] = [
  [/^inventory_loss$/, 'danger'],
  [/in|^(?!.*purchase_return).*return|^refund$|^check_profit$/, 'success'],
  [/out|^(sale|loss|purchase_return|check_loss)$/, 'danger'],
  [/check|manual/, 'warning'],
];

/**
 * The order of the patterns decides. "inventory_loss" contains "in" and would pass for a gain if
 * its own pattern did not stand first; "manual_adjust_out" meets "out" before "manual" and becomes
 * danger, while plain "manual" gets as far as warning. Without a match the colour is ink-soft.
 */
const colorOf = (type: string): string => `var(--${colors.find(([pattern]) => pattern.test(type))?.[1] ?? 'ink-soft'})`;
