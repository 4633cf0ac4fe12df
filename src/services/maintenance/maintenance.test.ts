/*
 * Runs the till's upkeep against real files and a real database, with spies standing in where a
 * device must report a chosen figure or fail. Each till test calls startTill() first, and
 * tillWith() adds aged files to the data folder it returns. The cleaning, watching, checking and
 * telling tests then go through the shared services, while the release of devices and the wording
 * of sizes need no till. Thresholds are tried at the exact byte on which the answer turns.
 */
import { existsSync, mkdirSync, utimesSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { speakChinese } from '../../../test/chinese';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { platform } from '../../platform';
import { shared } from '../../utils/registry';
import { AppCleanupService } from './app-cleanup-service';
import { DiskCleanupService, formatBytes } from './disk-cleanup-service';
import { MaintenanceService } from './maintenance-service';

// The expected messages below are Chinese, so the language has to be set before each test.
beforeEach(speakChinese);

const hour = 3_600_000;
const day = 24 * hour;
/**
 * A function and not a constant, so that the service is looked up at each use, after startTill()
 * has run.
 */
const disk = () => shared(DiskCleanupService);
const tools = () => shared(MaintenanceService);

// A spy is itself a function, and vitest calls a function that beforeEach returns as its teardown;
// void keeps the spy from being returned.
beforeEach(() => void vi.spyOn(console, 'log').mockReturnValue());
// One test fakes the clock. Left in place, a later setTimeout, such as the one that holds a sale
// open for 50 ms, would never fire.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** A till with these files, each of 1 KiB and as old as given. */
async function tillWith(ages: Readonly<Record<string, number>>): Promise<string> {
  const { data } = await startTill();
  for (const [path, age] of Object.entries(ages)) {
    const file = join(data, path);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, 'x'.repeat(1024));
    const time = new Date(Date.now() - age);
    // Set after the write, since writing stamps the file with the present time.
    utimesSync(file, time, time);
    // Putting a file into a folder renews the folder's own time, so that is set back as well,
    // though not for the top folders such as "temporary". With several files in one folder the
    // last entry decides: "half-done" ends up as new as its file "new".
    if (path.split('/').length > 2) utimesSync(dirname(file), time, time);
  }
  return data;
}

// Age alone does not decide: app_debug_1.log goes at 8 days while backups 2 and 3 stay at 90, and
// a log of 6 days stays where one of 8 days goes. A folder under "temporary" goes as a whole or
// not at all, so one fresh file keeps the old one beside it.
test('cleaning takes the leftovers of the till, and nothing that it keeps or still uses', async () => {
  const junk = ['documents/app_debug_1.log', 'documents/logs/system_old.log', 'temporary/old', 'temporary/done/a', 'temporary/done/b', 'external/TUVO/sdk/old.log'];
  const kept = {
    'documents/app_debug.log': 90 * day,
    'documents/app_debug_2.log': 90 * day,
    'documents/app_debug_3.log': 90 * day,
    'documents/images/apple.jpg': 90 * day,
    'documents/logs/system_recent.log': 6 * day,
    'temporary/in-use': 0,
    'temporary/half-done/old': 90 * day,
    'temporary/half-done/new': 0,
    'external/photos/old.jpg': 90 * day,
  };
  const data = await tillWith({ ...Object.fromEntries(junk.map((path) => [path, 8 * day])), ...kept });
  // Both calls start before either has finished. The second has to report 0 bytes, or the same
  // files would be counted as freed twice.
  const [result, second] = await Promise.all([disk().cleanNow('test'), disk().cleanNow('meanwhile')]);

  expect([...result.breakdown]).toEqual([['历史日志备份', 1024], ['过期日志', 1024], ['临时文件', 3072], ['AI 日志', 1024]]);
  // Six files of 1 KiB make 6144 bytes, yet the count is 5: the folder "done" with its two files
  // counts as one.
  expect([result.filesDeleted, result.freedBytes, second.freedBytes]).toEqual([5, 6144, 0]);
  expect(junk.filter((path) => existsSync(join(data, path)))).toEqual([]);
  expect(Object.keys(kept).filter((path) => !existsSync(join(data, path)))).toEqual([]);
});

