import './utils/newer-functions';
import { installPlatform } from './platform';
import { RemoteHost } from './platform/remote';
import { showLink, startProgram } from './screens/shell/start-program';
import { keepBrowserKeysOut } from './services/shell/browser-keys';
import './theme/global.css';

keepBrowserKeysOut();
const host = new RemoteHost(`ws://${location.host}/bridge`);
host.onLink = showLink;
// Not awaited here: the pages that are loaded later would wait for this very file.
void start();

async function start(): Promise<void> {
  const connected = await host.connect().then(
    () => true,
    () => false,
  );
  if (!connected) return;
  await installPlatform(host.capabilities);
  await startProgram();
}
