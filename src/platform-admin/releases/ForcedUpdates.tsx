import { dateTime } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { useSave } from '@/ui/record/useSave'
import { cancelForcedUpdate, type ForcedUpdate, forcedUpdates } from './releases'

function scopeOf({ terminal, branch, company }: ForcedUpdate): string {
  if (terminal) return `${terminal.terminal_code}, ${terminal.branch?.name}`
  return branch ? `all terminals of ${branch.name}` : `all terminals of ${company?.name}`
}

const COLUMNS: DataColumn<ForcedUpdate>[] = [
  { key: 'created_at', header: 'When', width: 170, cell: ({ created_at }) => dateTime(created_at) },
  {
    key: 'target_version',
    header: 'Target version',
    sortable: false,
    width: 130,
    hideOnPhone: true,
    cell: ({ target_version }) => `v${target_version}`,
  },
  { key: 'scope', header: 'Scope', value: scopeOf, hideOnPhone: true },
  {
    key: 'reason',
    header: 'Reason',
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ reason }) => (
      <span title={reason ?? undefined} className="truncate">
        {reason ?? '—'}
      </span>
    ),
  },
  {
    key: 'author',
    header: 'Ordered by',
    value: ({ author }) => author?.full_name ?? '—',
    width: 160,
    hideOnPhone: 'entirely',
  },
  {
    key: 'active',
    header: 'Status',
    sortable: false,
    width: 110,
    cell: ({ active }) => (
      <State needs={active ? 'soon' : undefined}>{active ? 'active' : 'cancelled'}</State>
    ),
  },
]

export function ForcedUpdates() {
  const cancelling = useSave(cancelForcedUpdate, {
    success: 'Force update cancelled',
    refresh: ['desktop_force_updates'],
  })
  async function cancel(order: ForcedUpdate) {
    const agreed = await confirm({
      title: `Cancel the update to v${order.target_version}?`,
      consequence: 'Terminals that haven’t installed it yet keep their version. It can’t be turned on again.',
      action: 'Cancel update',
      cancel: 'Keep it',
    })
    if (agreed) cancelling.mutate(order.id)
  }
  return (
    <DataTable
      label="Forced updates"
      name="orders"
      fill
      source={forcedUpdates}
      columns={COLUMNS}
      defaultSort={{ key: 'created_at', direction: 'desc' }}
      searchPlaceholder="Search reason…"
      empty={{ title: 'No forced updates yet.' }}
      rowMenu={(order) => [order.active && { label: 'Cancel', onSelect: () => cancel(order) }]}
    />
  )
}
