/** A pattern that finds a text as it was typed, whatever signs of a pattern it holds. */
export const containing = (text: string) => `%${text.replace(/[\\%_]/g, '\\$&')}%`
