/** "pending" is "Pending". */
export const capitalised = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1)

/** What a column holds, for people: "fixed_asset" is "Fixed Asset". */
export const titled = (text: string | null | undefined): string =>
  (text ?? '').replaceAll('_', ' ').replace(/(^|\s)\S/g, (letter) => letter.toUpperCase())
