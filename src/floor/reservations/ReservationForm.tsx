/*
 * Takes a new booking and saves it for one branch. The fields are bound to the form that
 * useRecordForm builds from the schema, the empty record and the save function. Once a booking is
 * saved, the other bookings that clash with it are read, and a warning names them. A double
 * booking is therefore reported and not prevented.
 */
import type { Place } from '@/core/place'
import { sastDateString } from '@/shared/tradingDay'
import { DateField } from '@/ui/fields/DateField'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Textarea } from '@/ui/fields/Textarea'
import { notify } from '@/ui/layers/toast'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import {
  createReservation,
  NEW_RESERVATION,
  partiesText,
  readClashes,
  reservationSchema,
} from './reservations'

/** Long enough to look at the list, and to call somebody back. */
const CLASH_SHOWN_MS = 15_000

/**
 * A booking belongs to a branch and not to a till, so no terminal is asked for.
 */
export function ReservationForm({ place }: { place: Omit<Place, 'terminalId'> }) {
  const form = useRecordForm({
    schema: reservationSchema,
    record: NEW_RESERVATION(),
    save: createReservation(place),
    // Takes the name from the saved booking and not from the field.
    success: ({ customer_name }) => `Reservation for ${customer_name} confirmed`,
    failure: 'Failed to create reservation',
    refresh: ['reservations'],
    // Runs after the save, so nothing in here can undo the booking. A failed read counts as no
    // clashes, which keeps it from looking like a failed save.
    async onSaved(booking) {
      // It is booked all the same, and the list marks what isn't said here.
      const others = await readClashes(place.branchId, booking).catch(() => [])
      // However many parties share the table, they go into one warning.
      if (others.length === 0) return
      notify.warning(`Table ${booking.table_number} is also booked`, {
        description: `For ${partiesText(others)}`,
        duration: CLASH_SHOWN_MS,
        closeButton: true,
      })
    },
  })
  const { control } = form
  // Only a blank name, spaces included, marks the form as incomplete here; the other rules rest
  // with reservationSchema. The earliest date offered is today, the first one the schema accepts.
  return (
    <RecordForm
      form={form}
      title="New Reservation"
      saveLabel="Confirm Booking"
      incomplete={!form.watch('customer_name').trim()}
    >
      <FormField control={control} name="customer_name" label="Customer Name" required>
        {(field) => <Input {...field} autoComplete="off" />}
      </FormField>
      <FormField control={control} name="customer_phone" label="Phone Number">
        {(field) => <Input {...field} type="tel" autoComplete="off" />}
      </FormField>
      <div className="grid grid-cols-2 gap-4">
        <FormField control={control} name="reservation_date" label="Date" required>
          {(field) => <DateField {...field} min={sastDateString()} />}
        </FormField>
        <FormField control={control} name="reservation_time" label="Time" required>
          {(field) => <Input {...field} type="time" />}
        </FormField>
        <FormField control={control} name="party_size" label="Party Size" required>
          {(field) => <NumberField {...field} min={1} decimals={0} />}
        </FormField>
        <FormField control={control} name="table_number" label="Table #">
          {(field) => <Input {...field} autoComplete="off" placeholder="Optional" />}
        </FormField>
      </div>
      <FormField control={control} name="notes" label="Notes">
        {(field) => <Textarea {...field} rows={2} placeholder="Special requests..." />}
      </FormField>
    </RecordForm>
  )
}
