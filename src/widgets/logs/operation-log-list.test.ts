import { beforeEach, expect, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { AppLanguage, LocalizationService } from '../../l10n/localization-service';
import { OperationLogService } from '../../services/logs/operation-log-service';
import { shared } from '../../utils/registry';
import { OperationLogList } from './operation-log-list';
import { translateText } from './operation-log-text';

beforeEach(() => void vi.spyOn(console, 'log').mockReturnValue());

test('the rows are those of the filter that was chosen last, however the answers come', async () => {
  await startTill();
  await shared(OperationLogService).logOpenDrawer();
  await shared(OperationLogService).logProductEdit('苹果');
  const { queryLogs } = shared(OperationLogService);
  vi.spyOn(shared(OperationLogService), 'queryLogs').mockImplementationOnce(async (...range) => {
    await new Promise((resolve) => setTimeout(resolve, 50));
    return queryLogs(...range);
  });
  const list = new OperationLogList();
  const slow = list.load();
  await list.choose({ type: 'open_drawer' });
  await slow;
  expect(list.rows.map(({ description }) => description)).toEqual(['手动开钱箱']);
  expect(list.loading).toBe(false);

  vi.spyOn(shared(OperationLogService), 'queryLogs').mockRejectedValueOnce(new Error('no answer'));
  await list.load();
  expect(list).toMatchObject({ loading: false, rows: { length: 1 } });
});

test('stored texts are told in the language of the till', async () => {
  await startTill();
  expect(translateText('挂单，共3件商品')).toBe('挂单，共3件商品');
  await shared(LocalizationService).setLanguage(AppLanguage.en);
  expect(translateText('挂单，共3件商品')).toBe('Order held，共3件商品');
  expect(translateText('老板')).toBe('Owner');
});
