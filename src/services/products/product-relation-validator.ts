export type RelationVerdict = 'ok' | 'warn' | 'block';

export interface RelationCheckResult {
  verdict: RelationVerdict;
  /** For the user; with `ok` there is none. */
  message: string | null;
}

export interface PluFacts {
  newPlu: string;
  currentPlu: string;
  /** Who has the entered PLU now. */
  holderId: number | null;
  holderName: string | null;
  selfId: number | null;
}

export interface SubCodeFacts {
  selfBarcode: string;
  subCode: string;
  selfMasterBarcode: string;
  targetExists: boolean;
  targetName: string | null;
  targetMasterBarcode: string;
  /** The product that already names the target as its master. */
  targetSubBarcode: string | null;
  targetSubName: string | null;
}

export interface SmallPackageFacts {
  selfBarcode: string;
  smallBarcode: string;
  currentSmallBarcode: string;
  /** Another product that already has the entered one as its small package. */
  otherParentBarcode: string | null;
  otherParentName: string | null;
  cyclePath: string | null;
}

const ok: RelationCheckResult = { verdict: 'ok', message: null };
const block = (message: string): RelationCheckResult => ({ verdict: 'block', message });

const levelsAtMost = 10;

/** Judges a new link between products before it is saved. The caller gathers the facts. */
export class ProductRelationValidator {
  checkPlu({ newPlu, currentPlu, holderId, holderName, selfId }: PluFacts): RelationCheckResult {
    const plu = newPlu.trim();
    if (!plu || plu === currentPlu.trim() || holderId === null || holderId === selfId) return ok;
    return block(`PLU ${plu} 已被「${holderName || '其他商品'}」占用，重复会导致条码秤扫出错误商品，请更换`);
  }

  checkSubCode(facts: SubCodeFacts): RelationCheckResult {
    const subCode = facts.subCode.trim();
    const self = facts.selfBarcode.trim();
    const selfMaster = facts.selfMasterBarcode.trim();
    if (!subCode) return ok;
    if (self === subCode) return block('副码不能是本商品自己，请填写另一个商品的条码');
    if (selfMaster) return block(`本商品自身已是副码（主商品条码 ${selfMaster}），不能再绑定副码。请到主商品上统一管理`);
    if (!facts.targetExists) return ok;
    const name = facts.targetName || '该商品';
    const targetMaster = facts.targetMasterBarcode.trim();
    if (targetMaster && targetMaster !== self) return block(`「${name}」已经是条码 ${targetMaster} 的副码，不能同时作为本商品的副码`);
    const targetSub = facts.targetSubBarcode?.trim();
    if (!targetSub) return ok;
    if (self === targetSub) return block(`本商品已经是「${name}」的副码，再反向绑定会形成互指，两边库存都扣不到自己`);
    return block(`「${name}」自己已经是主商品（副码：${facts.targetSubName || targetSub}），不能再作为本商品的副码，否则两级关联互相扣不到库存`);
  }

  checkSmallPackage(facts: SmallPackageFacts): RelationCheckResult {
    const small = facts.smallBarcode.trim();
    const self = facts.selfBarcode.trim();
    if (!small || small === facts.currentSmallBarcode.trim()) return ok;
    if (self === small) return block('小包装不能是本商品自己，请填写另一个商品的条码');
    if (facts.cyclePath) return block(`该绑定会形成循环包装关系（${facts.cyclePath}），无法保存`);
    const parent = facts.otherParentBarcode?.trim();
    if (!parent || parent === self) return ok;
    const message = [
      `条码 ${small} 已被「${facts.otherParentName || '其他商品'}」（条码 ${parent}）绑定为小包装。`,
      '继续绑定后，同一个小包装会有两个上级，自动拆零时拆哪一个不确定，库存账目可能对不上。',
      '确定继续吗？',
    ].join('\n\n');
    return { verdict: 'warn', message };
  }

  /** The way from a product through its small packages back to itself, if the new link closes one. */
  async findPackageCyclePath(startBarcode: string, nextSmallBarcodeOf: (barcode: string) => Promise<string | null>, firstSmallBarcode: string): Promise<string | null> {
    const start = startBarcode.trim();
    if (!start) return null;
    const path = [start];
    let current: string | null = firstSmallBarcode.trim();
    for (let level = 0; level < levelsAtMost && current; level++) {
      const seen = path.includes(current);
      path.push(current);
      if (current === start) return path.join(' → ');
      if (seen) return null;
      current = await nextSmallBarcodeOf(current);
    }
    return null;
  }
}
