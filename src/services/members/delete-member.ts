import { database } from '../../database/database-helper';
import { S } from '../../l10n/localization-service';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { OperationLogService } from '../logs/operation-log-service';
import { NetworkManager } from '../sync/network-manager';
import { MemberService } from './member-service';
import { askMembers, memberScript } from './server-member';

/** Deletes a member on the server, then here. What the server no longer knows is deleted here too. Answers why not, in words for the user; null once it is done. */
export async function deleteMember(id: number): Promise<string | null> {
  if (!shared(NetworkManager).isOnline) return S('members.edit_needs_network');
  try {
    // All of it on the file of the merchant whose member it is, also where the answer comes after the end of the login.
    const books = await database().database();
    const [row] = await books.query<{ member_name: string | null; phone: string | null; member_no: string | null }>('SELECT member_name, phone, member_no FROM members WHERE id = ?', [id]);
    const { member_name: name, phone = null, member_no = null } = row ?? {};
    const merchant_id = database().currentMerchantIdInt;
    const { verdict, status, body, message } = await askMembers({ method: 'DELETE', path: memberScript, query: { action: 'delete', merchant_id: merchant_id ?? undefined }, body: { id, member_no, phone, merchant_id }, timeouts: { receive: 10_000 } });
    if (verdict !== 'accepted' && !(status === 200 && /不存在|not found/.test(String(body.message)))) return debugLog(`❌ 云端删除会员失败: ${message}`), message;
    await books.transaction('delete member', async (txn) => {
      await txn.delete('member_faces', `member_id = ? AND ${database().getMerchantIdWhereClause()}`, [id, ...database().getMerchantIdWhereArgs()]);
      await txn.delete('members', 'id = ?', [id]);
    });
    void shared(OperationLogService).logMemberDelete(name ?? '', phone);
    shared(MemberService).notifySingleMemberChanged(null);
    return null;
  } catch (error) {
    debugLog(`❌ 删除会员失败: ${String(error)}`);
    return errorText(error);
  }
}
