import { useQuery } from '@tanstack/react-query'
import { count, dateTime, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, type DataFilter, DataTable } from '@/ui/dataTable/DataTable'
import { readForUser } from '@/ui/dataTable/readForUser'
import { narrowedTo, readServedRows } from '@/ui/dataTable/servedRows'
import { useNarrowing } from '@/ui/dataTable/tableView'
import { State } from '@/ui/figures/State'
import { useSave } from '@/ui/record/useSave'
import { centreKey, centreList, invokeAppOperations } from '../app/appOperations'
import type { CentreProps } from '../app/centreSections'
import { type AppOrder, handoffText, saveOrdersExcel, saveOrdersPdf } from './orderFiles'

const COLUMNS: DataColumn<AppOrder>[] = [
  { key: 'branch_name', header: 'Store', searchable: true },
  {
    key: 'order_number',
    header: 'Order',
    width: 120,
    searchable: true,
    cell: ({ order_number }) => <span className="font-mono">{order_number || '—'}</span>,
  },
  {
    key: 'state',
    header: 'State',
    width: 110,
    hideOnPhone: true,
    cell: ({ state }) => <State>{state}</State>,
  },
  { key: 'payment_state', header: 'Payment', width: 110, hideOnPhone: true },
  { key: 'total', header: 'Total', numeric: true, width: 120, cell: ({ total }) => money(total) },
  {
    key: 'wanted_at',
    header: 'Promised',
    width: 180,
    hideOnPhone: true,
    cell: ({ promised_at }) => dateTime(promised_at),
  },
  {
    key: 'handoff',
    header: 'Till hand-off',
    width: 130,
    hideOnPhone: true,
    sortable: false,
    cell: (order) => (
      <State needs={order.sale_handoff_status === 'blocked' ? 'soon' : undefined}>{handoffText(order)}</State>
    ),
  },
]

const NEWEST = { key: 'wanted_at', direction: 'desc' } as const

const choicesOf = (values: readonly string[] = []) => values.map((value) => ({ value, label: value }))

/** Every order of the members' app, and whether a till has it. */
export default function OrdersSection({ customerId }: CentreProps) {
  const view = useNarrowing('orders')
  const source = centreList('orders', customerId, ({ orders }) => orders)
  const kinds: DataFilter<AppOrder>[] = [
    { key: 'branch_id', label: 'Store', kind: 'choice' },
    { key: 'state', label: 'State', kind: 'choice' },
    { key: 'payment_state', label: 'Payment', kind: 'choice' },
    { key: 'wanted_at', label: 'Date', kind: 'days' },
  ]
  const narrowed = narrowedTo(kinds, view)
  const { data } = useQuery({
    queryKey: centreKey('orders', customerId, 'sum', narrowed),
    queryFn: () => invokeAppOperations('orders', customerId, { ...narrowed, limit: 1 }),
    placeholderData: (before) => before,
  })
  const filters = kinds.map((filter): DataFilter<AppOrder> => {
    if (filter.kind === 'days') return filter
    const options = {
      branch_id: data?.branches.map(({ id, name }) => ({ value: id, label: name })),
      state: choicesOf(data?.states),
      payment_state: choicesOf(data?.payments),
    }
    return { ...filter, options: options[filter.key as keyof typeof options] ?? [] }
  })
  const saving = useSave(
    async (save: (orders: readonly AppOrder[]) => Promise<void>) => {
      const found = await readForUser(
        {
          count: data?.total,
          readAll: (onProgress, signal) =>
            readServedRows(source.read, { ...narrowed, sort: NEWEST }, { onProgress, signal }),
        },
        'App orders',
      )
      if (found) await save(found)
    },
    { failure: 'The file could not be made' },
  )
  const isIdle = Boolean(data?.total) && !saving.isPending
  return (
    <DataTable
      named
      label="App order reconciliation"
      note="Every mobile app order and its hand-off status to the till."
      actions={
        <>
          <Button
            size="sm"
            variant="outline"
            disabled={!isIdle}
            onClick={() => saving.mutate(saveOrdersExcel)}
          >
            Export Excel
          </Button>
          <Button size="sm" variant="outline" disabled={!isIdle} onClick={() => saving.mutate(saveOrdersPdf)}>
            Export PDF
          </Button>
        </>
      }
      name="orders"
      source={source}
      columns={COLUMNS}
      filters={filters}
      defaultSort={NEWEST}
      searchPlaceholder="Order no, store, status…"
      toolbar={
        data && (
          <span className="text-muted-foreground tabular-nums">
            Showing {count(data.total)} of {count(data.all ?? data.total)} orders · filtered total{' '}
            {money(data.sum)}
          </span>
        )
      }
      empty={{ title: 'No app orders yet.' }}
      fill
    />
  )
}
