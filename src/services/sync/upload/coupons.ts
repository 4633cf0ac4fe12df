import { alwaysAdd, type UploadRules } from './upload-rule';

export const couponRules: UploadRules = {
  /** The server takes a template whole, and deletes none: it gets the status 0. */
  coupon_templates: {
    async request({ operation, data }, { connection }) {
      if (operation === 'INSERT') return { kind: 'add', action: 'add_coupon', body: data };
      const [template] = await connection.query('SELECT * FROM coupon_templates WHERE id = ?', [Number(data.id)]);
      return { kind: operation === 'DELETE' ? 'delete' : 'update', action: 'update_coupon', body: { ...template, ...data } };
    },
    errorPrefix: '优惠券模板同步失败: ',
  },
  coupons: { request: alwaysAdd('sync_coupon'), errorPrefix: '优惠券发放同步失败: ' },
};
