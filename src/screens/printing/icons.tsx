/*
 * Draws the sheet of paper shown beside templates other than the default.
 */
import { icon } from '../../widgets/shell/icons';

export const DocumentIcon = icon(<path d="M6.5 3.5h7l4 4v13h-11ZM13.5 3.5v4h4M9.5 12h5M9.5 16h5" />);
