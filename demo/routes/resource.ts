import type { Call, Route } from '../call';
import type { Fields, Records, Row, ShopRecords } from '../records';

export interface Resource {
  records: ShopRecords;
  /** As the answers call it: 会员. */
  what: string;
  /**
   * The fields that tell one record from another, each group for itself: [['member_no'], ['phone']].
   * A group with an empty field tells nothing.
   */
  numbers?: readonly (readonly string[])[];
  /** What is stored of what was sent. */
  stored?(call: Call): Fields;
}

export const present = (value: unknown): boolean => value !== undefined && value !== null && value !== '';

/** The rows of a list that was sent; none when it is something else. */
export const rowsOf = (value: unknown): Fields[] => (Array.isArray(value) ? (value as Fields[]) : []);

/** Pages of a list, with the rows under the name that the caller looks for. */
export function page(name: string, rows: Fields[], { page, page_size, pageSize, size }: Fields): Fields {
  const number = Number(page) || 1;
  const length = Number(page_size ?? pageSize ?? size) || 20;
  const shown = rows.slice((number - 1) * length, number * length);
  return { success: true, data: { [name]: shown, pagination: { page: number, page_size: length, total: rows.length } } };
}

export const list = (records: ShopRecords, name = 'list'): Route => ({
  answer: ({ shop, query }) => page(name, shop.records(records).all(), query),
});

/** A record that is there already is refused by its number; one without a number can only be told by the request. */
export const add = (resource: Resource): Route => ({
  answer(call) {
    const records = call.shop.records(resource.records);
    const fields = storedOf(resource, call);
    const create = (): Fields => ({ success: true, message: `${resource.what}已添加`, data: { id: records.add(fields).id } });
    if (!numberGroups(resource, fields).length) return once(call, create);
    const known = findByNumber(records, resource, fields);
    return known ? { success: false, message: `${resource.what}已存在`, data: { id: known.id } } : create();
  },
});

export const change = (resource: Resource): Route => ({
  answer(call) {
    const records = call.shop.records(resource.records);
    const row = findRow(records, resource, call);
    if (!row) return { success: false, message: `${resource.what}不存在` };
    records.change(row, storedOf(resource, call));
    return { success: true, message: `${resource.what}已更新`, data: { id: row.id } };
  },
});

/** As `change`, for scripts that write a record whole: what was not sent is empty then. */
export const replace = (resource: Resource): Route => ({
  answer(call) {
    const row = findRow(call.shop.records(resource.records), resource, call);
    const emptied = Object.fromEntries(Object.keys(row ?? {}).map((name) => [name, null]));
    return change({ ...resource, stored: () => ({ ...emptied, ...storedOf(resource, call) }) }).answer(call);
  },
});

export const remove = (resource: Resource): Route => ({
  answer(call) {
    const records = call.shop.records(resource.records);
    const row = findRow(records, resource, call);
    if (!row) return { success: false, message: `${resource.what}不存在` };
    records.remove(row);
    return { success: true, message: `${resource.what}已删除` };
  },
});

/** Adds the record, or changes the one that has its number. */
export const save = (resource: Resource): Route => ({
  answer: (call) => {
    const known = findByNumber(call.shop.records(resource.records), resource, storedOf(resource, call));
    return (known ? change : add)(resource).answer(call);
  },
});

/** Does the work of a request once: when it comes again, it gets the first answer. */
export function once({ shop, key }: Call, work: () => Fields): Fields {
  if (!key) return work();
  const answers = shop.records('answers');
  const former = answers.find({ key });
  if (former) return { ...(former.answer as Fields), is_duplicate: true };
  const answer = work();
  if (answer.success) answers.add({ key, answer });
  return answer;
}

const storedOf = ({ stored }: Resource, call: Call): Fields => stored?.(call) ?? call.body;

const numberGroups = ({ numbers = [] }: Resource, fields: Fields): Fields[] =>
  numbers
    .filter((group) => group.every((name) => present(fields[name])))
    .map((group) => Object.fromEntries(group.map((name) => [name, fields[name]])));

function findByNumber(records: Records, resource: Resource, fields: Fields): Row | undefined {
  for (const group of numberGroups(resource, fields)) {
    const known = records.find(group);
    if (known) return known;
  }
  return undefined;
}

/** By its number first: an id may still be the till's own. */
const findRow = (records: Records, resource: Resource, call: Call): Row | undefined =>
  findByNumber(records, resource, storedOf(resource, call)) ?? records.get(call.body.id ?? call.query.id);
