import { DirectionProvider, MantineProvider } from '@mantine/core';
import { autorun, configure } from 'mobx';
import { observer } from 'mobx-react-lite';
import { createRoot } from 'react-dom/client';
import { DatabaseError, troubleOf } from '../../database/database-error';
import { database, lastMerchantKey } from '../../database/database-helper';
import { AppLanguage, LocalizationService, S } from '../../l10n/localization-service';
import { errorCode, platform } from '../../platform';
import type { HostLink } from '../../platform/remote';
import { handOverParts } from '../../services/hand-over-parts';
import { AppTrace } from '../../services/logs/app-trace';
import { LogService } from '../../services/logs/log-service';
import { AuthService } from '../../services/session/auth-service';
import { isTillLocked } from '../../services/session/till-lock';
import { HostLine } from '../../services/shell/host-line';
import { runStep } from '../../services/shell/steps';
import { WindowService } from '../../services/shell/window-service';
import { theme } from '../../theme/theme';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { AppTraceNavigatorObserver } from '../../widgets/logs/app-trace-navigator-observer';
import { notice } from '../../widgets/shell/layers/confirm';
import { KeyboardRouter } from '../../widgets/shell/keys/keyboard';
import { MarkedFields } from '../../widgets/shell/keys/marked-fields';
import { Layers } from '../../widgets/shell/layers/layers';
import { MessageBar } from '../../widgets/shell/messages/message-bar';
import { navigator } from '../../widgets/shell/layers/navigator';
import { OverlayView } from '../../widgets/shell/messages/overlay';
import { SystemKeyboardGate } from '../../widgets/shell/keys/system-keyboard-gate';
import { watchLogin } from '../session/login-again';
import { fetchView } from './lazy-view';
import { buildPage, loadFrame } from './routes';
import { showProgress } from './splash-screen';
import { startSteps } from './start-steps';
import { leaveFor } from './still-page';

configure({ enforceActions: 'never' });

/** Type that stands beside Chinese at the same height looks larger. */
const textScales: Readonly<Record<AppLanguage['code'], number>> = { zh: 1, en: 0.92, ug: 0.82 };

/** The texts of the till lie behind the very line that another window holds. */
const secondWindowTexts = [
  '收银机已在另一个窗口中打开。请回到那个窗口，或关闭它后重试。',
  'The till is already open in another window. Go back to it, or close it and try again.',
  'كاسسا باشقا كۆزنەكتە ئېچىلغان. شۇ كۆزنەككە قايتىڭ ياكى ئۇنى تاقاپ قايتا سىناڭ.',
];

/** Without a way there: until the host has answered, another program may be listening in its place. */
const laterStartTexts = [
  '收银机已重新启动，请在它新打开的窗口中继续。',
  'The till has been started anew. Please go on in the window that it has opened.',
  'كاسسا قايتا قوزغىتىلدى. يېڭى ئېچىلغان كۆزنەكتە داۋاملاشتۇرۇڭ.',
];

/** Tells how the line to the host stands. */
export function showLink(link: HostLink): void {
  if (link === 'taken') leaveFor(secondWindowTexts, { text: '重试 · Retry', address: location.origin });
  else if (link === 'replaced') leaveFor(laterStartTexts);
  else shared(HostLine).isLost = true;
}

/** Brings the till up, from the first line of the log to the page on which work goes on. */
export async function startProgram(): Promise<void> {
  handOverParts();
  void shared(LogService).initialize();
  shared(AppTrace).init();
  catchStrayErrors();
  SystemKeyboardGate.install();
  shared(KeyboardRouter).attach(window);
  MarkedFields.install();
  shared(WindowService).initialize();
  navigator().buildPage = buildPage;
  navigator().observe(new AppTraceNavigatorObserver());
  await runStep({ timeout: 5000, failure: '⚠️ 多语言服务初始化异常', run: () => shared(LocalizationService).initialize() });
  // Where somebody has worked before the main frame most likely follows: its code comes while the file is opened.
  if (platform.preferences.has(lastMerchantKey)) void fetchView(loadFrame).catch(() => undefined);
  let trouble = await reopenLastMerchant();
  await startServices();
  const isLoggedIn = !trouble && (await restoreSession().catch((error: DatabaseError) => {
    trouble = error.message;
    return false;
  }));
  if (!trouble && (await isTillLocked())) void navigator().push('/login', { isLockScreen: true });
  else void navigator().push(isLoggedIn ? '/pos' : '/login');
  showProgram();
  watchLogin();
  requestIdleCallback(() => void startBackground(), { timeout: 3000 });
  if (trouble) await notice({ title: S('database.title'), content: trouble });
}

function showProgram(): void {
  autorun(() => {
    const { code, direction } = shared(LocalizationService).currentLanguage;
    document.documentElement.lang = code;
    document.documentElement.dir = direction;
    document.documentElement.style.setProperty('--text-scale', String(textScales[code]));
  });
  const report = (error: unknown, { componentStack = '' }: { componentStack?: string }) => debugLog(`❌ 界面渲染出错: ${describe(error)}${componentStack}`);
  createRoot(document.getElementById('root')!, { onCaughtError: report, onUncaughtError: report }).render(
    <DirectionProvider>
      <MantineProvider theme={theme}>
        <TillLayers />
        <OverlayView />
      </MantineProvider>
    </DirectionProvider>,
  );
}

/** Without its host nothing gets stored: what is typed, tapped or scanned now must not look as if it were. */
const TillLayers = observer(function TillLayers() {
  return !shared(HostLine).isLost && <Layers />;
});

async function startServices(): Promise<void> {
  for (const step of startSteps) {
    showProgress(step.message, step.progress);
    await runStep(step);
  }
  showProgress('初始化完成', 1);
}

/** The code of these services is fetched when the first page stands, too. */
async function startBackground(): Promise<void> {
  const { backgroundSteps } = await import('./background-steps');
  for (const step of backgroundSteps) await runStep(step);
}

/** Before anything reads data, the session above all: what it sells belongs into the file of its merchant. Answers what the user must know. */
async function reopenLastMerchant(): Promise<string | null> {
  try {
    await database().openLastMerchant();
    return null;
  } catch (error) {
    debugLog(`❌ 打开商户数据库失败: ${String(error)}`);
    return errorText(error);
  }
}

/** Where no merchant has worked yet there is nobody to bring back. Throws only a `DatabaseError`, which the user must know. */
async function restoreSession(): Promise<boolean> {
  if (database().currentMerchantIdStr === null) return false;
  try {
    return await shared(AuthService).checkLoginStatus();
  } catch (error) {
    debugLog(`❌ 服务初始化失败: ${String(error)}`);
    if (error instanceof DatabaseError) throw error;
    return false;
  }
}

/** An error that nobody awaited must not end the till; one that the user can mend is shown. */
function catchStrayErrors(): void {
  window.addEventListener('error', ({ error, message }) => debugLog(`❌ 未捕获的错误: ${describe(error ?? message)}`));
  window.addEventListener('unhandledrejection', ({ reason }) => {
    debugLog(`❌ 未捕获的异步错误: ${describe(reason)}`);
    if (reason instanceof DatabaseError) MessageBar.show(reason.message, { kind: 'error', seconds: 8 });
    else if (troubleOf(errorCode(reason)) === 'disk_full') MessageBar.show(S('database.disk_full'), { kind: 'error', seconds: 8 });
  });
}

const describe = (error: unknown): string => (error instanceof Error ? (error.stack ?? String(error)) : String(error));
