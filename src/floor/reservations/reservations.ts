import { backendClient } from '@/core/backendClient'
import type { Place } from '@/core/place'
import { readAllPages } from '@/core/readPages'
import { saveRow, updateExpected } from '@/core/writes'
import { sastDateString, type TradingDate } from '@/shared/tradingDay'
import { z } from '@/shared/zod'

const FINISHED = ['completed', 'cancelled', 'no_show']

interface Step {
  label: string
  /** In a dialog, where "Cancel" would mean the dialog. */
  inDialog?: string
  status: string
}

/** What can be done with a booking, by its status. */
export const STEPS: Readonly<Record<string, readonly Step[]>> = {
  confirmed: [
    { label: 'Seat', status: 'seated' },
    { label: 'Cancel', inDialog: 'Cancel Booking', status: 'cancelled' },
  ],
  seated: [{ label: 'Done', status: 'completed' }],
}

const COLUMNS =
  'id, customer_name, customer_phone, party_size, reservation_date, reservation_time, table_number, notes, status'

const unfinished = (branchId: string) =>
  backendClient
    .from('reservations')
    .select(COLUMNS)
    .eq('branch_id', branchId)
    .not('status', 'in', `(${FINISHED})`)

/**
 * The tablet at the door stays open all evening, while others take bookings by telephone. A busy restaurant's list is some
 * hundred kilobytes.
 */
const READ_EVERY_MS = 2 * 60_000

/** Who still sits here or comes, from a day on. */
export const upcomingOf = (branchId: string, from: TradingDate | undefined) => ({
  queryKey: ['reservations', 'upcoming', branchId, from],
  enabled: from !== undefined,
  refetchInterval: READ_EVERY_MS,
  queryFn: () =>
    readAllPages((first, last) =>
      unfinished(branchId)
        .gte('reservation_date', from!)
        .order('reservation_date')
        .order('reservation_time')
        .order('id')
        .range(first, last),
    ),
})

export type Reservation = Awaited<ReturnType<ReturnType<typeof upcomingOf>['queryFn']>>[number]

export const finishedOf = (branchId: string) => () =>
  backendClient
    .from('reservations')
    .select(`${COLUMNS}, created_at, updated_at`)
    .eq('branch_id', branchId)
    .in('status', FINISHED)

/** 19:00 */
export const clockTime = (time: string | null) => time?.slice(0, 5) || '—'

/**
 * How long a party mostly keeps its table. Nobody is refused for it: a host may know better, and put two parties at one
 * table on purpose.
 */
const USUAL_STAY_MINUTES = 120

type Seating = Pick<
  Reservation,
  'id' | 'customer_name' | 'reservation_date' | 'reservation_time' | 'table_number'
>

/** People type it: "T 7" and "t7" are one table. */
const tableOf = ({ table_number }: Seating) => (table_number ?? '').replace(/\s/g, '').toLowerCase()

const minutes = ({ reservation_time }: Seating) => {
  const [hour = 0, minute = 0] = reservation_time.split(':').map(Number)
  return hour * 60 + minute
}

/** For each booking those that want its table while its guests still sit there. */
export function clashesOf<Booking extends Seating>(bookings: readonly Booking[]): Map<string, Booking[]> {
  const byTable = new Map<string, Booking[]>()
  for (const booking of bookings.filter(tableOf)) {
    const key = booking.reservation_date + tableOf(booking)
    byTable.set(key, [...(byTable.get(key) ?? []), booking])
  }
  return new Map(
    [...byTable.values()].flatMap((parties) =>
      parties.map((party): [string, Booking[]] => [
        party.id,
        parties.filter(
          (other) => other !== party && Math.abs(minutes(other) - minutes(party)) < USUAL_STAY_MINUTES,
        ),
      ]),
    ),
  )
}

/** Naidoo at 19:00, Botha at 20:30 */
export const partiesText = (bookings: readonly Seating[]) =>
  bookings
    .map(({ customer_name, reservation_time }) => `${customer_name} at ${clockTime(reservation_time)}`)
    .join(', ')

/** Asked once a booking is written: two hosts may have promised the table in the same second. */
export async function readClashes(branchId: string, booking: Seating): Promise<Seating[]> {
  const bookings = await readAllPages((first, last) =>
    unfinished(branchId).eq('reservation_date', booking.reservation_date).order('id').range(first, last),
  )
  return clashesOf(bookings).get(booking.id) ?? []
}

export const reservationSchema = z.object({
  customer_name: z.string().check(z.trim(), z.minLength(1)),
  customer_phone: z.string(),
  reservation_date: z
    .string()
    .check(z.refine((date) => date >= sastDateString(), 'Choose today or a later day')),
  reservation_time: z.string().check(z.minLength(1)),
  party_size: z.number().check(z.int(), z.gte(1, 'At least one guest')),
  table_number: z.string(),
  notes: z.string(),
})

export const NEW_RESERVATION = () => ({
  reservation_date: sastDateString(),
  reservation_time: '19:00',
  party_size: 2,
})

export const createReservation = ({ tenantId, branchId }: Omit<Place, 'terminalId'>) =>
  saveRow('reservations', { tenant_id: tenantId, branch_id: branchId })

/** Of two hosts who decide about one booking the first one does. */
export const moveOn = ({ booking, status }: { booking: Reservation; status: string }) =>
  updateExpected('reservations', booking.id, { status: booking.status }, { status })
