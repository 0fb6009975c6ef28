/*
 * Lists the bookings of a branch in two tabs, those still to come and those that are finished, and
 * opens the form for a new one. Two queries feed the first tab in turn: the floor's days say from
 * which day guests still count, and the bookings are read from that day on. Clashes are worked out
 * from the loaded list and shown beside the table's number. Saving a step refreshes the
 * reservations, and the list and the open dialog follow from that.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { Fragment, useMemo, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { OperationsHistory } from '@/inventory/history/OperationsHistory'
import { day } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable, type RowOf } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { Facts } from '@/ui/page/Facts'
import { PageHeader } from '@/ui/page/PageHeader'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import { TABLET, useMediaQuery } from '@/ui/useMediaQuery'
import { floorDaysOf } from '../floorDays'
import { ReservationForm } from './ReservationForm'
import { clashesOf, clockTime, finishedOf, moveOn, type Reservation, STEPS, upcomingOf } from './reservations'

/**
 * Replaces the first underscore, which is enough for a status of two words.
 */
const statusText = (status: string) => status.replace('_', ' ')

/** What every list of bookings says first. */
const COLUMNS: DataColumn<Reservation>[] = [
  {
    key: 'customer_name',
    header: 'Customer',
    searchable: true,
    sortable: false,
    // Empty parts are dropped before joining, so a booking with notes but no phone number shows no
    // stray dot.
    cell: ({ customer_name, customer_phone, notes }) => (
      <>
        {customer_name}{' '}
        <span className="font-normal text-muted-foreground">
          {[customer_phone, notes].filter(Boolean).join(' · ')}
        </span>
      </>
    ),
  },
  {
    key: 'reservation_date',
    header: 'Date',
    width: 110,
    sortable: false,
    hideOnPhone: true,
    cell: ({ reservation_date }) => day(reservation_date),
  },
  {
    key: 'reservation_time',
    header: 'Time',
    width: 70,
    sortable: false,
    hideOnPhone: true,
    cell: ({ reservation_time }) => clockTime(reservation_time),
  },
  { key: 'party_size', header: 'Guests', width: 70, numeric: true, sortable: false, hideOnPhone: true },
]

/**
 * Kept apart from the common columns because the upcoming list leaves it out on narrow screens,
 * while the history always has it.
 */
const STATUS: DataColumn<Reservation> = {
  key: 'status',
  header: 'Status',
  width: 110,
  sortable: false,
  hideOnPhone: true,
  cell: ({ status }) => <State>{statusText(status)}</State>,
}

/**
 * The hooks stand above the early return, since React needs them in the same order on every
 * render. Until there is a branch they get an empty id.
 */
export default function ReservationsPage() {
  const { tenantId, branchId } = usePortalContext().context
  const [isBooking, setBooking] = useState(false)
  // Without a branch the query stays off, so the empty id is never sent.
  const days = useQuery({ ...floorDaysOf(branchId ?? ''), enabled: Boolean(branchId) })
  // The day is undefined until the first query has answered. It is the guests' day and not today's
  // date: shortly after midnight, last night's bookings may still matter.
  const upcoming = useQuery(upcomingOf(branchId ?? '', days.data?.guests))
  if (!tenantId || !branchId) return null
  // Error and retry belong to the query that is holding things up. Should the days fail to load,
  // retrying the bookings wouldn't help. Once the days are known, a later failure to refresh them
  // leaves their data in place, and the bookings' own error counts.
  const { error, refetch } = days.data ? upcoming : days
  return (
    <>
      <PageHeader
        title="Table Reservations"
        actions={
          <Button onClick={() => setBooking(true)}>
            <Plus />
            New Booking
          </Button>
        }
      />
      <TabbedSections
        tabs={[
          {
            value: 'upcoming',
            label: 'Upcoming',
            badge: upcoming.data?.length,
            content: <Upcoming bookings={upcoming.data} error={error} onRetry={refetch} />,
          },
          { value: 'history', label: 'History', content: <History branchId={branchId} /> },
        ]}
      />
      <FormDialog open={isBooking} onClose={() => setBooking(false)}>
        <ReservationForm place={{ tenantId, branchId }} />
      </FormDialog>
    </>
  )
}

interface UpcomingProps {
  bookings: readonly Reservation[] | undefined
  error: unknown
  onRetry: () => unknown
}

