/*
 * Keeps the quick discounts as one comma-separated preference, normalised both when read and when
 * saved, so that callers get four usable values whatever is stored.
 */
import { S } from '../../l10n/localization-service';
import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';

const key = 'quick_discount_values';
const defaults = [9.5, 9, 8, 7] as const;

const formatValue = (value: number): string => (Number.isInteger(value) ? String(value) : value.toFixed(1));

/** Four discounts that are one tap away, each from 1 to 10: 9.5 lets the customer pay 95 %. */
export const QuickDiscountService = {
  get values(): readonly number[] {
    const stored = platform.preferences.getString(key)?.trim();
    return stored ? normalized(stored.split(',').map(Number)) : defaults;
  },

  async save(values: readonly number[]): Promise<boolean> {
    try {
      await platform.preferences.setString(key, normalized(values).map(formatValue).join(','));
      return true;
    } catch (error) {
      debugLog(`❌ [快捷折扣] 保存失败: ${String(error)}`);
      return false;
    }
  },

  label: (value: number): string => S('dialogs.discount.quick_discount_format', { v: formatValue(value) }),
};

/**
 * Bad entries, NaN included, drop out before positions count, so later ones move up; gaps at the
 * end take the default of their position. 9.54, 11, 5 becomes 9.5, 5, 8, 7.
 */
function normalized(values: readonly number[]): readonly number[] {
  const valid = values.filter((value) => value >= 1 && value <= 10).map((value) => Math.round(value * 10) / 10);
  return defaults.map((value, index) => valid[index] ?? value);
}
