/*
 * Gathers the database, the platform, the demo merchant and several services in one module, so
 * that a single import reaches them all. It defines nothing itself and only passes on what the
 * application's own modules export.
 */
import { demoMerchant } from '../../demo/logins';
import { database } from '../../src/database/database-helper';
import { platform } from '../../src/platform';
import { ServerStock } from '../../src/services/inventory/server-stock';
import { ProductCatalogue } from '../../src/services/products/search/product-catalogue';
import { WebSocketService } from '../../src/services/push/web-socket-service';
import { AuthService } from '../../src/services/session/auth-service';
import { SyncManager } from '../../src/services/sync/sync-manager';
import { shared } from '../../src/utils/registry';

export { database, demoMerchant, platform, shared, AuthService, ProductCatalogue, ServerStock, SyncManager, WebSocketService };
