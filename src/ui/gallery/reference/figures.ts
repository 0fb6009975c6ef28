const SPACE = '\u00a0'
const MINUS = '\u2212'

function grouped(text: string): string {
  return text.replace(/\B(?=(\d{3})+(?!\d))/g, SPACE)
}

/** 1 234 */
export function count(value: number): string {
  return (value < 0 ? MINUS : '') + grouped(Math.abs(value).toFixed(0))
}

/** R1 234.50 */
export function money(value: number): string {
  const [whole = '', cents = ''] = Math.abs(value).toFixed(2).split('.')
  return `${value < 0 ? MINUS : ''}R${grouped(whole)}.${cents}`
}

/** +4.2%: a change always has its sign. */
export function change(now: number, before: number): string {
  const percent = (now / before - 1) * 100
  return `${percent < 0 ? MINUS : '+'}${Math.abs(percent).toFixed(1)}%`
}

export function sum(values: readonly number[]): number {
  return values.reduce((total, value) => total + value, 0)
}
