import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';
import { type LabelledGoods, LossPreventionService } from '../loss-prevention/loss-prevention-service';
import type { LabelFields } from './label-data';
import { LabelPrintHelper, type LabelPrintResult } from './label-print-helper';

/** Prints labels that each bear a number of their own, where loss prevention is on, and remembers those that came out. */
export function printTraced(copies: number, fields: LabelFields, goods: LabelledGoods): Promise<LabelPrintResult> {
  const labels = shared(LossPreventionService);
  let traceNo: string | null = null;
  const record = async (): Promise<void> => void (traceNo && (await labels.recordPrint(traceNo, goods)));
  const print = async (): Promise<LabelPrintResult> => {
    const result = await shared(LabelPrintHelper).printCopies(copies, async () => {
      // Another copy is only asked for once the one before has been printed.
      await record();
      traceNo = await nextNumber(fields);
      return traceNo ? { ...fields, traceNo } : fields;
    });
    if (result.success) await record();
    return result;
  };
  return labels.whilePrinting(print());
}

/** Without a number the goods still get their label. */
async function nextNumber({ barcode = '' }: LabelFields): Promise<string | null> {
  try {
    return await shared(LossPreventionService).generateTraceNo(barcode);
  } catch (error) {
    debugLog(`⚠️ [防损] 防损码生成失败: ${String(error)}`);
    return null;
  }
}
