/*
 * Takes sheets from their raw cells to accounts on a simulated server. The first tests read heads,
 * amounts and days without a shop; the others go through openImport(), which opens a shop,
 * downloads its members and has the sheet checked. They then start the import, often more than
 * once, while the server drops answers, refuses or gains members behind the till's back. What
 * counts is who exists on the server afterwards and with how much money, beside what the import
 * says of itself.
 */
import { expect, test } from 'vitest';
import { speakChinese } from '../../../../test/chinese';
import { download, openShop } from '../../../../test/shop';
import { database } from '../../../database/database-helper';
import { registerShared, shared } from '../../../utils/registry';
import { PermissionService } from '../../session/permission-service';
import { NetworkManager } from '../../sync/network-manager';
import { readAmount, readDay } from './check-rows';
import { MemberImportService } from './member-import-service';
import { readServerTable, readSheetRows } from './member-sheet';

/**
 * The gift balance stands before the balance on purpose: taking the first head that contains the
 * word for balance would read 5 instead of 100.
 */
const heads = ['序号', '赠送余额', '会员卡号', '姓名(必填)', '手机号码', '会员等级', '余额*', '积分', '生日'];

// The card number is typed in full-width digits and has to come out as plain "9001".
test('columns are known by their heads, whole names first', () => {
  const cells = ['1', '5', '９００１', '热依罕', '13812345678', '金卡会员', '100', '7', '1990-05-01'];
  const row = { rowNumber: 3, cardNo: '9001', name: '热依罕', phone: '13812345678', levelName: '金卡会员', balance: '100', points: '7', birthday: '1990-05-01', remarks: '' };
  // The blank line is dropped but still counted, so the row keeps the number 3 that the user sees
  // in the sheet.
  expect(readSheetRows([heads, ['', ' '], cells])).toMatchObject([row]);
  expect(readServerTable([], [heads, cells], {})).toMatchObject([{ ...row, rowNumber: 2 }]);
  // Given a mapping, the columns follow it and not their heads: column 0 becomes the phone "1",
  // and the card stays empty although a head names it. The key "x" is no column and is passed
  // over.
  expect(readServerTable(heads, [cells], { 0: 'phone', 3: 'name', x: 'points' })).toMatchObject([{ phone: '1', name: '热依罕', cardNo: '' }]);
  // Both balance heads mention gifts; the one that includes them wins, hence 105 and not 100.
  expect(readSheetRows([['积分(含赠送)', '余额(不包含赠送)', '余额(本金 + 赠送)'], ['7', '100', '105']])).toMatchObject([{ points: '7', balance: '105' }]);
});

// toBe() compares with Object.is, so NaN equals NaN here.
test.each([['¥1,234.50', 1234.5], ['-20', -20], ['-', null], ['', null], ['100元', NaN], ['1,5', NaN], ['1e3', NaN]])('the amount %j is %j', (text, amount) => expect(readAmount(text)).toBe(amount));

// Undefined stands for a text that is no date, null for an empty cell.
test.each([['1990/5/1', '1990-05-01'], ['1990年12月31日', '1990-12-31'], ['19900501', '1990-05-01'], ['1990-05-01 00:00:00', '1990-05-01'], ['1990-02-30', undefined], ['五月', undefined], ['', null]])('the day %j is %j', (text, day) => expect(readDay(text)).toBe(day));

async function openImport(lines: readonly string[][]) {
  const control = await openShop();
  await download();
  await shared(NetworkManager).checkConnection();
  speakChinese();
  const members = control.shop().records('members');
  const [first, second] = members.all();
  // "A" becomes the phone of the first member and "B" the card of the second, in whatever cell
  // they stand, so no other text of a sheet may contain these capitals.
  const fill = (text: string): string => text.replace('A', String(first!.phone)).replace('B', String(second!.member_no));
  const work = shared(MemberImportService);
  // The heads are row 1, so the first of the lines has row number 2. The function is handed back
  // so that a test can have the same sheet checked again.
  const open = () => work.open('会员.xlsx', readSheetRows([['手机', '卡号', '姓名', '等级', '余额', '积分', '生日'], ...lines.map((cells) => cells.map(fill))]));
  await open();
  return { control, members, first: first!, second: second!, work, open };
}

