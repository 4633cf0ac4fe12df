/** For `LIKE ? ESCAPE '\'`: finds the text wherever it stands, whatever characters it holds. */
export const containing = (text: string): string => `%${text.replace(/[\\%_]/g, '\\$&')}%`;

/** The same, where the text stands at the end. */
export const endingIn = (text: string): string => containing(text).slice(0, -1);
