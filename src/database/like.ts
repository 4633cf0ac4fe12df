/** For `LIKE ? ESCAPE '\'`: finds the text wherever it stands, whatever characters it holds. */
export const containing = (text: string): string => `%${text.replace(/[\\%_]/g, '\\$&')}%`;
