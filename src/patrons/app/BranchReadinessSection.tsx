import { count } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import type { CentreProps } from './centreSections'

type Store = CentreProps['overview']['branches'][number]

const COLUMNS: DataColumn<Store>[] = [
  { key: 'name', header: 'Store', searchable: true },
  {
    key: 'ordering',
    header: 'App ordering',
    width: 170,
    value: ({ onlineOrdering }) => (onlineOrdering?.is_enabled ? 'Enabled' : 'Not configured'),
    cell: ({ onlineOrdering }) =>
      onlineOrdering?.is_enabled ? 'Enabled' : <State needs="soon">Not configured</State>,
  },
  ...(
    [
      ['prep_time_minutes', 'Prep (min)'],
      ['cutoff_minutes', 'Cut-off (min)'],
      ['slot_interval_minutes', 'Slot (min)'],
      ['default_max_orders_per_slot', 'Max / slot'],
    ] as const
  ).map(
    ([key, header]): DataColumn<Store> => ({
      key,
      header,
      numeric: true,
      width: 120,
      hideOnPhone: 'entirely',
      value: ({ onlineOrdering }) => onlineOrdering?.[key],
      cell: ({ onlineOrdering }) => count(onlineOrdering?.[key]),
    }),
  ),
]

export default function BranchReadinessSection({ overview }: CentreProps) {
  return (
    <DataTable
      named
      label="Branch app readiness"
      note="Collection ordering configuration per store. Edit the detail in each store’s App Settings."
      rows={overview.branches}
      columns={COLUMNS}
      empty={{ title: 'No stores found.' }}
      fill
    />
  )
}
