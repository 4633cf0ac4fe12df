import { currentId } from '../../database/database-helper';
import type { Sale } from '../../models/sale';

/** Goods and members that were made here are numbered anew once the server has them: the sale names them as everybody does by now. */
export function withCurrentNumbers(sale: Sale): Sale {
  const renumbered = <T extends { readonly id: number | null }>(table: string, record: T): T => {
    const id = currentId(table, record.id);
    return id === record.id ? record : { ...record, id };
  };
  const lines = sale.lines.map((line) => {
    const product = renumbered('products', line.product);
    return product === line.product ? line : { ...line, product };
  });
  return { ...sale, lines, member: sale.member && renumbered('members', sale.member) };
}
