/**
 * Keeps a fixed table of label printer makes, from which callers take the whole list or look up
 * one make by its id.
 */
export type LabelCommandSet = 'tspl' | 'zpl' | 'cpcl' | 'epl' | 'escpos';

export interface LabelPrinterBrand {
  /** As printers are stored with it. */
  id: string;
  name: string;
  englishName: string;
  commandSet: LabelCommandSet;
}

/**
 * Each row is id, name, English name and command set, in the order that the destructuring below
 * expects. `as const` keeps the command sets literal; as plain strings they would not fit
 * `LabelCommandSet`.
 */
const brands: readonly LabelPrinterBrand[] = (
  [
    ['tsc', 'TSC', 'TSC', 'tspl'], ['gainscha', '佳博', 'Gainscha', 'tspl'], ['xprinter', '芯烨', 'Xprinter', 'tspl'], ['rongda', '容大', 'Rongda', 'tspl'],
    ['snbc', '新北洋', 'SNBC', 'tspl'], ['deli', '得力', 'Deli', 'tspl'], ['godex', '科诚', 'Godex', 'tspl'], ['postek', '博思得', 'Postek', 'tspl'],
    ['argox', '立象', 'Argox', 'tspl'], ['hprt', '汉印', 'HPRT', 'tspl'], ['niimbot', '宁致', 'NIIMBOT', 'tspl'], ['citizen', '西铁城', 'Citizen', 'tspl'],
    ['sato', '佐藤', 'SATO', 'tspl'], ['bixolon', '必胜龙', 'Bixolon', 'tspl'], ['honeywell', '霍尼韦尔', 'Honeywell', 'tspl'], ['datamax', 'Datamax', 'Datamax', 'tspl'],
    ['toshiba', '东芝泰格', 'Toshiba TEC', 'tspl'], ['cab', 'CAB', 'CAB', 'tspl'], ['printronix', '普印力', 'Printronix', 'tspl'], ['zebra', '斑马', 'Zebra', 'zpl'],
    ['zebra_mobile', '斑马便携', 'Zebra Mobile', 'cpcl'], ['other_tspl', '其他(TSPL)', 'Other TSPL', 'tspl'], ['other_zpl', '其他(ZPL)', 'Other ZPL', 'zpl'],
  ] as const
).map(([id, name, englishName, commandSet]) => ({ id, name, englishName, commandSet }));

/** The makes of label printers, each with the language that it speaks. */
export const LabelPrinterBrand = {
  // The array is a copy, so sorting it leaves the table alone, but the brand objects in it are
  // shared.
  getAllBrands: (): LabelPrinterBrand[] => [...brands],
  // Ids match exactly: "zebra" gives zpl, "zebra_mobile" cpcl, "ZEBRA" or null gives null.
  getBrandById: (id: string | null): LabelPrinterBrand | null => brands.find((brand) => brand.id === id) ?? null,
};
