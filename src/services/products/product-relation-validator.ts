/*
 * Judges links between products from facts alone, and answers with a verdict and a translated
 * message. The three checks compare trimmed text and stop at the first rule that decides, so their
 * order determines which message the user sees. They read no database; the one asynchronous method
 * walks package links through a lookup that the caller passes in, and its path comes back into the
 * small package check as a fact.
 */
import { S } from '../../l10n/localization-service';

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

/**
 * One object serves every check that passes, so a caller that changed it would change all later
 * answers too.
 */
const ok: RelationCheckResult = { verdict: 'ok', message: null };
const block = (message: string): RelationCheckResult => ({ verdict: 'block', message });

/**
 * Ends the walk on long chains: at most ten codes are examined after the start, and a circle that
 * needs more steps is not reported.
 */
const levelsAtMost = 10;

/** Judges a new link between products before it is saved. The caller gathers the facts. */
export class ProductRelationValidator {
  checkPlu({ newPlu, currentPlu, holderId, holderName, selfId }: PluFacts): RelationCheckResult {
    const plu = newPlu.trim();
    // A new product has a null `selfId`, which no real holder equals. Comparing ids as well as
    // text matters where the same PLU is spelled differently: 15 entered over a stored 0015
    // differs as text, yet the holder is the product itself.
    if (!plu || plu === currentPlu.trim() || holderId === null || holderId === selfId) return ok;
    return block(S('relations.plu_taken', { plu, name: holderName || S('relations.other') }));
  }

  checkSubCode(facts: SubCodeFacts): RelationCheckResult {
    const subCode = facts.subCode.trim();
    const self = facts.selfBarcode.trim();
    const selfMaster = facts.selfMasterBarcode.trim();
    if (!subCode) return ok;
    if (self === subCode) return block(S('relations.sub_is_self'));
    if (selfMaster) return block(S('relations.is_sub', { barcode: selfMaster }));
    // A code that no product has yet cannot conflict, so the remaining target facts are ignored.
    if (!facts.targetExists) return ok;
    const name = facts.targetName || S('relations.that');
    const targetMaster = facts.targetMasterBarcode.trim();
    // A target that already names this product as its master passes here, so saving the same link
    // again is allowed.
    if (targetMaster && targetMaster !== self) return block(S('relations.sub_has_master', { name, barcode: targetMaster }));
    const targetSub = facts.targetSubBarcode?.trim();
    if (!targetSub) return ok;
    if (self === targetSub) return block(S('relations.both_ways', { name }));
    return block(S('relations.sub_is_master', { name, sub: facts.targetSubName || targetSub }));
  }

  checkSmallPackage(facts: SmallPackageFacts): RelationCheckResult {
    const small = facts.smallBarcode.trim();
    const self = facts.selfBarcode.trim();
    if (!small || small === facts.currentSmallBarcode.trim()) return ok;
    if (self === small) return block(S('relations.small_is_self'));
    if (facts.cyclePath) return block(S('relations.circle', { path: facts.cyclePath }));
    const parent = facts.otherParentBarcode?.trim();
    // Two packages may share one small package, so this case warns where the others block.
    if (!parent || parent === self) return ok;
    return { verdict: 'warn', message: S('relations.second_case', { barcode: small, name: facts.otherParentName || S('relations.other'), parent }) };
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
      // A code met before that is not the start belongs to a circle further down, which this link
      // does not close. The start is itself in the path, so its test has to come first.
      if (seen) return null;
      current = await nextSmallBarcodeOf(current);
    }
    return null;
  }
}
