export const greatestPrice = 99_999_999.99;

export const canBePrice = (text: string): boolean => text.trim() !== '' && Number(text) >= 0 && Number(text) <= greatestPrice;

/** What is wrong with a price that was typed; `mistaken` is what is easily typed into its place. */
export function priceFault(label: string, text: string, mistaken: string): string | null {
  const price = Number(text);
  if (Number.isNaN(price)) return `${label}不是有效数字：${text}`;
  if (price < 0) return `${label}不能为负数`;
  return price > greatestPrice ? `${label}超出范围：${text}\n最大只能填 99999999.99，请检查是否误把${mistaken}填进了价格` : null;
}

/** What is left of the retail price, in per cent; null without one. */
export function grossProfitRate({ price, costPrice }: { price: string; costPrice: string }): number | null {
  const retail = Number(price) || 0;
  return retail > 0 ? ((retail - (Number(costPrice) || 0)) / retail) * 100 : null;
}
