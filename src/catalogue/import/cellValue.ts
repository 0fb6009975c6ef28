import { type DecimalSign, readNumber } from '@/shared/amounts'
import { normalizeBarcode } from '@/shared/barcodes'
import { isEmailAddress } from '@/shared/emailAddress'
import { normalizePhoneE164 } from '@/shared/phone'

export type CellType = 'string' | 'barcode' | 'number' | 'boolean' | 'date' | 'datetime' | 'email' | 'phone'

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
