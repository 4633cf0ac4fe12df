import { alwaysAdd, type UploadRules } from './upload-rule';

export const couponRules: UploadRules = {
  /** A template is never deleted on the server: it is sent whole, with status 0. */
  coupon_templates: {
    request: ({ operation, data }) =>
      operation === 'INSERT'
        ? { kind: 'add', action: 'add_coupon', body: data }
        : { kind: operation === 'DELETE' ? 'delete' : 'update', action: 'update_coupon', body: data },
    errorPrefix: '优惠券模板同步失败: ',
  },
  coupons: { request: alwaysAdd('sync_coupon'), errorPrefix: '优惠券发放同步失败: ' },
};
