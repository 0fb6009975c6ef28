/** "1 sale", "2 sales" */
export const counted = (number: number, what: string): string => `${number} ${what}${number === 1 ? '' : 's'}`
