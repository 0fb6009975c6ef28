/*
 * Shows an organisation's audit entries in a table, newest first. AuditSection asks centreList for
 * the entries, and COLUMNS turns each one into cells, with withId and detailOf doing the wording.
 */
import { dateTime } from '@/shared/officeText'
import { type DataColumn, type DataFilter, DataTable } from '@/ui/dataTable/DataTable'
import { Badge } from '@/ui/figures/Badge'
import { Section } from '@/ui/page/Section'
import { type CentreReply, centreList } from '../app/appOperations'
import type { CentreProps } from '../app/centreSections'

/**
 * Taken from the reply's own type, so that a changed reply shows up as a type error in the
 * columns.
 */
type Entry = CentreReply<'audit'>['entries'][number]

/**
 * An empty object would read as {}, so it becomes a dash.
 */
const detailOf = ({ metadata }: Entry) => (Object.keys(metadata).length > 0 ? JSON.stringify(metadata) : '—')

/** What somebody or something is called, and its id for whoever compares two of them. */
const withId = (text: string, id: string | null) => (
  <span title={id ?? undefined}>
    {text} {id && <span className="font-mono text-muted-foreground text-xs">{id.slice(0, 8)}</span>}
  </span>
)

const COLUMNS: DataColumn<Entry>[] = [
  {
    key: 'created_at',
    header: 'When',
    width: 160,
    cell: ({ created_at }) => dateTime(created_at),
  },
  {
    key: 'action_type',
    header: 'Action',
    width: 210,
    searchable: true,
    // Any action with "export" in its name stands out in the destructive colour.
    cell: ({ action_type }) => (
      <Badge variant={action_type.includes('export') ? 'destructive' : 'outline'}>{action_type}</Badge>
    ),
  },
  {
    key: 'actor_type',
    header: 'Actor',
    sortable: false,
    hideOnPhone: true,
    // An actor without a name goes by its type. The cell shows the first eight characters of the
    // id, and hovering gives all of it.
    cell: ({ actor, actor_type, actor_id }) => withId(actor || actor_type, actor_id),
  },
  {
    key: 'entity_type',
    header: 'Entity',
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ entity_type, entity_id }) => withId(entity_type, entity_id),
  },
  {
    key: 'detail',
    header: 'Detail',
    sortable: false,
    hideOnPhone: 'entirely',
    // The text is cut to the column's width, so the title repeats it in full for hovering.
    cell: (entry) => (
      <span className="block truncate" title={detailOf(entry)}>
        {detailOf(entry)}
      </span>
    ),
  },
]

/**
 * Uses the same key as the first column and the default sort.
 */
const FILTERS: DataFilter<Entry>[] = [{ key: 'created_at', label: 'When', kind: 'days' }]

/** Who looked at members, took their names out or spoke to them. */
export default function AuditSection({ customerId }: CentreProps) {
  return (
    <Section
      title="Audit trail"
      note="Sensitive member views, identifiable exports, community posts and push campaign changes for this organisation."
    >
      <DataTable
        label="Audit trail"
        source={centreList('audit', customerId, ({ entries }) => entries)}
        columns={COLUMNS}
        filters={FILTERS}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        searchPlaceholder="Filter by action, entity or actor"
        empty={{ title: 'No audit entries.' }}
        file={false}
      />
    </Section>
  )
}
