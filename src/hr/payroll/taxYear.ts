/** The calendar year in which a day's tax year ends: February is its last month. */
export const taxYearOf = (day: string): number => Number(day.slice(0, 4)) + (day.slice(5, 7) > '02' ? 1 : 0)

/** 2026/27 */
export const taxYearText = (taxYear: number): string =>
  `${taxYear - 1}/${String(taxYear % 100).padStart(2, '0')}`
