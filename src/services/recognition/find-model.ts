import { platform } from '../../platform';
import { folders } from '../../platform/files';
import { setting } from '../shell/stored-settings';

/** The model that ships with the till. */
const builtIn = 'models/builtin_feature.onnx';
const modelFiles = { resnet18: 'resnet18_feature.onnx', efficientnet: 'efficientnet_b0_feature.onnx' } as const;
const modelFolders = ['data/models/', 'models/', ''].map((folder) => `${folders.documents}/${folder}`);

interface Model {
  name: keyof typeof modelFiles | 'builtin';
  /** Null for the one that ships with the till. */
  path: string | null;
}

/** The shop's own file where there is one. */
export async function findModel(wanted = setting('ai_model_type')): Promise<Model> {
  for (const folder of modelFolders) {
    const path = folder + modelFiles[wanted];
    if (await platform.files.status(path)) return { name: wanted, path };
  }
  return wanted === 'resnet18' ? { name: 'builtin', path: null } : findModel('resnet18');
}

export const readModel = ({ path }: Model): Promise<Uint8Array> => (path ? platform.files.readBytes(path) : platform.assets.bytes(builtIn));
