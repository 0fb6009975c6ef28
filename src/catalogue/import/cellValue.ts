import { normalizeBarcode } from '@/shared/barcodes'
import { isEmailAddress } from '@/shared/emailAddress'
import { normalizePhoneE164 } from '@/shared/phone'

export type CellType = 'string' | 'barcode' | 'number' | 'boolean' | 'date' | 'datetime' | 'email' | 'phone'

export type DecimalSign = '.' | ','

export type ImportedValue = string | number | boolean | null

export type ReadCell = { value: ImportedValue; fault?: undefined } | { value?: undefined; fault: string }

export const CSV_TRUE_TOKENS: readonly string[] = ['1', 'true', 'yes', 'y', 't']
export const CSV_FALSE_TOKENS: readonly string[] = ['0', 'false', 'no', 'n', 'f', '']

/** Excel writes 6.00123E+12 for a long number, and the digits are gone: many products would share one code. */
const CUT_SHORT = /^\d([.,]\d+)?E\+\d+$/i

/** The columns of amounts hold ten digits before the point. */
const LARGEST_NUMBER = 1e10

const FEWEST_PHONE_DIGITS = 7

/** What a cell means, or what is wrong with it. */
export function cellValue(text: string, type: CellType, decimalSign: DecimalSign): ReadCell {
  switch (type) {
    case 'string':
    case 'barcode':
      if (CUT_SHORT.test(text)) return { fault: `cut short by the spreadsheet ("${text}")` }
      return { value: type === 'barcode' ? normalizeBarcode(text) : text }
    case 'number': {
      const value = readNumber(text, decimalSign)
      if (value === null) return { fault: `not a number ("${text}")` }
      return Math.abs(value) < LARGEST_NUMBER ? { value } : { fault: `too large ("${text}")` }
    }
    case 'boolean': {
      const token = text.toLowerCase()
      if (CSV_TRUE_TOKENS.includes(token)) return { value: true }
      return CSV_FALSE_TOKENS.includes(token)
        ? { value: false }
        : { fault: `expected true/false ("${text}")` }
    }
    case 'date':
    case 'datetime': {
      const value = readMoment(text)
      return value ? { value } : { fault: `invalid date ("${text}")` }
    }
    case 'email':
      return isEmailAddress(text) ? { value: text.toLowerCase() } : { fault: 'invalid email' }
    case 'phone': {
      const digits = text.replace(/[^\d+]/g, '')
      if (digits.length < FEWEST_PHONE_DIGITS) return { fault: 'phone too short' }
      // Spreadsheets drop the plus and the first 0, and tills look members up by the whole number.
      return { value: digits.startsWith('0') ? `+27${digits.slice(1)}` : normalizePhoneE164(digits) }
    }
  }
}

/** Digits in groups of three with one of the signs in `groups` between them, or without any. */
const numberWith = (groups: string, decimal: string) =>
  new RegExp(
    `^[+-]?(?=[${decimal}]?\\d)(?:\\d*|[1-9]\\d{0,2}(?:([${groups}])\\d{3})(?:\\1\\d{3})*)(?:[${decimal}]\\d*)?(?:e[+-]?\\d+)?$`,
    'i',
  )

const WITH_POINT = numberWith(', ', '.')
const WITH_COMMA = numberWith('. ', ',')
const THOUSANDS_BY_POINT = /^[+-]?[1-9]\d{0,2}(\.\d{3})+$/

/** Spreadsheets of the country write R 129,90. */
const CURRENCY = /^([+-]?) ?(?:zar|r) ?(?=[\d.,+-])/i

/** Which sign begins the decimals of this number; null where it could be either, as in 1,250, or there is none. */
export function shownDecimalSign(text: string): DecimalSign | null {
  const signs = text.match(/[.,]/g) ?? []
  const [before = '', after = ''] = text.split(/[.,]/)
  const last = signs.at(-1) as DecimalSign | undefined
  if (!last) return null
  if (new Set(signs).size > 1) return last
  if (signs.length > 1) return last === ',' ? '.' : ','
  const whole = before.replace(/[^\d\s]/g, '').trim()
  const mayBeThousands = /^\d{3}$/.test(after) && /^[1-9]\d{0,2}$/.test(whole)
  return mayBeThousands ? null : last
}

/** Refuses what could mean two amounts: a price a hundred times too high looks like any other. */
export function readNumber(text: string, decimalSign: DecimalSign): number | null {
  // Spreadsheets group digits by a blank that doesn't break.
  const plain = text.replace(/\s/g, ' ').replace(CURRENCY, '$1')
  // Cells that a spreadsheet took for text keep their point.
  const usesComma = decimalSign === ',' && plain.includes(',')
  if (decimalSign === ',' && THOUSANDS_BY_POINT.test(plain)) return null
  if (!(usesComma ? WITH_COMMA : WITH_POINT).test(plain)) return null
  const digits = usesComma ? plain.replace(/[. ]/g, '').replace(',', '.') : plain.replace(/[, ]/g, '')
  const number = Number(digits)
  return Number.isFinite(number) ? number : null
}

const MOMENT =
  /^(\d{4})([-/])(\d\d?)\2(\d\d?)(?:[ T](\d\d?):(\d\d)(?::(\d\d)(\.\d+)?)?(Z|[+-]\d\d:?\d\d)?)?$/i

const two = (digits: string) => digits.padStart(2, '0')

/** Year first, as ISO has it and spreadsheets of the country; days and months the other way round can't be told apart. */
function readMoment(text: string): string | null {
  const [, year, , month = '', date = '', hours, minutes, seconds = '00', fraction = '', zone = ''] =
    MOMENT.exec(text) ?? []
  if (!year) return null
  const day = `${year}-${two(month)}-${two(date)}`
  // Browsers take 30 February for 1 March.
  const midnight = new Date(`${day}T00:00:00Z`)
  if (Number.isNaN(midnight.getTime()) || midnight.toISOString().slice(0, 10) !== day) return null
  if (hours === undefined) return midnight.toISOString()
  const moment = new Date(`${day}T${two(hours)}:${minutes}:${seconds}${fraction}${zone.toUpperCase()}`)
  return Number.isNaN(moment.getTime()) ? null : moment.toISOString()
}
