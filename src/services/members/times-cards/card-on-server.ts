import { currentId } from '../../../database/database-helper';
import type { TimesCardSale } from '../../../models/payment-record';
import type { JsonRecord } from '../../../models/read-json';
import { findOnServer } from '../server-member';

export type CardOwner = Pick<TimesCardSale, 'memberId' | 'memberNo'>;

/** The server's record of one of a member's times cards; null where there is none. Throws where nobody can say. */
export const cardOnServer = ({ memberId, memberNo }: CardOwner, fits: (card: JsonRecord) => boolean): Promise<JsonRecord | null> =>
  findOnServer('get_member_times_cards', { member_id: String(currentId('members', memberId)), member_no: memberNo ?? '', pageSize: '500' }, fits, { mustBeWhole: true });
