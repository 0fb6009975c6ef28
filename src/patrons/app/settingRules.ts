/** Phones of members open and show it. */
export const isWebAddress = (text: string) => /^https?:\/\/[^\s/]/i.test(text)

export const isHexColour = (text: string) => /^#[\da-f]{6}$/i.test(text)
