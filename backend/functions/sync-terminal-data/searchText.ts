const asTyped = (text: string) => text.replace(/[\\%_]/g, '\\$&')

/** A pattern that finds a text as it was typed, whatever signs of a pattern it holds. */
export const containing = (text: string) => `%${asTyped(text)}%`

/** The same for what a text ends with, where it is indexed in capitals and from its end. */
export const endingWith = (text: string) => `${asTyped([...text.toUpperCase()].reverse().join(''))}%`
