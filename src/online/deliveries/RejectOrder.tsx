/*
 * Moves one order to rejected once a reason is given. The text goes through the schema, and the
 * save hands it to setDeliveryOrderStatus, which adds it below the order's delivery notes.
 */
import { z } from '@/shared/zod'
import { FormField } from '@/ui/fields/Form'
import { Textarea } from '@/ui/fields/Textarea'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { type DeliveryOrder, setDeliveryOrderStatus } from './deliveryOrders'

/**
 * Trimming comes before the length check, so a reason of three spaces becomes empty and is
 * refused.
 */
const schema = z.object({ reason: z.string().check(z.trim(), z.minLength(1, 'Say why')) })

export function RejectOrder({ order }: { order: DeliveryOrder }) {
  const form = useRecordForm({
    schema,
    record: {},
    // Passes the order as it was shown: if its status has changed since, the save fails.
    save: ({ values }) => setDeliveryOrderStatus(order, 'rejected', values.reason),
    success: { title: 'Success', description: 'Order marked as rejected' },
    refresh: ['delivery_orders'],
  })
  return (
    <RecordForm
      form={form}
      title="Reject Order"
      subtitle={order.order_number}
      saveLabel="Reject Order"
      incomplete={!form.watch('reason')?.trim()}
    >
      <FormField control={form.control} name="reason" label="Reason" required>
        {(field) => <Textarea {...field} rows={3} placeholder="Reason for rejection..." />}
      </FormField>
    </RecordForm>
  )
}
