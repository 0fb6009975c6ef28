import { useMemo } from 'react'
import type { Row } from '@/core/writes'
import { count, day } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { retentionOf } from './privacy'

const COLUMNS: DataColumn<Row<'data_retention_policies'>>[] = [
  {
    key: 'table_name',
    header: 'Data Category',
    cell: ({ description, table_name }) => description || table_name,
  },
  {
    key: 'retention_days',
    header: 'Retention (days)',
    numeric: true,
    sortable: false,
    width: 140,
    cell: ({ retention_days }) => count(retention_days),
  },
  {
    key: 'is_active',
    header: 'Active',
    sortable: false,
    width: 100,
    hideOnPhone: true,
    cell: ({ is_active }) => <State>{is_active ? 'Active' : 'Paused'}</State>,
  },
  {
    key: 'last_purged_at',
    header: 'Last Purged',
    sortable: false,
    width: 130,
    hideOnPhone: true,
    cell: ({ last_purged_at }) => (last_purged_at ? day(last_purged_at) : 'Never'),
  },
]

export function RetentionList({ tenantId }: { tenantId: string }) {
  const source = useMemo(() => retentionOf(tenantId), [tenantId])
  return (
    <DataTable
      label="Data Retention Policies"
      name="retention"
      source={source}
      columns={COLUMNS}
      defaultSort={{ key: 'table_name', direction: 'asc' }}
      toolbar={
        <p className="text-muted-foreground text-xs">
          POPIA Section 14 — data must not be kept longer than necessary. Kept on record only: nothing is
          deleted by these policies.
        </p>
      }
      empty={{ title: 'No retention policies configured' }}
    />
  )
}
