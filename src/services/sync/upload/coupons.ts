/*
 * Turns coupon changes into server requests: a new template goes as queued, a changed or deleted
 * one is completed by withStored first, and an issued coupon goes straight to its own action.
 */
import { withStored } from './listed-there';
import { agreesIn, alwaysAdd, type UploadRules } from './upload-rule';

export const couponRules: UploadRules = {
  /** The server takes a template whole, and deletes none: it gets the status 0. */
  coupon_templates: {
    async request({ operation, data }, run) {
      if (operation === 'INSERT') return { kind: 'add', action: 'add_coupon', body: data };
      // Both cases send the same body to the same action; only the kind differs.
      return { kind: operation === 'DELETE' ? 'delete' : 'update', action: 'update_coupon', body: await withStored(run, 'coupon_templates', data) };
    },
    listing: (data) => ({ search: { action: 'get_coupon_templates' }, isIt: agreesIn(data, 'template_name') }),
    errorPrefix: '优惠券模板同步失败: ',
  },
  coupons: { request: alwaysAdd('sync_coupon'), errorPrefix: '优惠券发放同步失败: ' },
};
