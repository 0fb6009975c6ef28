/** By which prices a terminal sells. */
export interface TerminalPrices {
  code: string
  is_up_to_date: boolean
  /** In seconds since 1970; null where it never asked for any. */
  known_until: number | null
}

/** Which terminals have heard of a change, and which still sell as before. */
export function receivedBy(terminals: readonly TerminalPrices[], changedAt: string) {
  const received: string[] = []
  const pending: string[] = []
  // Counted as the backend does, by the nearest second.
  const second = Math.round(Date.parse(changedAt) / 1000)
  for (const { code, is_up_to_date, known_until } of terminals) {
    const isReceived = is_up_to_date || (known_until ?? 0) >= second
    ;(isReceived ? received : pending).push(code)
  }
  return { received, pending }
}
