import { platform } from '../../platform';

export interface ScaleLine {
  write: (bytes: Uint8Array) => Promise<void>;
  close: () => Promise<void>;
}

interface Listener {
  onData: (bytes: Uint8Array) => void;
  /** The line has ended by itself. */
  onEnd: () => void;
}

/**
 * Opens what a scale hangs on: a serial line of the machine, an adapter, or a converter in the network that is named
 * "tcp://address:port". Fails where there is none.
 */
export async function openScaleLine(port: string, baudRate: number, { onData, onEnd }: Listener): Promise<ScaleLine> {
  const [, host, tcpPort] = /^tcp:\/\/([^/:]+):(\d+)$/.exec(port) ?? [];
  // A serial line gets no onEnd, so its caller has to notice by silence that it has gone.
  return host ? openTcp(host, Number(tcpPort), onData, onEnd) : openSerial(await pathOf(port), baudRate, onData);
}

async function openTcp(host: string, port: number, onData: Listener['onData'], onEnd: Listener['onEnd']): Promise<ScaleLine> {
  // Bytes can arrive before connect has told the connection's number; they are kept here and
  // handed over in order once it is known.
  const early: { connection: number; data: Uint8Array }[] = [];
  let own: number | null = null;
  const stop = [
    platform.on('tcp.data', (event) => {
      if (own === null) early.push(event);
      else if (event.connection === own) onData(event.data);
    }),
    platform.on('tcp.end', ({ connection }) => connection === own && end()),
  ];
  const stopAll = (): void => stop.forEach((end) => end());
  const end = (): void => {
    // Unsubscribing first keeps onEnd from being called twice.
    stopAll();
    onEnd();
  };
  try {
    const connection = await platform.tcp.connect({ host, port });
    own = connection;
    for (const event of early) if (event.connection === connection) onData(event.data);
    return {
      write: (bytes) => platform.tcp.write(connection, bytes),
      close: () => {
        // The listeners go first, so that closing on purpose does not reach onEnd.
        stopAll();
        return platform.tcp.close(connection);
      },
    };
  } catch (error) {
    stopAll();
    throw error;
  }
}

async function openSerial(path: string, baudRate: number, onData: Listener['onData']): Promise<ScaleLine> {
  const stop = platform.on('serial.data', (event) => event.path === path && onData(event.data));
  try {
    if (!(await platform.serial.open({ path, baudRate }))) throw new Error(path);
  } catch (error) {
    stop();
    throw error;
  }
  return {
    write: (data) => platform.serial.write({ path, data }),
    close: () => {
      stop();
      return platform.serial.close({ path });
    },
  };
}

/** An adapter is named by a part of its device name, or by its make as "vendor:product:…:…". */
async function pathOf(port: string): Promise<string> {
  if (port.startsWith('/dev/')) return port;
  // A COM name that the machine does not list is looked for among the adapters instead.
  if (/^com\d+$/i.test(port) && (await platform.serial.list()).includes(port)) return port;
  const adapters = await platform.serial.adapters();
  const [vid, pid, ...rest] = port.toLowerCase().split(':');
  // With a colon, exactly four parts are wanted, but just the first two are compared: of two
  // adapters of one make the first is taken.
  const found = port.includes(':') ? rest.length === 2 && adapters.find((adapter) => adapter.vid === vid && adapter.pid === pid) : adapters.find(({ deviceName }) => deviceName.includes(port));
  if (!found) throw new Error(`没有串口: ${port}`);
  return found.deviceName;
}
