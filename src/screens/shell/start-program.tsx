import { MantineProvider } from '@mantine/core';
import { autorun } from 'mobx';
import { createRoot } from 'react-dom/client';
import { DatabaseError } from '../../database/database-error';
import { database } from '../../database/database-helper';
import { AppLanguage, LocalizationService } from '../../l10n/localization-service';
import { AppTrace } from '../../services/logs/app-trace';
import { LogService } from '../../services/logs/log-service';
import { AuthService } from '../../services/session/auth-service';
import { isTillLocked } from '../../services/session/till-lock';
import { runStep } from '../../services/shell/steps';
import { WindowService } from '../../services/shell/window-service';
import { theme } from '../../theme/theme';
import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';
import { AppTraceNavigatorObserver } from '../../widgets/logs/app-trace-navigator-observer';
import { notice } from '../../widgets/shell/confirm';
import { KeyboardRouter } from '../../widgets/shell/keyboard';
import { Layers } from '../../widgets/shell/layers';
import { MessageBar } from '../../widgets/shell/message-bar';
import { navigator } from '../../widgets/shell/navigator';
import { OverlayView } from '../../widgets/shell/overlay';
import { SystemKeyboardGate } from '../../widgets/shell/system-keyboard-gate';
import { buildPage } from './routes';
import { StartProgress } from './splash-screen';
import { backgroundSteps, startSteps } from './start-steps';

/** Type that stands beside Chinese at the same height looks larger. */
const textScales: Readonly<Record<AppLanguage['code'], number>> = { zh: 1, en: 0.92, ug: 0.82 };

/** Brings the till up, from the first line of the log to the page on which work goes on. */
export async function startProgram(): Promise<void> {
  void shared(LogService).initialize();
  shared(AppTrace).init();
  catchStrayErrors();
  SystemKeyboardGate.install();
  shared(KeyboardRouter).attach(window);
  shared(WindowService).initialize();
  await runStep({ timeout: 5000, failure: '⚠️ 多语言服务初始化异常', run: () => shared(LocalizationService).initialize() });
  showProgram();
  void runInOrder(backgroundSteps);
  const trouble = await reopenLastMerchant();
  await startServices();
  const isLoggedIn = !trouble && (await restoreSession());
  if (isTillLocked() && !trouble) navigator().replaceAll('/login', { isLockScreen: true });
  else navigator().replaceAll(isLoggedIn ? '/pos' : '/login');
  if (trouble) await notice({ title: '数据文件', content: trouble });
}

function showProgram(): void {
  autorun(() => {
    const { code } = shared(LocalizationService).currentLanguage;
    document.documentElement.lang = code;
    document.documentElement.style.setProperty('--text-scale', String(textScales[code]));
  });
  navigator().buildPage = buildPage;
  navigator().observe(new AppTraceNavigatorObserver());
  void navigator().push('/splash');
  const report = (error: unknown, { componentStack = '' }: { componentStack?: string }) => debugLog(`❌ 界面渲染出错: ${describe(error)}${componentStack}`);
  createRoot(document.getElementById('root')!, { onCaughtError: report, onUncaughtError: report }).render(
    <MantineProvider theme={theme}>
      <Layers />
      <OverlayView />
    </MantineProvider>,
  );
}

async function runInOrder(steps: typeof backgroundSteps): Promise<void> {
  for (const step of steps) await runStep(step);
}

async function startServices(): Promise<void> {
  const start = shared(StartProgress);
  for (const step of startSteps) {
    start.message = step.message;
    start.value = step.progress;
    await runStep(step);
  }
  start.message = '初始化完成';
  start.value = 1;
}

/** Before anything reads data, the session above all: what it sells belongs into the file of its merchant. Answers what the user must know. */
async function reopenLastMerchant(): Promise<string | null> {
  try {
    await database().openLastMerchant();
    return null;
  } catch (error) {
    debugLog(`❌ 打开商户数据库失败: ${String(error)}`);
    return error instanceof Error ? error.message : String(error);
  }
}

async function restoreSession(): Promise<boolean> {
  try {
    return await shared(AuthService).checkLoginStatus();
  } catch (error) {
    debugLog(`❌ 服务初始化失败: ${String(error)}`);
    return false;
  }
}

/** An error that nobody awaited must not end the till; one that the user can mend is shown. */
function catchStrayErrors(): void {
  window.addEventListener('error', ({ error, message }) => debugLog(`❌ 未捕获的错误: ${describe(error ?? message)}`));
  window.addEventListener('unhandledrejection', ({ reason }) => {
    debugLog(`❌ 未捕获的异步错误: ${describe(reason)}`);
    if (reason instanceof DatabaseError) MessageBar.show(reason.message, { kind: 'error', seconds: 8 });
  });
}

const describe = (error: unknown): string => (error instanceof Error ? (error.stack ?? String(error)) : String(error));
