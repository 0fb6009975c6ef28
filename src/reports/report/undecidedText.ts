/** What a report has counted that a manager may still take out of it. */
export const undecidedText = (sales: number): string =>
  sales === 1
    ? '1 sale came after the day was closed and waits for a decision. It is counted here.'
    : `${sales} sales came after the day was closed and wait for a decision. They are counted here.`
