/** What an error says, without the name of its kind. */
export const errorText = (error: unknown): string => (error instanceof Error ? error.message : String(error));
