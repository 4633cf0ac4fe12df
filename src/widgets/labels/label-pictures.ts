import { platform } from '../../platform';
import { folders } from '../../platform/files';

const folder = `${folders.documents}/data/label_images`;

/** What may stand in a file's name beside the time: Chinese characters, letters and digits. */
const odd = /[^\u4E00-\u9FA5A-Za-z0-9]/g;

/** Keeps a copy of a picture for labels; answers where it lies. */
export async function keepLabelPicture(picture: File): Promise<string> {
  const [, base, extension = '.png'] = /^(.*?)(\.[^.]+)?$/s.exec(picture.name)!;
  const path = `${folder}/${Date.now()}_${base!.replace(odd, '')}${extension.toLowerCase()}`;
  await platform.files.writeBytes(path, new Uint8Array(await picture.arrayBuffer()));
  return path;
}
