import { S } from '../../../l10n/localization-service';
import type { TextKey } from '../../../l10n/text-keys';
import { real } from '../../../models/read-json';
import type { DocumentLine } from '../../../services/inventory/document-kinds';
import { Money } from '../../../utils/money';
import type { TableColumn } from '../../kit/virtual-table';
import type { StatusWords } from '../documents/document-detail';
import { figureText } from '../documents/form-line';

/** What an order's status says: whether it is approved, else whether it is paid. */
export const orderWords = (): StatusWords => ({
  pending: [S('wholesale.status_pending'), 'warning'],
  paid: [S('wholesale.status_paid'), 'success'],
  partial: [S('wholesale.status_partial'), 'info'],
  approved: [S('wholesale.status_approved'), 'success'],
  rejected: [S('wholesale.status_rejected'), 'danger'],
  draft: [S('wholesale.status_draft'), 'grey'],
  cancelled: [S('wholesale.status_cancelled'), 'grey'],
  completed: [S('wholesale.status_completed'), 'info'],
});

/** In yuan, however the server sends them. */
export const amountIn = (color: string, yuan: unknown) => <b style={{ color: `var(--${color})` }}>¥{Money.format(real(yuan) ?? 0)}</b>;

/** The goods of an order or a return, as its details show them. */
export const lineColumns = (amount: TextKey, color: string): readonly TableColumn<DocumentLine>[] => [
  { key: 'name', title: S('wholesale.product_name'), width: '3fr', cell: ({ name }) => name || '-' },
  { key: 'unit', title: S('common.unit'), width: '72px', cell: ({ unit }) => unit },
  { key: 'quantity', title: S('wholesale.quantity'), width: '100px', align: 'end', cell: ({ quantity }) => figureText(quantity) },
  { key: 'price', title: S('wholesale.unit_price'), width: '100px', align: 'end', cell: ({ price }) => `¥${Money.format(price)}` },
  { key: 'amount', title: S(amount), width: '120px', align: 'end', cell: (line) => amountIn(color, line.amount) },
];
