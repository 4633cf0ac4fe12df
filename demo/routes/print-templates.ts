/*
 * Keeps a shop's print templates in its `print_templates` records, where `template_type` tells one
 * from another. Saving looks for the type first and changes the row it finds, so a second save of
 * a type overwrites the first and adds no other row.
 */
import type { Routes } from '../call';

const api = '/backend/merchant-backend/api/print-template-api.php';

/** How each shop prints its documents: one template for each kind, once the shop has changed it. */
export const printTemplateRoutes: Routes = {
  [`GET ${api} getTemplate`]: {
    answer({ shop, query: { template_type } }) {
      // A kind that was never saved gets code 404 inside the answer, with null as its data.
      const stored = shop.records('print_templates').find({ template_type });
      return stored ? { code: 200, message: 'success', data: stored } : { code: 404, message: '模板不存在', data: null };
    },
  },
  [`POST ${api} saveTemplate`]: {
    answer({ shop, body: { template_type, template_name, template_content } }) {
      const templates = shop.records('print_templates');
      const stored = templates.find({ template_type });
      if (stored) templates.change(stored, { template_name, template_content });
      else templates.add({ template_type, template_name, template_content });
      return { code: 200, message: 'success' };
    },
  },
};
