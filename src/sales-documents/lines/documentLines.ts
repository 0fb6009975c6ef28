import { newId } from '@/shared/ids'
import { z } from '@/shared/zod'
import type { PricedLine } from './lineTotals'

/** A line of any sales document while somebody writes it. Whoever holds the list may keep fields of his own on it. */
export interface DocumentLine extends PricedLine {
  /** Made with the line. Its row has the same, so that a document that was sent twice stands once. */
  id: string
  /** Null where the description alone says what it is. */
  product_id: string | null
  description: string
  tracking_mode?: string | null
  sku?: string | null
  unit_ids?: string[]
  batch_id?: string | null
}

export const newDocumentLine = (line: Partial<Omit<DocumentLine, 'id'>> = {}): DocumentLine => ({
  product_id: null,
  description: '',
  quantity: 1,
  unit_price_excl: 0,
  discount_percent: 0,
  vat_rate: 15,
  ...line,
  id: newId(),
})

/** Those that belong to the document: the others were begun and left. */
export const writtenLines = <Line extends DocumentLine>(lines: readonly Line[]): Line[] =>
  lines.filter(({ description, quantity }) => description.trim() !== '' && quantity > 0)

/** For the schema of a document's form. */
export const documentLinesSchema = z.custom<DocumentLine[]>().check(
  z.refine((lines) => writtenLines(lines).length > 0, 'Add at least one line'),
  // The document would ask for less than nothing.
  z.refine(
    (lines) => writtenLines(lines).every(({ discount_percent }) => discount_percent <= 100),
    'A discount can be 100% at most',
  ),
)
