import { integer, text } from './read-json';
import { field, RecordFields, type RecordOf } from './record-fields';

const kind = (value: unknown): 'image' | 'video' | null => (value === 'video' || value === 'image' ? value : null);

/** A picture or a video that customers see between sales. */
const list = {
  /** The server deletes it by this. */
  id: field(integer),
  url: field(text, { otherwise: '' }),
  /** A copy of the till's own, which is shown in its place. */
  localPath: field(text),
  type: field<'image' | 'video' | null>(kind, { otherwise: 'image' }),
};

const mediaFields = new RecordFields(list);

export interface SecondaryScreenMedia extends RecordOf<typeof list> {}

export const SecondaryScreenMedia = {
  fromJson: mediaFields.fromJson.bind(mediaFields),
  toJson: mediaFields.toJson.bind(mediaFields),
};
