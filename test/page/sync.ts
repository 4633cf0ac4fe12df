import { demoMerchant } from '../../demo/logins';
import { database } from '../../src/database/database-helper';
import { platform } from '../../src/platform';
import { AuthService } from '../../src/services/session/auth-service';
import { SyncManager } from '../../src/services/sync/sync-manager';
import { shared } from '../../src/utils/registry';

export { database, demoMerchant, platform, shared, AuthService, SyncManager };