// Columns are the free bytes, the bytes of logs, and whether a cleaning follows. Exactly 1 GiB
// free does clean and one byte more does not; logs clean from one byte above 50 MiB. Free space
// that cannot be read is not taken for a full disk.
test.each([
  ['there is room enough', 1024 * 2 ** 20 + 1, 0, false],
  ['the room has come down to the threshold', 1024 * 2 ** 20, 0, true],
  ['the logs take more than they may', 2 ** 40, 50 * 2 ** 20 + 1, true],
  ['the free space cannot be read', null, 0, false],
])('the watch cleans by itself: %s', async (_, free, logs, cleans) => {
  await startTill();
  // Faked after the till has started but before initialize(), so that the timers which
  // initialize() sets obey the test.
  vi.useFakeTimers();
  vi.spyOn(platform.device, 'storage').mockImplementation(async () => {
    if (free === null) throw new Error('no answer');
    return { total: 2 ** 41, free };
  });
  vi.spyOn(disk(), 'usageBreakdown').mockResolvedValue(new Map([['日志目录', logs]]));
  const clean = vi.spyOn(disk(), 'cleanNow');
  await disk().initialize();
  // Two minutes are enough for the first look, and must not bring a second cleaning.
  await vi.advanceTimersByTimeAsync(120_000);
  expect(clean).toHaveBeenCalledTimes(cleans ? 1 : 0);
});

test('the database check gives the room of deleted rows back to the disk, and waits for a sale that is being stored', async () => {
  await startTill();
  await database().execute('CREATE TABLE filler (content TEXT)');
  // 2000 rows of 1000 random bytes, written as hex, are 2000 × 2000 = 4,000,000 characters, or
  // about 3.8 MB. That is why the patterns below expect at least 4 MB before, with the rest of the
  // database, and at least 3 MB given back.
  await database().execute('WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 2000) INSERT INTO filler SELECT hex(randomblob(1000)) FROM n');
  // SQLite by default keeps the pages of deleted rows in the file for later use, so the file does
  // not shrink by this alone.
  await database().execute('DELETE FROM filler');

  // Not awaited here: the transaction has to be still open, for 50 ms after its insert, when the
  // check begins.
  const sale = database().transaction('sale', async (txn) => {
    await txn.insert('filler', { content: 'sold' });
    await new Promise((resolve) => setTimeout(resolve, 50));
  });
  const result = await tools().checkDatabase();
  await sale;
  expect(result).toEqual({
    ok: true,
    message: '数据库正常',
    details: [expect.stringMatching(/^整理前：[4-9]\.\d MB$/), '完整性校验：通过', `整理后：${formatBytes(await platform.sqlite.size((await database().database()).file))}`, expect.stringMatching(/^回收空间：[3-9]\.\d MB$/)],
  });
  // The sold row proves that the sale was neither lost nor rolled back by a check that ran into
  // it.
  expect(await database().query('SELECT content FROM filler')).toEqual([{ content: 'sold' }]);
});

test('a tool that fails says so', async () => {
  await startTill();
  const connection = await database().database();
  // The spies sit on this one connection object, so the test relies on the check getting the same
  // one from database(). The first answer serves the check's first query and the second its
  // integrity check; later queries reach the real database again.
  vi.spyOn(connection, 'query').mockResolvedValueOnce([]).mockResolvedValueOnce([{ integrity_check: 'row 3 missing from index' }]);
  const execute = vi.spyOn(connection, 'execute');
  expect(await tools().checkDatabase()).toMatchObject({ ok: false, message: '数据库完整性异常，请联系技术支持', details: ['row 3 missing from index', expect.anything()] });
  // A damaged database is reported and left as it is: nothing may be executed on it.
  expect(execute).not.toHaveBeenCalled();

  // The queries are real again and find nothing wrong, so this run gets as far as its first
  // execute() and fails there.
  execute.mockRejectedValueOnce(new Error('no room'));
  expect(await tools().checkDatabase()).toEqual({ ok: false, message: '体检失败：no room', details: [] });
  vi.spyOn(platform.device, 'memory').mockRejectedValue(new Error('no answer'));
  expect(await tools().memoryInfo()).toEqual({ ok: false, message: '读取失败：no answer', details: [] });
  vi.spyOn(platform.device, 'storage').mockRejectedValue(new Error('no answer'));
  expect(await tools().storageInfo()).toMatchObject({ ok: false, message: '读不到可用空间' });
});

