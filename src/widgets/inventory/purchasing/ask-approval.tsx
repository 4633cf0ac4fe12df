import { WarningIcon } from '../../shell/icons';
import { confirm } from '../../shell/layers/confirm';
import { ask } from '../../shell/layers/navigator';
import { ApprovalDialog } from '../documents/approval-dialog';
import type { InboundForm } from './inbound-form';

/** Whether it is saved, and as what: an approved inbound brings its goods in, and nobody changes it any more. */
export async function askApproval(form: InboundForm): Promise<boolean> {
  if (!(form.amount > 0) && !(await confirm({ title: '进价未填写', icon: <WarningIcon />, content: '入库商品的进价全部为0，入库总额将为¥0.00。\n\n是否继续保存？', no: '返回修改', yes: '继续保存' }))) return false;
  const status = await ask(ApprovalDialog, question);
  if (!status) return false;
  form.set({ status });
  return true;
}

const question = {
  title: '是否立即审核通过此入库单？',
  hint: '提示：',
  points: ['- 点击"立即审核通过"，入库单将审核通过并增加库存', '- 点击"暂存草稿"，入库单将保存但不审核，不会影响库存'],
  warning: '- 审核通过后，入库单不允许修改和删除',
  draft: '暂存草稿',
  approve: '立即审核通过',
};
