/** The number that a finished text means, in any of the forms that people paste; null when it is none. */
export function readNumber(text: string, decimals: number): number | null {
  const bare = text.replace(/[\s\u00a0\u202f'R%]/g, '').replace(/\u2212/g, '-')
  if (!/^-?[\d.,]*\d[\d.,]*$/.test(bare)) return null
  const marks = bare.match(/[.,]/g) ?? []
  const lastMark = Math.max(bare.lastIndexOf('.'), bare.lastIndexOf(','))
  const digitsAfter = bare.length - lastMark - 1
  const both = new Set(marks).size === 2
  // One kind of mark, several times or before three digits that no decimals can be, groups thousands.
  const grouping = !both && (marks.length > 1 || (digitsAfter === 3 && decimals < 3))
  const whole = lastMark < 0 || grouping ? bare : bare.slice(0, lastMark)
  const fraction = lastMark < 0 || grouping ? '' : bare.slice(lastMark + 1)
  const number = Number(`${whole.replace(/[.,]/g, '') || '0'}.${fraction || '0'}`)
  return Number(number.toFixed(decimals))
}

/** Whether a text may stand in the field while it is being typed: "-", "12," and ",5" may. */
export function isTypedNumber(text: string, decimals: number, negative: boolean): boolean {
  const fraction = decimals > 0 ? `([.,]\\d{0,${decimals}})?` : ''
  return new RegExp(`^${negative ? '-?' : ''}\\d*${fraction}$`).test(text)
}

/** The number of such a text; null while it holds no digit yet. */
export function typedNumber(text: string): number | null {
  return /\d/.test(text) ? Number(text.replace(',', '.')) : null
}
