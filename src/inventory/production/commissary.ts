import { backendClient } from '@/core/backendClient'
import { saveRow, updateExpected } from '@/core/writes'
import { timeDocumentNumber } from '@/shared/ids'
import { z } from '@/shared/zod'
import type { RowOf } from '@/ui/dataTable/DataTable'

export const dispatchesOf = (tenantId: string) => () =>
  backendClient
    .from('commissary_transfer_headers')
    .select(
      `id, transfer_number, status, notes, created_at, dispatched_at, received_at,
       kitchen:branches!commissary_transfer_headers_commissary_branch_id_fkey(name),
       store:branches!commissary_transfer_headers_destination_branch_id_fkey(name)`,
    )
    .eq('tenant_id', tenantId)

export type Dispatch = RowOf<ReturnType<typeof dispatchesOf>>

export const dispatchSchema = z.object({
  commissary_branch_id: z.string(),
  destination_branch_id: z.string(),
  notes: z.string(),
})

export const createDispatch = (tenantId: string) =>
  saveRow('commissary_transfer_headers', {
    tenant_id: tenantId,
    transfer_number: timeDocumentNumber('COM'),
  })

/** What comes next, by what stands there. */
export const NEXT_STEP: Record<string, { label: string; status: string; moment: string } | undefined> = {
  draft: { label: 'Dispatch', status: 'dispatched', moment: 'dispatched_at' },
  dispatched: { label: 'Receive', status: 'received', moment: 'received_at' },
}

export async function takeNextStep({ id, status }: Dispatch): Promise<string> {
  const next = NEXT_STEP[status]!
  await updateExpected(
    'commissary_transfer_headers',
    id,
    { status },
    { status: next.status, [next.moment]: new Date().toISOString() },
  )
  return next.status
}
