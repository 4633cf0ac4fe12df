import { database } from '../../database/database-helper';
import type { Step } from '../../services/shell/steps';
import { clearShared } from '../../utils/registry';

/** How the till ends, one after the other. Devices and connections come before the database. */
export const closingSteps: readonly Step[] = [
  { failure: '  ⚠️ 关闭数据库失败', timeout: 1000, run: () => database().close() },
  { failure: '  ⚠️ 释放服务失败', run: clearShared },
];
