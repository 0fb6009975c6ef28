import { roundCents } from '../../shared/money'

/** What decides a line's worth, in rand and percent. Prices are without VAT. */
export interface PricedLine {
  quantity: number
  unit_price_excl: number
  discount_percent: number
  vat_rate: number
}

export interface DocumentTotals {
  excl: number
  vat: number
  incl: number
}

const numberOf = (value: unknown) => {
  const number = Number(value)
  return Number.isFinite(number) ? number : 0
}

/**
 * Rounds what is to be paid, and takes the VAT as the difference: the other way round, one in ten goods would be a cent
 * off its price on the shelf.
 */
export function computeLineTotals(line: PricedLine): DocumentTotals {
  const gross = numberOf(line.quantity) * numberOf(line.unit_price_excl)
  const net = gross - (gross * numberOf(line.discount_percent)) / 100
  const excl = roundCents(net)
  const incl = roundCents(net + (net * numberOf(line.vat_rate)) / 100)
  return { excl, vat: roundCents(incl - excl), incl }
}

/** Lines are rounded one by one, as they stand on the paper. */
export function computeDocumentTotals(lines: readonly PricedLine[]): DocumentTotals {
  const totals = lines.map(computeLineTotals)
  const excl = roundCents(totals.reduce((sum, line) => sum + line.excl, 0))
  const vat = roundCents(totals.reduce((sum, line) => sum + line.vat, 0))
  return { excl, vat, incl: roundCents(excl + vat) }
}
