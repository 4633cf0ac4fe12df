/** Without marks and what stands in brackets: "姓名*（必填）" is "姓名". */
const plain = (header: string): string => header.replace(/\([^)]*\)|（[^）]*）|\*/g, '').trim().toLowerCase();

/**
 * Which column of somebody's table holds what. Whole names count first, for all fields, so that "余额" is never passed over
 * for "上月余额"; then a part of one does. Of a field's names an earlier one counts more than a column further left.
 */
export function matchHeaders<Field extends string>(headers: readonly string[], names: Readonly<Record<Field, readonly string[]>>): Partial<Record<Field, number>> {
  const columns: Partial<Record<Field, number>> = {};
  const left = new Map(headers.map((header, column) => [column, plain(header)]));
  for (const fits of [(header: string, name: string) => header === name, (header: string, name: string) => header.includes(name)]) {
    for (const field of Object.keys(names) as Field[]) {
      if (columns[field] !== undefined) continue;
      for (const name of names[field]) {
        const [column] = [...left].find(([, header]) => fits(header, name)) ?? [];
        if (column === undefined) continue;
        columns[field] = column;
        left.delete(column);
        break;
      }
    }
  }
  return columns;
}
