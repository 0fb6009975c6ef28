interface PickLimits {
  min_select: number | null
  max_select: number | null
}

/** How many are picked in a step of a combo or for a question, in the words of the office and of the till. */
export function pickRange({ min_select, max_select }: PickLimits): string {
  const [least, most] = [min_select ?? 1, max_select ?? 1]
  return least === most ? `Pick ${least}` : `Pick ${least}–${most}`
}
