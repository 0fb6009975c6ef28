/*
 * Finds units at a branch by their numbers, and keeps which of them a document's line names. A
 * search gives units to choose from; naming one inserts a row that ties it to the line, and
 * unnaming deletes that row by its own id, not by the unit's. documentUnitsQuery reads the rows
 * back for a whole document, with labels made the same way as in the search.
 */
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { deleteRow, type Row } from '@/core/writes'
import { contains } from '@/ui/dataTable/backendRows'

/** A single item that has a number of its own, such as a phone. */
export interface Unit {
  id: string
  label: string
}

/**
 * An empty serial number counts as none: then the unit number is used, and after that the first 8
 * characters of the id.
 */
export const labelOf = (unit: Pick<Row<'stock_units'>, 'id' | 'serial_number' | 'unit_number'>) =>
  unit.serial_number || unit.unit_number || unit.id.slice(0, 8)

export interface UnitPlace {
  branchId: string
  productId: string
  status: 'in_stock' | 'written_off'
}

const CHOICES = 8

/** A number that was scanned stands first. */
export async function searchUnits({ branchId, productId, status }: UnitPlace, text: string): Promise<Unit[]> {
  const { data } = await backendClient
    .from('stock_units')
    .select('id, serial_number, unit_number')
    .eq('branch_id', branchId)
    .eq('product_id', productId)
    .eq('status', status)
    .or([contains('serial_number', text), contains('unit_number', text)].join())
    .order('serial_number')
    .limit(CHOICES)
    .throwOnError()
  const units = data.map((unit) => ({ id: unit.id, label: labelOf(unit) }))
  // Case is ignored, so a scan of ab12 puts AB12 before AB123. Within both halves the order by
  // serial number stays.
  const isWhole = ({ label }: Unit) => label.toLowerCase() === text.toLowerCase()
  return [...units.filter(isWhole), ...units.filter((unit) => !isWhole(unit))]
}

/** The documents whose lines name the units that go with them. */
export type UnitDocument = 'transfer' | 'stock_issue'

export const documentUnitsQuery = (type: UnitDocument, id: string) => ({
  queryKey: ['document_line_units', type, id],
  queryFn: async () => {
    // Rows made at the same moment are told apart by id: without it their order could change
    // between pages, and a row could come twice or be missed.
    const named = await readAllPages((from, to) =>
      backendClient
        .from('document_line_units')
        .select('id, doc_line_id, quantity, unit:stock_units!inner(id, serial_number, unit_number)')
        .eq('doc_type', type)
        .eq('doc_id', id)
        .order('created_at')
        .order('id')
        .range(from, to),
    )
    return named.map(({ unit, ...pick }) => ({ ...pick, unitId: unit.id, label: labelOf(unit) }))
  },
})

export type NamedUnit = Awaited<ReturnType<ReturnType<typeof documentUnitsQuery>['queryFn']>>[number]

export interface DocumentLine {
  type: UnitDocument
  tenantId: string
  documentId: string
  lineId: string
}

export async function nameUnit({ type, tenantId, documentId, lineId }: DocumentLine, unitId: string) {
  await backendClient
    .from('document_line_units')
    .insert({ tenant_id: tenantId, doc_type: type, doc_id: documentId, doc_line_id: lineId, unit_id: unitId })
    .throwOnError()
}

export const unnameUnit = (id: string) => deleteRow('document_line_units', id)
