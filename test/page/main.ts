/*
 * Connects the page to its host over a WebSocket, installs what the host can do as the platform,
 * and offers the result as window.machine.
 */
import { DatabaseConnection } from '../../src/database/connection';
import { database } from '../../src/database/database-helper';
import { Product } from '../../src/models/product';
import { installPlatform, platform } from '../../src/platform';
import { RemoteHost } from '../../src/platform/remote';
import { handOverParts } from '../../src/services/hand-over-parts';

/** The till's lower layers in a real page without a screen, for tests and measurements. */
async function connectMachine() {
  const host = new RemoteHost(`ws://${location.host}/bridge`);
  await host.connect();
  await installPlatform(host.capabilities);
  handOverParts();
  // The topics are imported only when asked for, so their top-level code runs after the platform
  // is installed.
  return { platform, database, DatabaseConnection, Product, catalogue: () => import('./catalogue'), sync: () => import('./sync'), payments: () => import('./payments'), orders: () => import('./orders'), members: () => import('./members'), reports: () => import('./reports'), sheets: () => import('./sheets'), labels: () => import('./labels'), purchasing: () => import('./purchasing'), recognition: () => import('./recognition') };
}

declare global {
  interface Window {
    /**
     * A promise: await it before use. A failed connection shows up there as a rejection.
     */
    machine: ReturnType<typeof connectMachine>;
  }
}

window.machine = connectMachine();
