import { backendClient } from '@/core/backendClient'
import type { PartialPlace } from '@/core/place'
import { updateExpected } from '@/core/writes'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'
import { type DocumentLine, writtenLines } from '../lines/documentLines'
import { actOnDocument } from '../salesDocuments'

export const NOTE_STATUSES = {
  created: 'Created',
  dispatched: 'Dispatched',
  delivered: 'Delivered',
  cancelled: 'Cancelled',
}

export const noteStatusLabel = (status: string) =>
  NOTE_STATUSES[status as keyof typeof NOTE_STATUSES] ?? status

export const deliveryNotesOf = (tenantId: string) => () =>
  backendClient
    .from('delivery_notes')
    .select('id, tenant_id, note_number, customer_name, status, created_at, dispatched_at, delivered_at')
    .eq('tenant_id', tenantId)

export const noteSchema = z.object({
  customer_name: z.string().check(z.trim(), z.minLength(1, 'Customer name required')),
  delivery_address: z.string().check(z.trim()),
  notes: z.string().check(z.trim()),
  /** May be none: a note can go with what isn't counted as goods. */
  lines: z.custom<DocumentLine[]>(),
})

export const createDeliveryNote =
  ({ branchId }: PartialPlace) =>
  ({ id, values }: Pick<RecordChange<z.output<typeof noteSchema>>, 'id' | 'values'>) => {
    if (!branchId) throw new Error('No branch selected')
    return actOnDocument({
      action: 'write_note',
      noteId: id,
      branchId,
      customerName: values.customer_name,
      deliveryAddress: values.delivery_address,
      notes: values.notes,
      lines: writtenLines(values.lines),
    })
  }

export const dispatchDeliveryNote = (id: string) =>
  updateExpected('delivery_notes', id, { status: 'created' }, { status: 'dispatched' })

export const deliverySchema = z.object({
  recipient_name: z.string().check(z.trim(), z.minLength(1, 'Recipient name is required')),
  signature_data: z.string().check(z.trim()),
})

export const confirmDelivery = (
  id: string,
  { recipient_name, signature_data }: z.output<typeof deliverySchema>,
) =>
  updateExpected(
    'delivery_notes',
    id,
    { status: 'dispatched' },
    { status: 'delivered', recipient_name, signature_data: signature_data || null },
  )
