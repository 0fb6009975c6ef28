export type DecimalSign = '.' | ','

/** Digits in groups of three with one of the signs in `groups` between them, or without any. */
const digitsWith = (groups: string, decimal: string) =>
  new RegExp(
    `^(?=[${decimal}]?\\d)(?:\\d*|[1-9]\\d{0,2}(?:([${groups}])\\d{3})(?:\\1\\d{3})*)(?:[${decimal}]\\d*)?(?:e[+-]?\\d+)?$`,
    'i',
  )

const WITH_POINT = digitsWith(", '", '.')
const WITH_COMMA = digitsWith(". '", ',')
const THOUSANDS_BY_POINT = /^[1-9]\d{0,2}(\.\d{3})+$/

/** Spreadsheets of the country write R 129,90, and banks a minus before, behind or in the middle of it. */
const WRITTEN = /^([+-]?) ?(?:zar|r)? ?([+-]?) ?([\d.,].*?) ?(-?)$/i
const IN_BRACKETS = /^\((.*)\)$/

/** Which sign begins the decimals of this number; null where it could be either, as in 1,250, or there is none. */
export function shownDecimalSign(text: string): DecimalSign | null {
  const signs = text.match(/[.,]/g) ?? []
  const [before = '', after = ''] = text.split(/[.,]/)
  const last = signs.at(-1) as DecimalSign | undefined
  if (!last) return null
  if (new Set(signs).size > 1) return last
  if (signs.length > 1) return last === ',' ? '.' : ','
  const whole = before.replace(/[^\d\s]/g, '').trim()
  const mayBeThousands = /^\d{3}[ )-]*$/.test(after) && /^[1-9]\d{0,2}$/.test(whole)
  return mayBeThousands ? null : last
}

/** Refuses what could mean two amounts: a price a hundred times too high looks like any other. */
export function readNumber(text: string, decimalSign: DecimalSign): number | null {
  // Spreadsheets group digits by a blank that doesn't break.
  const plain = text.replace(/\s+/g, ' ').trim()
  const inner = IN_BRACKETS.exec(plain)?.[1]?.trim()
  const [, before, between, digits = '', behind] = WRITTEN.exec(inner ?? plain) ?? []
  const signs = [before, between, behind, inner !== undefined && '-'].filter(Boolean)
  // Cells that a spreadsheet took for text keep their point.
  const usesComma = decimalSign === ',' && digits.includes(',')
  if (signs.length > 1 || (decimalSign === ',' && THOUSANDS_BY_POINT.test(digits))) return null
  if (!(usesComma ? WITH_COMMA : WITH_POINT).test(digits)) return null
  const size = Number(
    usesComma ? digits.replace(/[. ']/g, '').replace(',', '.') : digits.replace(/[, ']/g, ''),
  )
  if (!Number.isFinite(size)) return null
  return signs[0] === '-' ? -size : size
}

/** Money has two decimals at most, so 1,250 is a thousand and 1.250 could be either. */
export function readMoney(text: string): number | null {
  const sign = shownDecimalSign(text) ?? '.'
  return new RegExp(`[${sign}]\\d{3}`).test(text) ? null : readNumber(text, sign)
}
