/*
 * Takes down a new delivery order for the given place. The place goes into the save function, and
 * useRecordForm joins that function with the schema, the messages and the fields, which take part
 * by name. The refresh key is the first part of the key that the list of deliveries reads under,
 * so the two have to stay alike.
 */
import { useState } from 'react'
import type { PartialPlace } from '@/core/place'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Textarea } from '@/ui/fields/Textarea'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { createDeliveryOrder, deliveryOrderSchema } from './deliveryOrders'

/**
 * The place counts on the first render only. A form that stays mounted keeps saving to the place
 * it was opened with, even if the prop changes.
 */
export function DeliveryOrderForm({ place }: { place: PartialPlace }) {
  // Its number is made once, so that a repeat after a lost answer is known again.
  const [create] = useState(() => createDeliveryOrder(place))
  const form = useRecordForm({
    schema: deliveryOrderSchema,
    record: {},
    save: create,
    success: ({ order_number }) => ({ title: 'Success', description: `Delivery ${order_number} created` }),
    failure: 'Error',
    refresh: ['delivery_orders'],
  })
  // Passed to every field, so that all of them belong to this one form.
  const { control } = form
  return (
    <RecordForm form={form} title="Create Order" saveLabel="Create Order">
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={control} name="customer_name" label="Customer name" required>
          {(field) => <Input {...field} autoComplete="off" />}
        </FormField>
        <FormField control={control} name="customer_phone" label="Phone number">
          {(field) => <Input {...field} type="tel" autoComplete="off" />}
        </FormField>
      </div>
      <FormField control={control} name="delivery_address" label="Delivery address" required>
        {(field) => <Textarea {...field} rows={3} />}
      </FormField>
      <FormField control={control} name="delivery_notes" label="Delivery notes">
        {(field) => <Textarea {...field} rows={2} />}
      </FormField>
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={control} name="driver_name" label="Driver name">
          {(field) => <Input {...field} autoComplete="off" />}
        </FormField>
        <FormField control={control} name="driver_phone" label="Driver phone">
          {(field) => <Input {...field} type="tel" autoComplete="off" />}
        </FormField>
      </div>
    </RecordForm>
  )
}
