import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { count, day, money } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { FactRow } from '@/ui/page/Facts'
import {
  BREAKDOWNS,
  type Breakdown,
  STATES,
  type Subscriber,
  subscribersOf,
  subscriptionHealth,
} from './revenue'

const COLUMNS: DataColumn<Subscriber>[] = [
  { key: 'client', header: 'Customer' },
  { key: 'plan', header: 'Plan', width: 130, hideOnPhone: true, cell: ({ plan }) => plan ?? '—' },
  {
    key: 'status',
    header: 'Status',
    width: 110,
    hideOnPhone: true,
    cell: ({ status }) => {
      const state = STATES.find(({ value }) => value === status)
      return <State needs={state && 'needs' in state ? state.needs : undefined}>{state?.label}</State>
    },
  },
  {
    key: 'monthly',
    header: 'Monthly',
    numeric: true,
    width: 120,
    // Each is worked out like a bill.
    sortable: false,
    cell: ({ monthly }) => money(monthly),
  },
  {
    key: 'created_at',
    header: 'Since',
    width: 120,
    hideOnPhone: true,
    cell: ({ created_at }) => day(created_at),
  },
]

interface SubscriptionBreakdownProps {
  breakdown: Breakdown
  /** The figure itself, as it was counted last, and when that was. */
  total: number
  countedOn?: string
  onClose: () => void
}

/** The clients behind a figure. */
export function SubscriptionBreakdown({ breakdown, total, countedOn, onClose }: SubscriptionBreakdownProps) {
  const { data: health } = useQuery(subscriptionHealth)
  const { title, states, total: totalLabel } = BREAKDOWNS[breakdown]
  const listed = health && states.reduce((sum, state) => sum + health[state], 0)
  const paying = health && health.active + health.past_due
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent className="sm:max-w-3xl">
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
          <DialogDescription>
            {count(listed)} subscriptions
            {totalLabel &&
              `. The total${countedOn ? `, as counted on ${day(countedOn)},` : ''} also has what was agreed with clients beside their plans.`}
          </DialogDescription>
        </DialogHeader>
        <DialogBody className="flex flex-col gap-4">
          {totalLabel && (
            <FactRow
              className="xl:grid-cols-3"
              facts={[
                { label: totalLabel, value: money(total) },
                { label: 'Avg per Customer', value: money(paying === 0 ? 0 : paying && total / paying) },
                { label: 'Contributing', value: `${count(paying)} subs` },
              ]}
            />
          )}
          <DataTable
            bare
            inAddress={false}
            label={title}
            source={useMemo(() => subscribersOf(breakdown), [breakdown])}
            columns={COLUMNS}
            defaultSort={{ key: 'created_at', direction: 'desc' }}
            empty={{ title: 'No subscriptions found' }}
            className="max-h-[60dvh]"
          />
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}
