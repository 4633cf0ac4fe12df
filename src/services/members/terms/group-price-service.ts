import { makeAutoObservable } from 'mobx';
import { S } from '../../../l10n/localization-service';
import { filledText, integer, type JsonRecord, readList, text } from '../../../models/read-json';
import { objectOf } from '../../../utils/json';
import { callServer } from '../../sync/server-client';

const script = '/backend/merchant-backend/api/marketing_api.php';

/** Whether a member gets the price for members of the shop's customer groups. */
export interface GroupQualification {
  /** The shop's scheme is running. */
  playActive: boolean;
  canEnjoy: boolean;
  needVerify: boolean;
  /** "NONE" where the server has no record of the member. */
  state: string;
  groupAlias: string | null;
  isOfficial: boolean;
  groupCount: number;
  expireDate: string;
  message: string;
  inOfficialGroup: boolean;
  officialGroupAlias: string | null;
}

export interface GroupPassResult {
  success: boolean;
  /** For the cashier. */
  message: string;
  /** Nothing had to be let through. */
  alreadyValid: boolean;
}

const flag = (value: unknown): boolean => value === true || value === 1 || value === '1';

export const GroupQualification = {
  fromJson(map: JsonRecord): GroupQualification {
    const groups = readList(map.groups, (group) => group, '群友价');
    const official = groups.filter(({ is_official }) => flag(is_official));
    return {
      playActive: flag(map.play_active),
      canEnjoy: flag(map.can_enjoy),
      needVerify: flag(map.need_verify),
      state: text(map.state) ?? 'NONE',
      groupAlias: filledText(map.group_alias),
      isOfficial: flag(map.is_official),
      groupCount: integer(map.group_count) ?? 0,
      expireDate: text(map.expire_date) ?? '',
      message: text(map.message) ?? '',
      inOfficialGroup: official.length > 0,
      officialGroupAlias: official.map(({ group_alias }) => filledText(group_alias)).find(Boolean) ?? null,
    };
  },
  hasRecord: ({ state }: GroupQualification): boolean => state !== 'NONE',
};

export class GroupPriceService {
  /** How many questions the server has yet to answer. */
  asking = 0;

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true });
  }

  /** Null where the server does not say so within three seconds. */
  async checkQualification(memberId: number): Promise<GroupQualification | null> {
    if (memberId <= 0) return null;
    this.asking += 1;
    const asked = callServer({ method: 'POST', path: script, query: { action: 'checkGroupQualification' }, body: { member_id: memberId } });
    let timer: ReturnType<typeof setTimeout> | undefined;
    const tooLate = new Promise<null>((resolve) => (timer = setTimeout(() => resolve(null), 3000)));
    const answer = await Promise.race([asked, tooLate]).finally(() => this.endQuestion());
    clearTimeout(timer);
    const data = answer?.verdict === 'accepted' && objectOf(answer.body.data);
    return data ? GroupQualification.fromJson(data) : null;
  }

  private endQuestion(): void {
    this.asking -= 1;
  }

  /** The cashier lets one order of a member through at the group price. */
  async cashierPass(memberId: number, orderNo: string): Promise<GroupPassResult> {
    const { verdict, body, message } = await callServer({ method: 'POST', path: script, query: { action: 'cashierPass' }, body: { member_id: memberId, ...(orderNo && { order_no: orderNo }) } });
    const success = verdict === 'accepted';
    const otherwise = S(success ? 'members.passed' : 'members.not_passed');
    return {
      success,
      message: success || verdict === 'refused' ? message || otherwise : S('members.pass_unanswered'),
      alreadyValid: success && objectOf(body.data)?.already_valid === true,
    };
  }
}
