import { database } from '../../database/database-helper';
import { SessionSteps } from '../../services/session/session-steps';
import type { Step } from '../../services/shell/steps';
import { clearShared, shared } from '../../utils/registry';

/** How the till ends, one after the other. Devices and connections come before the database. */
export const closingSteps: readonly Step[] = [
  // What it could not write yet, as on a full disk, goes into its file now.
  { failure: '  ⚠️ 结束会话失败', run: () => shared(SessionSteps).end() },
  { failure: '  ⚠️ 关闭数据库失败', timeout: 1000, run: () => database().close() },
  { failure: '  ⚠️ 释放服务失败', run: clearShared },
];
