import { formatDistanceToNow } from 'date-fns'
import { type DataColumn, DataTable, type RowOf } from '@/ui/dataTable/DataTable'
import { linksOf } from './integration'

type EntityLink = RowOf<typeof linksOf>

const begun = (id: string | null) => (id ? `${id.slice(0, 8)}...` : '—')

const COLUMNS: DataColumn<EntityLink>[] = [
  { key: 'entity_type', header: 'Type', width: 100, sortable: false },
  {
    key: 'tillora_id',
    header: 'Tillora ID',
    searchable: true,
    sortable: false,
    cell: ({ tillora_id }) => begun(tillora_id),
  },
  {
    key: 'tqonline_id',
    header: 'TQ Online ID',
    searchable: true,
    sortable: false,
    hideOnPhone: true,
    cell: ({ tqonline_id }) => tqonline_id?.slice(0, 12) || '—',
  },
  {
    key: 'shared_id',
    header: 'Shared ID',
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ shared_id }) => begun(shared_id),
  },
  { key: 'source_system', header: 'Source', width: 110, sortable: false, hideOnPhone: 'entirely' },
  {
    key: 'created_at',
    header: 'Linked',
    width: 190,
    hideOnPhone: true,
    cell: ({ created_at }) => formatDistanceToNow(created_at, { addSuffix: true }),
  },
]

export const EntityLinks = () => (
  <DataTable
    label="Entity Links (Shared IDs)"
    source={linksOf}
    columns={COLUMNS}
    defaultSort={{ key: 'created_at', direction: 'desc' }}
    empty={{ title: 'No entity links yet' }}
  />
)
