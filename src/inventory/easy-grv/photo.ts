import type { Goods } from './delivery'
import { askAtDesk, type DeliveryDesk, readDeliveryNote } from './deliveryDesk'
import { type Confidence, confidenceOf } from './matching'

const LARGEST_PHOTO = 10 * 1024 * 1024

/** What is wrong with a chosen file, if anything. */
export function photoFault({ size, type }: File): { title: string; description?: string } | null {
  if (!type.startsWith('image/')) return { title: 'Choose an image.' }
  return size > LARGEST_PHOTO ? { title: 'Image too large', description: 'Use an image under 10 MB.' } : null
}

/** A line that was read from the paper. A person confirms it before it counts. */
export interface ReadLine {
  key: number
  text: string
  quantity: number
  unitCost: number
  goods: Goods | null
  confidence: Confidence
  state: 'open' | 'added' | 'skipped'
}

export interface ReadNote {
  number: string | null
  lines: ReadLine[]
  /** What the reader has to know about it. */
  note?: string
}

export async function readPhoto(desk: DeliveryDesk, photo: File): Promise<ReadNote> {
  const note = await readDeliveryNote(desk, photo)
  const texts = note.line_items.map(({ product_name, description }) =>
    (product_name || description || '').trim(),
  )
  const { matches } = await askAtDesk(desk, 'match_goods', { texts })
  return {
    number: note.document_number ?? null,
    note: note.note,
    lines: note.line_items.map(({ quantity, unit_cost, uncertain }, at) => ({
      key: at,
      text: texts[at] || '(no description)',
      quantity: quantity || 0,
      unitCost: unit_cost || 0,
      goods: matches[at]?.goods ?? null,
      confidence: uncertain ? 'low' : confidenceOf(matches[at] ?? null),
      state: 'open',
    })),
  }
}
