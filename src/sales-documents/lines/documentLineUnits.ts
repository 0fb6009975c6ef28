import { backendClient } from '@/core/backendClient'
import { readAllPages, readByIds } from '@/core/readPages'
import type { DocumentLine } from './documentLines'

/** The documents whose lines name serial units and batches. */
export type UnitsDocument = 'quote' | 'sales_order' | 'delivery_note' | 'invoice' | 'credit_note'

type Picks = Pick<DocumentLine, 'quantity' | 'unit_ids' | 'batch_id'>

interface DocumentUnits {
  tenantId: string
  docType: UnitsDocument
  docId: string
  /** The rows of `lines`, in the same order. */
  docLineIds: readonly string[]
  lines: readonly Picks[]
  isSandbox?: boolean
}

const UNIT_IS_TAKEN = '23505'

/**
 * Replaces all that a document's lines have picked. What was picked before goes last: refused, the new picks leave it as it
 * was, and a repeat after a lost answer finds its own rows among it.
 */
export async function saveDocumentLineUnits(document: DocumentUnits): Promise<void> {
  const { tenantId, docType, docId, docLineIds, lines, isSandbox = false } = document
  const before = await readAllPages((from, to) =>
    backendClient
      .from('document_line_units')
      .select('id')
      .eq('doc_type', docType)
      .eq('doc_id', docId)
      .order('id')
      .range(from, to),
  )
  const rows = lines.flatMap(({ unit_ids = [], batch_id, quantity }, place) => {
    const lineId = docLineIds[place]
    if (!lineId) return []
    const row = {
      tenant_id: tenantId,
      doc_type: docType,
      doc_id: docId,
      doc_line_id: lineId,
      is_sandbox: isSandbox,
    }
    return [
      ...unit_ids.map((unit_id) => ({ ...row, unit_id, batch_id: null, quantity: 1 })),
      ...(batch_id ? [{ ...row, unit_id: null, batch_id, quantity: Number(quantity) || 1 }] : []),
    ]
  })
  if (rows.length > 0) {
    const { error } = await backendClient.from('document_line_units').insert(rows)
    if (error?.code === UNIT_IS_TAKEN) {
      throw new Error(
        'One of the selected serial numbers is already on another open document. Release it first.',
      )
    }
    if (error) throw error
  }
  await removePicks(before.map(({ id }) => id))
}

async function removePicks(ids: readonly string[]): Promise<void> {
  // Those that are gone by now were meant to go.
  await readByIds(ids, (chunk) =>
    backendClient.from('document_line_units').delete().in('id', chunk).select('id'),
  )
}

export interface LineUnits {
  unit_ids: string[]
  batch_id: string | null
}

/** What the lines have picked, by the line's id. One that has picked nothing isn't in it. */
export async function loadDocumentLineUnits(wanted: {
  docType: UnitsDocument
  docLineIds: readonly string[]
}): Promise<Map<string, LineUnits>> {
  const rows = await readByIds(wanted.docLineIds, (ids, from, to) =>
    backendClient
      .from('document_line_units')
      .select('doc_line_id, unit_id, batch_id')
      .eq('doc_type', wanted.docType)
      .in('doc_line_id', ids)
      .order('created_at')
      .order('id')
      .range(from, to),
  )
  const units = new Map<string, LineUnits>()
  for (const { doc_line_id, unit_id, batch_id } of rows) {
    const line = units.get(doc_line_id) ?? { unit_ids: [], batch_id: null }
    if (unit_id) line.unit_ids.push(unit_id)
    if (batch_id) line.batch_id = batch_id
    units.set(doc_line_id, line)
  }
  return units
}
