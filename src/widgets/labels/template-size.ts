import type { SavedLabelTemplate } from '../../models/saved-label-template';

/** In whole millimetres: 40×30. */
export const sizeText = ({ width, height }: Pick<SavedLabelTemplate, 'width' | 'height'>): string => `${Math.trunc(width)}×${Math.trunc(height)}`;
