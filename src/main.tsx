import { configure } from 'mobx';
import { observer } from 'mobx-react-lite';
import { createRoot } from 'react-dom/client';
import { installPlatform } from './platform';
import { RemoteHost } from './platform/remote';
import { LayerContext } from './widgets/shell/keyboard';
import { navigator } from './widgets/shell/navigator';

configure({ enforceActions: 'never' });

const Root = observer(function Root() {
  return navigator().layers.map((layer) => (
    <LayerContext key={layer.id} value={layer.id}>
      {layer.render()}
    </LayerContext>
  ));
});

const host = new RemoteHost(`ws://${location.host}/bridge`);
await host.connect();
await installPlatform(host.capabilities);
createRoot(document.getElementById('root')!).render(<Root />);
