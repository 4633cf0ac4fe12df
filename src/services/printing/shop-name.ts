import { shared } from '../../utils/registry';
import { StorageService } from '../session/storage-service';
import { defaultShopName } from './checkout-receipt';

/** The shop as its papers name it. */
export const shopName = async (): Promise<string> => (await shared(StorageService).getSetting('merchant_name').catch(() => null)) || defaultShopName;