function Upcoming({ bookings, error, onRetry }: UpcomingProps) {
  // Keeps the id and not the booking, so that the dialog shows the row as last loaded and not as
  // it was when clicked.
  const [shownId, show] = useState<string | null>(null)
  // It closes once somebody has finished the booking.
  const shown = bookings?.find(({ id }) => id === shownId)
  // Maps the id of a booking to the others that want its table. It is remembered per list because
  // the columns below depend on it and would otherwise be rebuilt on every render.
  const clashes = useMemo(() => clashesOf(bookings ?? []), [bookings])
  const isNarrow = useMediaQuery(TABLET)
  const columns = useMemo(
    (): DataColumn<Reservation>[] => [
      ...COLUMNS,
      {
        key: 'table_number',
        header: 'Table',
        width: 230,
        searchable: true,
        sortable: false,
        hideOnPhone: true,
        // A booking without clashes has no entry in the map; BookedTable then falls back to an
        // empty list.
        cell: (booking) => (
          <>
            {/* Without the column's header its number would be one of many. */}
            {booking.table_number && <span className="sm:hidden">Table </span>}
            <BookedTable booking={booking} others={clashes.get(booking.id)} />
          </>
        ),
      },
      // The buttons beside it say as much.
      ...(isNarrow ? [] : [STATUS]),
      {
        key: 'actions',
        header: 'Actions',
        width: 154,
        sortable: false,
        hideOnPhone: 'entirely',
        cell: (booking) => (
          <div className="flex gap-2">
            <Steps booking={booking} />
          </div>
        ),
      },
    ],
    [clashes, isNarrow],
  )
  // Nothing in the dialog opens it, only a click on a row does, so every change it reports can be
  // taken as closing.
  return (
    <>
      <DataTable
        label="Upcoming reservations"
        rows={bookings}
        error={error}
        onRetry={onRetry}
        columns={columns}
        onRowClick={({ id }) => show(id)}
        file={false}
        empty={{ title: 'No upcoming reservations' }}
      />
      <Dialog open={shown !== undefined} onOpenChange={() => show(null)}>
        <DialogContent aria-describedby={undefined}>
          {shown && (
            <>
              <DialogHeader>
                <DialogTitle>{shown.customer_name}</DialogTitle>
              </DialogHeader>
              <DialogBody>
                <Facts
                  facts={[
                    { label: 'Phone', value: shown.customer_phone || '—' },
                    { label: 'Date', value: day(shown.reservation_date) },
                    { label: 'Time', value: clockTime(shown.reservation_time) },
                    { label: 'Guests', value: shown.party_size },
                    { label: 'Table', value: <BookedTable booking={shown} others={clashes.get(shown.id)} /> },
                    { label: 'Notes', value: shown.notes || '—' },
                    { label: 'Status', value: statusText(shown.status) },
                  ]}
                />
              </DialogBody>
              <DialogFooter>
                <Steps booking={shown} onDone={() => show(null)} inDialog />
              </DialogFooter>
            </>
          )}
        </DialogContent>
      </Dialog>
    </>
  )
}

/**
 * Shows the table's number and, for each clash, the time and the name: T7 shared with Botha at
 * 20:30 reads "T7 also 20:30 Botha". Without a number there is a dash.
 */
function BookedTable({ booking, others = [] }: { booking: Reservation; others?: readonly Reservation[] }) {
  return (
    <>
      {booking.table_number || '—'}
      {others.map(({ id, customer_name, reservation_time }) => (
        <Fragment key={id}>
          {' '}
          {/* A short one: a state that doesn't fit on a phone is left out whole. */}
          <State needs="soon">{`also ${clockTime(reservation_time)}`}</State> {customer_name}
        </Fragment>
      ))}
    </>
  )
}

/**
 * In the dialog the buttons are larger, use the longer wording and stand in reverse order. onDone
 * runs once the step is saved, not on the click.
 */
interface StepsProps {
  booking: Reservation
  inDialog?: boolean
  onDone?: () => void
}

/**
 * The buttons that move a booking on to its next status. Each use has its own save, so a pending
 * one disables the buttons of its own booking and leaves the other rows alone. The whole booking
 * is handed to moveOn, which refuses the step if it has changed since it was loaded.
 */
function Steps({ booking, inDialog, onDone }: StepsProps) {
  const { mutate, isPending } = useSave(moveOn, {
    success: ({ status }) => `Reservation ${statusText(status)}`,
    refresh: ['reservations'],
    onSaved: onDone,
  })
  // A status without further steps gets no buttons.
  const steps = STEPS[booking.status] ?? []
  // The copy is needed because reverse works in place: without it every render would turn round
  // the shared STEPS. Where a step has no wording for the dialog, its label is used there too.
  return (inDialog ? [...steps].reverse() : steps).map(({ label, inDialog: inWords = label, status }) => (
    <Button
      key={status}
      size={inDialog ? undefined : 'sm'}
      variant="outline"
      disabled={isPending}
      onClick={() => mutate({ booking, status })}
    >
      {inDialog ? inWords : label}
    </Button>
  ))
}

/**
 * Derived from the query itself, so the type follows when the query reads other fields.
 */
type Finished = RowOf<ReturnType<typeof finishedOf>>

/**
 * The source is remembered per branch, so a render alone doesn't hand the history a new one.
 * HISTORY_COLUMNS stands further down, which works because it is read on rendering, after the
 * module has loaded.
 */
function History({ branchId }: { branchId: string }) {
  return (
    <OperationsHistory<Finished>
      entity="Reservation"
      source={useMemo(() => finishedOf(branchId), [branchId])}
      columns={HISTORY_COLUMNS}
      file={false}
      describe={(booking) => ({
        ...booking,
        name: booking.customer_name,
        facts: [
          { label: 'Customer', value: booking.customer_name },
          { label: 'Phone', value: booking.customer_phone || '—' },
          { label: 'Date', value: day(booking.reservation_date) },
          { label: 'Status', value: statusText(booking.status) },
        ],
      })}
    />
  )
}

/**
 * The cast switches off the check that these columns fit a finished booking. Whoever changes
 * finishedOf must keep the fields that the cells read, such as customer_phone, notes and
 * reservation_time.
 */
const HISTORY_COLUMNS = [...COLUMNS, STATUS] as DataColumn<Finished>[]
