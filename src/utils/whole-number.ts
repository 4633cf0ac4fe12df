/** What was typed into a field of the settings; `otherwise` where it is no whole number. */
export const wholeNumber = (typed: string, otherwise: number): number => (/^\s*-?\d+\s*$/.test(typed) ? Number(typed) : otherwise);
