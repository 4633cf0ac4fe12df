/*
 * Stores uploaded pictures as base64 text in the backend's own records and serves them again under
 * the address that the upload answered with.
 */
import { extname } from 'node:path';
import { Refusal, type Routes } from '../call';

const types: Record<string, string> = { '.jpg': 'image/jpeg', '.jpeg': 'image/jpeg', '.png': 'image/png', '.webp': 'image/webp', '.gif': 'image/gif' };

export const pictureRoutes: Routes = {
  'POST /api/merchant/upload-image': {
    answer({ backend, files: [file], origin }) {
      const extension = extname(file?.name ?? '').toLowerCase();
      // The extension and the declared type must agree: a .png sent as image/jpeg is refused, and
      // so is a missing file.
      if (!file || file.type !== types[extension]) return { success: false, message: '只能上传图片' };
      const { id } = backend.records('pictures').add({ content: file.content.toString('base64'), type: types[extension] });
      return { success: true, message: '上传成功', data: { url: `${origin}/pictures/${id}${extension}` } };
    },
  },
  'GET /pictures/*': {
    open: true,
    answer({ backend, name }) {
      // parseInt stops at the dot, so 12.png finds picture 12; the type sent is the stored one,
      // whatever extension was asked for.
      const picture = backend.records('pictures').get(Number.parseInt(name, 10));
      if (!picture) throw new Refusal(404, '图片不存在');
      return { content: Buffer.from(String(picture.content), 'base64'), type: String(picture.type) };
    },
  },
};
