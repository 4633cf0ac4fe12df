import type { OptionKind } from '../../../services/products/option-groups';

/** Groups that many shops have, and their options. */
export const groupTemplates: Readonly<Record<OptionKind, readonly (readonly [name: string, options: readonly string[]])[]>> = {
  spec: [
    ['份量', ['大份', '中份', '小份']],
    ['杯型', ['大杯', '中杯', '小杯']],
    ['规格', ['单份', '双份', '拼盘']],
  ],
  practice: [
    ['大小份', ['大份', '中份', '小份']],
    ['大小杯', ['大杯', '中杯', '小杯']],
    ['口味', ['原味', '微辣', '中辣', '麻辣', '特辣']],
    ['温度', ['热', '常温', '去冰', '少冰', '多冰']],
    ['甜度', ['全糖', '少糖', '半糖', '微糖', '无糖']],
    ['份量', ['单人份', '双人份', '家庭份']],
  ],
};
