/*
 * Reads and changes transfers between two branches. A transfer begins as a draft, is filled with
 * lines, goes in transit when dispatched, and ends as received or cancelled. Changes of status and
 * quantity go through `updateExpected` with the value the caller last saw, so a step based on an
 * outdated view is refused. Stock isn't calculated here: the backend moves it along with the
 * status, or in `receive_transfer`.
 */
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { saveRow, updateExpected } from '@/core/writes'
import { stepOf } from '@/inventory/lines/stepOf'
import { timeDocumentNumber } from '@/shared/ids'
import { z } from '@/shared/zod'
import type { RowOf } from '@/ui/dataTable/DataTable'
import type { RecordChange } from '@/ui/record/useRecordForm'

/**
 * Two foreign keys lead to `branches`, so each embed names its own; otherwise the request would be
 * ambiguous. `as const` keeps the text a literal type, from which the client derives the row type
 * behind `Transfer`.
 */
const COLUMNS = `
  id, tenant_id, transfer_number, status, notes, created_at, updated_at, dispatched_at, received_at,
  from_branch_id, to_branch_id,
  from_branch:branches!transfer_headers_from_branch_id_fkey(name),
  to_branch:branches!transfer_headers_to_branch_id_fkey(name),
  lines:transfer_lines(count)
` as const

/**
 * Takes the statuses, then the tenant, and returns a function that builds a new query per call.
 * The query is handed over unawaited, so the caller can still add to it.
 */
const transfersWith = (statuses: string[]) => (tenantId: string) => () =>
  backendClient.from('transfer_headers').select(COLUMNS).eq('tenant_id', tenantId).in('status', statuses)

const ACTIVE = ['draft', 'in_transit']
export const activeTransfersOf = transfersWith(ACTIVE)
export const completedTransfersOf = transfersWith(['received', 'cancelled'])

export const countActiveTransfers = (tenantId: string) => ({
  queryKey: ['transfer_headers', tenantId, 'active-count'],
  async queryFn() {
    // `head` asks for the number alone, without fetching rows.
    const { count } = await backendClient
      .from('transfer_headers')
      .select('id', { count: 'exact', head: true })
      .eq('tenant_id', tenantId)
      .in('status', ACTIVE)
      .throwOnError()
    return count ?? 0
  },
})

export type Transfer = RowOf<ReturnType<typeof activeTransfersOf>>

/**
 * The embedded count comes as a list with one element; an empty list reads as 0. It counts lines,
 * not pieces.
 */
export const itemCount = ({ lines }: Pick<Transfer, 'lines'>) => lines[0]?.count ?? 0

/**
 * Gives null when no row matches the id, whereas a failed request throws.
 */
export async function readTransfer(id: string): Promise<Transfer | null> {
  const { data } = await backendClient
    .from('transfer_headers')
    .select(COLUMNS)
    .eq('id', id)
    .maybeSingle()
    .throwOnError()
  return data
}

/**
 * The rule spans two fields, so it is checked on the whole object; `path` shows its error at the
 * destination.
 */
export const transferSchema = z
  .object({
    from_branch_id: z.string(),
    to_branch_id: z.string(),
    notes: z.string(),
  })
  .check(
    z.refine(({ from_branch_id, to_branch_id }) => from_branch_id !== to_branch_id, {
      error: 'Source and destination must differ',
      path: ['to_branch_id'],
    }),
  )

/**
 * The transfer is filed under the source's branch. Its number is made when a change is saved, not
 * when the tenant is bound.
 */
export const createTransfer = (tenantId: string) => (change: RecordChange<z.output<typeof transferSchema>>) =>
  saveRow('transfer_headers', {
    tenant_id: tenantId,
    branch_id: change.values.from_branch_id,
    transfer_number: timeDocumentNumber('TRF'),
  })(change)

export const transferLinesQuery = (transferId: string) => ({
  queryKey: ['transfer_lines', transferId],
  // Lines created at the same moment have no order of their own. Sorting by `id` as well keeps the
  // pages from repeating or skipping one.
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('transfer_lines')
        .select('id, product_id, quantity_sent, quantity_received, products(name, sku, tracking_mode)')
        .eq('transfer_id', transferId)
        .order('created_at')
        .order('id')
        .range(from, to),
    ),
})

export type TransferLine = Awaited<ReturnType<ReturnType<typeof transferLinesQuery>['queryFn']>>[number]

/** A product stands on one line: more of it raises that line's quantity, unless somebody has changed it meanwhile. */
export async function addToTransfer(
  transferId: string,
  lines: readonly TransferLine[],
  { productId, quantity, onHand }: { productId: string; quantity: number; onHand: number | null },
): Promise<void> {
  // Null means that the stock is unknown to the caller, and then nothing is checked here.
  if (onHand !== null && quantity > onHand) throw new Error(`Insufficient stock: only ${onHand} available`)
  const line = lines.find(({ product_id }) => product_id === productId)
  // The line's old quantity comes from the list passed in, so that list should be recent: 4 and 1
  // more writes 5 only if 4 still stands.
  if (line) return void (await setQuantitySent(line, (line.quantity_sent ?? 0) + quantity))
  await backendClient
    .from('transfer_lines')
    .insert({ transfer_id: transferId, product_id: productId, quantity_sent: quantity })
    .throwOnError()
}

export const setQuantitySent = ({ id, quantity_sent }: TransferLine, quantity: number) =>
  updateExpected('transfer_lines', id, { quantity_sent }, { quantity_sent: quantity })

/** The backend takes the goods out of the source's stock with it. */
export async function dispatchTransfer(id: string) {
  const { count } = await backendClient
    .from('transfer_lines')
    .select('id', { count: 'exact', head: true })
    .eq('transfer_id', id)
    .throwOnError()
  if (!count) throw new Error('Add at least one product before dispatching.')
  // Expecting `draft` lets just one of two simultaneous dispatches through, so the goods leave
  // once.
  return updateExpected(
    'transfer_headers',
    id,
    { status: 'draft' },
    { status: 'in_transit', dispatched_at: new Date().toISOString() },
  )
}

/** Goods that were on their way are in the source's stock again. */
export const cancelTransfer = ({ id, status }: Pick<Transfer, 'id' | 'status'>) =>
  updateExpected('transfer_headers', id, { status }, { status: 'cancelled' })

/**
 * What the destination counted: the quantity that came for each line id, 0 if nothing did, and the
 * ids of the units that didn't come.
 */
export interface Arrival {
  transferId: string
  lines: readonly { id: string; quantity: number }[]
  missingUnits: readonly string[]
}

/** What fell short returns to the source's stock. */
export const receiveTransfer = stepOf(({ transferId, lines, missingUnits }: Arrival) =>
  backendClient
    .rpc('receive_transfer', {
      _transfer_id: transferId,
      _received: [...lines],
      _missing_units: [...missingUnits],
    })
    .throwOnError(),
)
