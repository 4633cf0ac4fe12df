/** Another product of the merchant has the barcode already. */
export class DuplicateProductException extends Error {
  override readonly name = 'DuplicateProductException';
  readonly field = 'barcode';

  constructor(
    readonly value: string,
    readonly productName: string,
  ) {
    super(`条码 "${value}" 已被商品 "${productName}" 使用`);
  }
}