test('new members come in with their money, known ones keep theirs, and no card changes hands', async () => {
  const { control, members, first, second, work } = await openImport([
    ['13812345678', '', '新会员', '金卡会员', '88.5', '12', '5月12日'],
    ['A', '', '改名', '', '5000', ''],
    ['A', 'B', '串号', '', '', ''],
    ['13812345679', '', '欠读', '', '100元', ''],
    ['13812345678', '', '重复', '', '', ''],
    ['1381234', '', '短号', '', '', ''],
    ['', '', '无号', '', '', ''],
    ['13812345670', '90000077', '', '钻石', '', ''],
  ]);
  expect(work.rows.map(({ errors, warnings }) => [...errors, ...warnings].join('; '))).toEqual([
    '生日“5月12日”无法识别',
    '手机号已存在，将更新会员; 余额、积分和等级不会改动',
    '手机号和卡号属于不同的会员; 手机号已存在，将更新会员; 卡号已存在，将更新会员',
    '余额“100元”无法识别',
    '手机号在导入批次中重复',
    '手机号格式不正确',
    '手机号和卡号必须填入其中一项',
    '等级"钻石"不存在，已设为默认等级',
  ]);
  // Once the answer is lost, once the server refuses.
  control.fail('lose-answer', { action: 'add', times: 1 });
  // Hits the last line alone, which is the one with this card.
  control.fail({ status: 200, body: { success: false, message: '系统繁忙' } }, { action: 'add', times: 1, when: ({ body }) => body.member_no === '90000077' });
  const count = members.size;
  // True means that all rows were gone through, not that all succeeded.
  expect(await work.start({ updatesKnown: true })).toBe(true);
  // The eighth line is row 9, since the heads take row 1.
  expect(work.job.failures.map(({ item, reason }) => `${item.rowNumber} ${reason}`)).toContain('9 系统繁忙');
  // Eight lines: one added although its answer was lost, one updated, five kept out by their
  // errors and one refused by the server.
  expect([work.count('added'), work.count('updated'), work.job.failures.length]).toEqual([1, 1, 6]);
  expect(members.find({ phone: '13812345678' })).toMatchObject({ member_name: '新会员', principal_balance: 88.5, total_points: 12 });
  // The row named a balance of 5000; the name changes and the money does not.
  expect(members.get(first.id)).toMatchObject({ member_name: '改名', principal_balance: first.principal_balance, member_no: first.member_no });
  expect(members.get(second.id)).toMatchObject({ member_name: second.member_name });

  // A second start takes only those that are left.
  await work.start({ updatesKnown: false });
  // The refusal was good for one time, so the last line now succeeds as the second one added. The
  // server has grown by exactly two, so the lost answer made no double.
  expect([work.count('added'), members.size - count]).toEqual([2, 2]);
  expect(await database().query("SELECT principal_balance FROM members WHERE phone = '13812345678'")).toEqual([{ principal_balance: 88.5 }]);
});

test('a sheet that another till has brought in, or this one without an answer, makes no second accounts', async () => {
  const { control, members, work } = await openImport([
    ['13812345678', '', '别处导入的', '', '100', ''],
    ['13812345679', '', '没有回音', '', '100', ''],
  ]);
  // This server tells members apart by nothing.
  const add = (phone: string) => members.add({ phone, member_no: phone.slice(-6), member_name: '会员', principal_balance: 100, status: 1 });
  // Added after the sheet was checked, so the row still counts as new, and only the download at
  // the start of the import can reveal the member.
  add('13812345678');
  control.fail('drop', { action: 'add' });
  // With the list dropped as well, the till cannot ask whether its lost request got through, and
  // the second row has to end as a failure.
  control.fail('drop', { action: 'list' });
  await work.start({ updatesKnown: false });
  expect([work.count('skipped'), work.job.failures.length]).toEqual([1, 1]);
  control.heal();
  // Stands for the lost request having reached the server after all.
  add('13812345679');
  // Nobody tells that this one is there by now.
  control.fail({ status: 500 }, { when: ({ method, path, action }) => method === 'GET' && path.endsWith('/members.php') && !action });
  // The failing request is the GET without an action. With no fresh list of members, a row that
  // matches nobody is held back instead of added.
  await work.start({ updatesKnown: false });
  expect(work.job.failures.map(({ reason }) => reason)).toEqual(['无法与服务器核对已有会员，请检查网络后重试']);
  control.heal();
  // The download works again and shows the second member too, so both rows are skipped and nobody
  // is added.
  await work.start({ updatesKnown: false });
  expect([work.count('skipped'), work.count('added'), work.job.failures.length]).toEqual([2, 0, 0]);
});

test('members without a card are not taken for one another', async () => {
  const { first, second, work } = await openImport([['A', '', '']]);
  // Two members now share the empty card number. Were that a key, each row with an empty card
  // would match one of them: the known two could seem to be two people at once, and the third
  // would pass for known.
  await database().update('members', { member_no: '' }, 'id IN (?, ?)', [first.id, second.id]);
  await work.open('会员.xlsx', readSheetRows([['手机', '姓名'], [String(first.phone), '甲'], [String(second.phone), '乙'], ['13812345678', '丙']]));
  expect(work.rows.map(({ errors, warnings }) => [...errors, ...warnings].join('; '))).toEqual(['手机号已存在，将更新会员', '手机号已存在，将更新会员', '']);
});

test('whoever may only add members brings in no money', async () => {
  const { members, work, open } = await openImport([
    ['13812345678', '', '有钱', '', '1000000', ''],
    ['13812345679', '', '没钱', '', '0', ''],
  ]);
  // Taken away after the check, so neither row carries an error and the import itself has to
  // notice. A balance of 0 is no money and needs no right.
  const rights = { canAddMember: true, canEditMember: false, canRechargeMember: false, canManagePoints: false };
  registerShared(PermissionService, rights as PermissionService);
  // Looked at before, by somebody who may.
  await work.start({ updatesKnown: false });
  expect([members.find({ phone: '13812345678' }), members.find({ phone: '13812345679' })]).toMatchObject([undefined, { member_name: '没钱' }]);
  // start() throws before it makes a promise, so the call is wrapped in a function and not
  // awaited.
  expect(() => work.start({ updatesKnown: true })).toThrow('rights.edit_members');
  // Checked again under the lesser rights, the row is marked before any start.
  await open();
  expect(work.rows[0]!.errors).toEqual(['新会员带余额，需要“会员充值”权限']);
});
