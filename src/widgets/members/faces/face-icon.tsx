/*
 * Draws a face framed by four corner brackets as an icon.
 */
import { icon } from '../../shell/icons';

export const FaceIcon = icon(<path d="M4 8V5a1 1 0 0 1 1-1h3M16 4h3a1 1 0 0 1 1 1v3M20 16v3a1 1 0 0 1-1 1h-3M8 20H5a1 1 0 0 1-1-1v-3M9 10v.1M15 10v.1M8.500 14.500c2 2 5 2 7 0" />);