test('memory and storage are told as they are', async () => {
  // One log and one temporary file of 1 KiB each, which is where the 2.0 KB that can be cleaned
  // come from further down.
  await tillWith({ 'documents/app_debug.log': 0, 'temporary/picture': 0 });
  const mebibytes = (count: number) => count * 2 ** 20;
  // Swap is wholly free, 512 of 512 MiB, hence "0 B" swapped out.
  const memory = vi.spyOn(platform.device, 'memory').mockResolvedValue({ total: mebibytes(2048), free: mebibytes(40), available: mebibytes(300), swapTotal: mebibytes(512), swapFree: mebibytes(512), resident: mebibytes(90) });
  expect(await tools().memoryInfo()).toMatchObject({ ok: true, message: '可用内存 300.0 MB', details: ['整机内存：2.0 GB', '完全空闲：40.0 MB', '本程序占用：90.0 MB', '已压缩换出：0 B', expect.anything()] });
  // One byte below 300 MiB already counts as tight, although the rounded text still reads 300.0
  // MB. A device without swap gets three details instead of five.
  memory.mockResolvedValue({ total: mebibytes(2048), free: mebibytes(40), available: mebibytes(300) - 1, swapTotal: 0, swapFree: 0, resident: mebibytes(90) });
  expect(await tools().memoryInfo()).toMatchObject({ ok: false, message: '可用内存 300.0 MB（偏紧）', details: { length: 3 } });

  // 2 ** 30 bytes is exactly the 1 GiB at which the watch cleans, and the message calls it low as
  // well.
  vi.spyOn(platform.device, 'storage').mockResolvedValue({ total: 2 ** 40, free: 2 ** 30 });
  expect(await tools().storageInfo()).toEqual({
    ok: false,
    message: '可用空间 1.0 GB（偏低，建议清理）',
    details: ['分区总容量：1.0 TB', '当前日志：1.0 KB', '临时文件：1.0 KB', '可清理合计：2.0 KB'],
  });
  expect((await tools().logsInfo()).details).toEqual(['当前日志：1.0 KB', '历史日志备份：0 B', '日志目录：0 B', 'AI 日志：0 B']);
});

test('what is released before the end is released once, and a failing device holds up none of the others', async () => {
  const released: string[] = [];
  const steps = ['scale', 'camera', 'display'].map((device) => ({
    failure: `⚠️ ${device}`,
    // Being async, the camera's step rejects instead of throwing at the call.
    run: async () => {
      if (device === 'camera') throw new Error('no answer');
      released.push(device);
    },
  }));
  const service = new AppCleanupService();
  // Two calls at once stand for an end that is announced twice: each device may appear once, in
  // the order of the steps, and the camera's failure must not reject either call.
  await Promise.all([service.cleanup(steps), service.cleanup(steps)]);
  expect(released).toEqual(['scale', 'display']);
});

// Negative sizes read as nothing, whole bytes carry no decimal, and 1536 / 1024 gives 1.5 KB. TB
// is the largest unit, so 1024 ** 5 stays at 1024.0 TB.
test.each([[-5, '0 B'], [0, '0 B'], [1023, '1023 B'], [1536, '1.5 KB'], [2 ** 20, '1.0 MB'], [1024 ** 5, '1024.0 TB']])('%i bytes are %s', (bytes, text) => {
  expect(formatBytes(bytes)).toBe(text);
});
