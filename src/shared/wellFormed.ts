/** Half of a character, such as a cut emoji, is no text to a database. */
export const wellFormed = (text: string): string => text.replace(/\p{Surrogate}/gu, '\ufffd')
