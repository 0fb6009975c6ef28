const format = new Intl.NumberFormat('en-ZA')

export const counted = (number: number): string => format.format(number)
