/*
 * Turns a member's row into short words and keeps them in its comma-separated tags column. tagsFor
 * only computes, so the result depends on the row and the given moment. autoTagMember reads the
 * row, merges those words into the stored ones and writes the till's row first; only then does
 * tellServer post the text, or queue it when the server does not accept it. Any failure on this
 * path is logged and ends in an empty list.
 */
import type { DatabaseConnection } from '../../database/connection';
import { currentId, database } from '../../database/database-helper';
import type { Row } from '../../database/executor';
import { dateTime, real } from '../../models/read-json';
import { debugLog } from '../../utils/debug-logger';
import { localTimeText } from '../../utils/local-time';
import { askMembers } from './server-member';

/** What a member's figures say, in words that the shop can sort by: those that hold now, and those that no longer do. */
export function tagsFor(member: Row, now = new Date()): { add: string[]; drop: string[] } {
  const [times, spent, balance, points] = ['total_times', 'total_amount', 'total_balance', 'available_points'].map((name) => real(member[name]) ?? 0) as [number, number, number, number];
  const add: string[] = [];
  const drop: string[] = [];
  // With 2 visits none of these three lines applies. With 3 to 9 the word is 'occasional'; with 12
  // 'frequent' is added and 'occasional' goes to drop, so the two do not stand together.
  if (times === 1) add.push('new_member');
  if (times >= 10) drop.push('occasional');
  if (times >= 3) add.push(times >= 10 ? 'frequent' : 'occasional');
  if (spent >= 1000) add.push('high_value');
  if (spent >= 5000) add.push('vip');
  if (spent < 200 && times >= 3) add.push('low_value');
  if (balance > 0) add.push('balance_user');
  if (points >= 100) add.push('points_user');

  const last = dateTime(member.last_consume_at);
  if (last) {
    // Only whole days count: 30 days and 23 hours give 30, still 'active'.
    const days = Math.trunc((now.getTime() - last.getTime()) / 86_400_000);
    const activity = days <= 30 ? 'active' : days <= 90 ? 'inactive' : 'lost';
    add.push(activity);
    drop.push(...{ active: ['inactive', 'lost'], inactive: ['active'], lost: ['active', 'inactive'] }[activity]);
  }
  // A birthday that cannot be read gives undefined, which equals no month, so the word is dropped.
  if (member.birthday) (dateTime(member.birthday)?.getMonth() === now.getMonth() ? add : drop).push('birthday_month');
  return { add, drop };
}

export class MemberTagService {
  /** Brings a member's tags up to date, here and on the server; words that somebody else has set stay. */
  async autoTagMember(givenId: number): Promise<string[]> {
    const memberId = currentId('members', givenId);
    try {
      const books = await database().database();
      const [member] = await books.query('SELECT * FROM members WHERE id = ?', [memberId]);
      if (!member) return [];
      const { add, drop } = tagsFor(member);
      const before = String(member.tags ?? '').split(',').filter(Boolean);
      // Stored words keep their place and new ones follow, so an unchanged set gives the same text
      // and the next check ends without a write or a request.
      const tags = [...new Set([...before, ...add])].filter((tag) => !drop.includes(tag));
      const text = tags.join(',');
      if (text === member.tags) return tags;
      await books.update('members', { tags: text, updated_at: localTimeText() }, 'id = ?', [memberId]);
      await tellServer(books, memberId, text);
      return tags;
    } catch (error) {
      debugLog(`❌ 自动打标失败: ${String(error)}`);
      return [];
    }
  }
}

/** What does not arrive at once goes with the next upload of the same merchant. */
async function tellServer(books: DatabaseConnection, memberId: number, tags: string): Promise<void> {
  const merchantId = database().currentMerchantIdStr;
  if (merchantId === null) return;
  const body = { action: 'updateTags', merchant_id: merchantId, member_id: memberId, tags };
  const { verdict } = await askMembers({ method: 'POST', path: '/backend/miniprogram/api/member.php', body });
  if (verdict === 'accepted') return;
  // Only the number and the tags are queued, so the upload carries no other figure of this member.
  await books.transaction('queue tags', (executor) => database().addToSyncQueue('members', memberId, 'UPDATE', { id: memberId, tags }, { merchantId, executor }));
}
