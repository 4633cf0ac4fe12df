import { when } from 'mobx';
import { S } from '../../l10n/localization-service';
import { SoonSync } from '../../services/push/soon-sync';
import { changeRules, type ServerChange } from '../../services/sync/change-rules';
import { NetworkManager } from '../../services/sync/network-manager';
import { decideChange, openChanges, settleChanges } from '../../services/sync/send-change';
import { PermissionService } from '../../services/session/permission-service';
import { tell } from '../../services/shell/notices';
import { debugLog } from '../../utils/debug-logger';
import { pause } from '../../utils/pause';
import { shared } from '../../utils/registry';
import { tillMessages } from '../cart/till-messages';
import { confirm } from '../shell/layers/confirm';

/** How the form of a change is opened again, filled with what was typed: a row for each kind that has one. */
const changeForms: Readonly<Record<string, (change: ServerChange) => unknown>> = {
  addDocument: reopen,
  updateDocument: reopen,
  async useTimesCard(change) {
    const [{ triedCard }, { showTimesCardConsumptionDialog }] = await Promise.all([import('../../services/members/times-cards/use-times-card'), import('../members/times-cards/times-card-consumption-dialog')]);
    const tried = await triedCard(change);
    if (tried) await showTimesCardConsumptionDialog(tried.member, tried.card);
  },
};

async function reopen(change: ServerChange): Promise<void> {
  await (await import('../inventory/documents/reopen-document')).reopenDocument(change);
}

/** Rules that come with a page of their own: a change may be older than its first visit. */
const rulesOfPages = [
  () => import('../../services/cloud-orders/redeem-coupon'),
  () => import('../../services/cloud-orders/collect-order'),
  () => import('../../services/products/import/import-change'),
  () => import('../../services/members/times-cards/use-times-card'),
  () => import('../../services/inventory/document-changes'),
  () => import('../../services/inventory/parties'),
  () => import('../../services/inventory/pay-bills'),
];

/** Milliseconds. */
const lookAgainEvery = 3000;

/** For as long as somebody works: with each connection it is found out what became of changes that nobody had answered. */
export function followChanges(): () => void {
  const ended = new AbortController();
  void (async () => {
    await Promise.all(rulesOfPages.map((fetch) => fetch()));
    while (!ended.signal.aborted) {
      await when(() => shared(NetworkManager).isOnline, { signal: ended.signal });
      await settleAll(ended.signal);
      await when(() => !shared(NetworkManager).isOnline, { signal: ended.signal });
    }
  })().catch((error: unknown) => ended.signal.aborted || debugLog(`⚠️ [单据] 核对失败: ${String(error)}`));
  return () => ended.abort();
}

/** What was sent right before a restart may still be on its way: it is looked at until that is over. */
async function settleAll(signal: AbortSignal): Promise<void> {
  const asked = new Set<string>();
  let before = (await openChanges()).length;
  while (before && !signal.aborted && shared(NetworkManager).isOnline) {
    for (const change of await settleChanges()) {
      if (!asked.has(change.no)) ask(change);
      asked.add(change.no);
    }
    const open = await openChanges();
    // What has happened lies at the server only.
    if (open.length < before) shared(SoonSync).ask();
    if (!open.includes(true)) return;
    before = open.length;
    await pause(lookAgainEvery);
  }
}

function ask(change: ServerChange): void {
  const name = changeRules[change.kind]!.name(change);
  tell(S('sync.change_ask', { name }), { kind: 'warning', topic: change.no, action: { text: S('sync.change_answer'), run: () => decide(change, name) } });
}

/** The notice comes back until somebody has decided who may. */
async function decide(undecided: ServerChange, name: string): Promise<void> {
  const { no, kind } = undecided;
  const needed = changeRules[kind]!.right?.(undecided);
  if (needed && !shared(PermissionService).hasPosPermission(...needed.right)) {
    tillMessages.noPermission(needed.name);
    return ask(undecided);
  }
  const hasHappened = await confirm({ title: name, content: S('sync.change_question'), yes: S('sync.change_is_there'), no: S('sync.change_is_missing') }, { dismissible: false });
  if (hasHappened === undefined) return ask(undecided);
  const change = await decideChange(no, hasHappened);
  if (change && !hasHappened) changeForms[kind]?.(change);
}
