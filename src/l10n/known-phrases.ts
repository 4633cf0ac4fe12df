/*
 * Translates known Chinese phrases inside a message and leaves the rest of it untouched. The
 * message is cut at colons and full-width brackets, each piece is looked up whole in a fixed
 * table, and the separators stay where they were. The table holds text keys instead of texts, so
 * the language is the one in force when a message is told.
 */
import { S } from './localization-service';
import type { TextKey } from './text-keys';

/**
 * A key must match a whole piece: one that contained a colon or a full-width bracket could not be
 * found. Commas do not separate, so 网络连接失败，请检查网络 needs an entry of its own beside 网络连接失败.
 */
const phrases: Readonly<Record<string, TextKey>> = {
  支付失败: 'phrases.not_paid',
  查询失败: 'phrases.not_asked',
  退款失败: 'phrases.not_refunded',
  退款关闭: 'phrases.refund_closed',
  撤销失败: 'phrases.not_undone',
  撤单失败: 'phrases.not_undone_either',
  操作失败: 'phrases.not_done',
  交易失败: 'phrases.not_traded',
  支付中: 'phrases.paying',
  用户输入密码中: 'phrases.typing',
  等待用户付款: 'phrases.awaited',
  系统处理中: 'phrases.in_hand',
  待确认: 'phrases.unconfirmed',
  关单中: 'phrases.closing',
  已撤销: 'phrases.undone',
  已退款: 'phrases.refunded',
  已部分退款: 'phrases.part_refunded',
  订单关闭: 'phrases.order_closed',
  已关闭: 'phrases.closed',
  已支付: 'phrases.paid',
  未知状态: 'phrases.state_unknown',
  支付结果未知: 'phrases.payment_unknown',
  退款结果未知: 'phrases.refund_unknown',
  支付通道的应答无法读取: 'phrases.unreadable',
  查询异常: 'phrases.asking_failed',
  支付异常: 'phrases.paying_failed',
  撤销异常: 'phrases.undoing_failed',
  退款异常: 'phrases.refunding_failed',
  退款查询异常: 'phrases.refund_asking_failed',
  '网络连接失败，请检查网络': 'phrases.no_line_check',
  '请求超时，等待支付结果': 'phrases.too_slow_waiting',
  单号已被另一笔付款使用: 'phrases.number_taken',
  请输入付款码: 'phrases.no_code',
  没有可用的支付通道: 'phrases.no_channel',
  '该订单未记录支付渠道，无法查询': 'phrases.channel_not_noted',
  订单保存失败: 'phrases.not_stored',
  没有对应的订单: 'phrases.no_order',
  手动确认收款: 'phrases.confirmed_by_hand',
  已退现金: 'phrases.cash_returned',
  已核实: 'phrases.checked',
  已核实未付款: 'phrases.checked_unpaid',
  网络连接失败: 'phrases.no_line',
  '请求超时，请检查网络连接': 'phrases.too_slow',
  '未授权，请重新登录': 'phrases.login_again',
  无权限访问: 'phrases.not_allowed',
  请求的资源不存在: 'phrases.nothing_there',
  服务器错误: 'phrases.server_failed',
  请求已取消: 'phrases.cancelled',
  未知错误: 'phrases.unknown',
  服务器返回的数据无法识别: 'phrases.server_unreadable',
  '无法连接服务器，请检查网络': 'phrases.server_unreached',
  登录已变更: 'phrases.login_changed',
  退款记录已变更: 'phrases.refund_changed',
  订单正在退款: 'phrases.refund_running',
  订单不存在: 'phrases.order_gone',
  支付记录已变更: 'phrases.payment_changed',
  支付记录不存在: 'phrases.payment_gone',
  老板: 'settings.log_owner',
  未分类: 'label_scales.uncategorised',
  无供应商: 'phrases.no_supplier',
  未知商品: 'loss_alarms.unknown_goods',
};

/**
 * What payment channels and servers answer, and what stands in the till's records or for a name that is missing there, is
 * Chinese. The phrases of it that are known are told in the language of the till; all else stays as it was said.
 */
export const inOwnWords = (message: string): string =>
  message.replace(/[^:：（）]+/g, (part) => {
    // Spaces around a piece, as after the colon in "撤销异常: 网络连接失败", are left out of the lookup
    // only; the replacement below keeps them.
    const known = part.trim();
    // Own entries only: a message such as "constructor" would otherwise find what every object
    // inherits.
    return Object.hasOwn(phrases, known) ? part.replace(known, S(phrases[known]!)) : part;
  });
