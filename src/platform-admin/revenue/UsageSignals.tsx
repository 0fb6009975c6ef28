import { titled } from '@/shared/capitals'
import { dateTime, figure, percent } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { needsOf, type UsageSignal, usageSignals } from './upsell'

const COLUMNS: DataColumn<UsageSignal>[] = [
  { key: 'client', header: 'Client', searchable: true },
  {
    key: 'signal',
    header: 'Signal',
    width: 130,
    searchable: true,
    hideOnPhone: true,
    cell: ({ signal }) => titled(signal),
  },
  {
    key: 'signal_value',
    header: 'In Use',
    numeric: true,
    width: 90,
    hideOnPhone: true,
    cell: ({ signal_value }) => (signal_value === null ? '—' : figure(signal_value)),
  },
  {
    key: 'plan_limit_value',
    header: 'Limit',
    hint: 'What the plan allows. Tills are counted in the store that has the most.',
    numeric: true,
    width: 90,
    hideOnPhone: true,
    cell: ({ plan_limit_value }) => (plan_limit_value ? figure(plan_limit_value) : '—'),
  },
  {
    key: 'utilisation_pct',
    header: 'Utilisation',
    numeric: true,
    width: 120,
    cell: ({ utilisation_pct }) =>
      utilisation_pct === null ? (
        '—'
      ) : (
        <State needs={needsOf(utilisation_pct)}>{percent(utilisation_pct)}</State>
      ),
  },
  {
    key: 'recorded_at',
    header: 'Measured',
    width: 160,
    hideOnPhone: 'entirely',
    cell: ({ recorded_at }) => dateTime(recorded_at),
  },
]

/** How much of its plan each client uses. */
export function UsageSignals() {
  return (
    <DataTable
      label="Usage Signals"
      name="signals"
      source={usageSignals}
      columns={COLUMNS}
      defaultSort={{ key: 'recorded_at', direction: 'desc' }}
      searchPlaceholder="Search client or signal…"
      empty={{
        title: 'No usage signals yet',
        description: 'They appear once it is measured how much of their plans clients use.',
      }}
    />
  )
}
