/**
 * Rounds to cents, an exact half away from zero. The test is made on the number as it is stored, which
 * `toFixed` does exactly, while `Math.round(2.675 * 100)` sees a half that isn't there.
 */
export function roundCents(amount: number): number {
  const rounded = Number(Math.abs(amount).toFixed(2))
  return amount < 0 && rounded !== 0 ? -rounded : rounded
}

/**
 * What a quantity costs, in cents. 350 g at R12.90 a kilogram are R4.515, which a computer keeps as a little
 * less and would round down. Cents times grams lie on the half or at least 0.00001 beside it, so a push much
 * smaller than that only ever mends what the computer lost.
 */
export function multiplyMoney(price: number, factor: number): number {
  const product = price * factor
  return roundCents(product + Math.sign(product) * 1e-7)
}

export interface MoneyFormat {
  /** What stands in front: "R" unless another is named. */
  prefix?: string
  /** Groups thousands the en-ZA way, with its decimal sign; otherwise 1234.50. */
  grouped?: boolean
  decimals?: number
}

/** Screens write money differently on purpose; what can't be read as a number shows as 0. */
export function formatMoney(
  amount: unknown,
  { prefix = 'R', grouped = false, decimals = 2 }: MoneyFormat = {},
) {
  const number = Number(amount)
  // A negative amount that rounds to nothing must not print as "-0.00".
  const value = Number.isFinite(number) && Number(number.toFixed(decimals)) !== 0 ? number : 0
  if (!grouped) return prefix + value.toFixed(decimals)
  return (
    prefix +
    value.toLocaleString('en-ZA', { minimumFractionDigits: decimals, maximumFractionDigits: decimals })
  )
}

/** For amounts on screens: nobody counts the digits of R1 234.50. The rest of a text stays as it is. */
export const spaced = (text: string) =>
  text.replace(/\d{4,}(?=\.\d\d)/g, (rand) => rand.replace(/\B(?=(\d{3})+$)/g, '\u00a0'))
