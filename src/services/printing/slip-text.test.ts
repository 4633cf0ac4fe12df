/*
 * Pins the encoding and column arithmetic that the slips rely on, as one table of results and
 * expected values. The results are computed while the table is built, so a throwing helper stops
 * the whole table.
 */
import { expect, test } from 'vitest';
import { GBKEncoderService } from './gbk-encoder-service';
import { buildProductRow, cutName, formatLine, gbkByteLength, getPaymentMethodName, maskPhoneNumber } from './slip-text';

/**
 * As a hex string the bytes can be compared by toBe, which would hold two equal arrays to be
 * different.
 */
const hex = (text: string): string => Buffer.from(new GBKEncoderService().encode(text)).toString('hex');

// In the first formatLine case ¥ takes two columns: 32 - 4 - 7 leaves 21 blanks.
test.each([
  [hex('¥12.00'), 'a3a431322e3030'],
  [hex('拖鞋·龘'), 'cdcfd0aca1a4fd93'],
  [hex('a🌶b'), '61a3bfa3bf62'],
  [hex(''), ''],
  [gbkByteLength('可乐500ml'), 9],
  [formatLine('原价', '¥12.00', 32), `原价${' '.repeat(21)}¥12.00`],
  [formatLine('一'.repeat(15), '¥12.00', 32), `${'一'.repeat(15)} ¥12.00`],
  [buildProductRow('商品名称/数量/单位', '单价', '小计', 32), '商品名称/数量/单位   单价   小计'],
  [buildProductRow('商品名称/数量/单位', '单价', '小计', 48), `商品名称/数量/单位${' '.repeat(17)}单价     小计`],
  [buildProductRow('[会员]0.385公斤', '1000.00', '1000.00', 32), '[会员]0.385公斤  1000.00 1000.00'],
  [buildProductRow('[会员]0.385公斤', '12800.00', '128000.00', 32), `[会员]0.385公斤\n${' '.repeat(14)}12800.00 128000.00`],
  [cutName('拖鞋ab', 5), '拖鞋a'],
  [maskPhoneNumber('138123'), '138123'],
  [maskPhoneNumber('1381234'), '138****1234'],
  [getPaymentMethodName('douyin'), 'douyin'],
])('%j is %j', (value, expected) => {
  expect(value).toBe(expected);
});
