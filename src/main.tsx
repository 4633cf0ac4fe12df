import '@mantine/core/styles.layer.css';
import { configure } from 'mobx';
import { installPlatform } from './platform';
import { type HostLink, RemoteHost } from './platform/remote';
import { startProgram } from './screens/shell/start-program';
import { leaveFor } from './screens/shell/still-page';
import { HostLine } from './services/shell/host-line';
import './theme/global.css';
import { shared } from './utils/registry';

configure({ enforceActions: 'never' });

/** The texts of the till lie behind the very line that another window holds. */
const secondWindowTexts = [
  '收银机已在另一个窗口中打开。请回到那个窗口，或关闭它后重试。',
  'The till is already open in another window. Go back to it, or close it and try again.',
  'كاسسا باشقا كۆزنەكتە ئېچىلغان. شۇ كۆزنەككە قايتىڭ ياكى ئۇنى تاقاپ قايتا سىناڭ.',
];

function onLink(link: HostLink): void {
  if (link === 'taken') leaveFor(secondWindowTexts, { text: '重试 · Retry', address: location.origin });
  else shared(HostLine).isLost = link === 'lost';
}

const host = new RemoteHost(`ws://${location.host}/bridge`);
host.onLink = onLink;
const connected = await host.connect().then(
  () => true,
  () => false,
);
if (connected) {
  await installPlatform(host.capabilities);
  await startProgram();
}
