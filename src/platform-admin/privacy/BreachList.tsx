/*
 * Shows data breaches in a table, either those of one company or, without a tenantId, the open
 * ones of all companies. A click on a row opens its facts, and the row menu records that the
 * regulator was told or closes the breach. Both changes go through useSave, which reports the
 * outcome and refreshes the lists named in REFRESH. New breaches can be logged only where a
 * company is given, as the dialog needs one. One company's list starts with the newest, the common
 * one with the oldest.
 */
import { useMemo, useState } from 'react'
import { count, dateTime, day } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { RecordFacts } from '@/ui/page/RecordFacts'
import { useSave } from '@/ui/record/useSave'
import { CompanyLink } from './CompanyLink'
import { LogBreachDialog } from './LogBreachDialog'
import { type Breach, breachesOf, closeBreach, noteRegulatorTold } from './privacy'

const isGrave = ({ severity }: Breach) => ['high', 'critical'].includes(severity)
/**
 * A count of 0 and a missing one both give the dash, so 0 is never shown as a number.
 */
const affected = ({ data_subjects_affected }: Breach) =>
  data_subjects_affected ? count(data_subjects_affected) : '—'

const COMPANY: DataColumn<Breach> = {
  key: 'company',
  header: 'Company',
  // The cell below shows a link; this gives the plain name as the value of the column. It is
  // undefined for a breach without a company.
  value: ({ company }) => company?.name,
  sortable: false,
  width: 200,
  hideOnPhone: true,
  // The whole breach is spread because it carries both tenant_id and company, which the link
  // needs. The section makes the link open on the breaches.
  cell: (breach) => <CompanyLink {...breach} section="breaches" />,
}

/**
 * The columns handed in are placed after the description and before the date; the rest is the same
 * for both lists.
 */
const columnsWith = (...own: DataColumn<Breach>[]): DataColumn<Breach>[] => [
  {
    key: 'description',
    header: 'Description',
    searchable: true,
    sortable: false,
    cell: ({ description }) => <span className="truncate">{description}</span>,
  },
  ...own,
  {
    key: 'breach_date',
    header: 'Date',
    sortable: false,
    width: 120,
    hideOnPhone: true,
    cell: ({ breach_date }) => day(breach_date),
  },
  {
    key: 'severity',
    header: 'Severity',
    sortable: false,
    width: 100,
    hideOnPhone: true,
    // Urgent only while both hold: a critical breach that has been closed shows its severity
    // without the mark, and so does an open one of low severity.
    cell: (breach) => (
      <State needs={isGrave(breach) && breach.status === 'open' ? 'now' : undefined}>{breach.severity}</State>
    ),
  },
  {
    key: 'data_subjects_affected',
    header: 'Affected',
    numeric: true,
    sortable: false,
    width: 100,
    hideOnPhone: 'entirely',
    cell: affected,
  },
  {
    key: 'regulator_notified',
    header: 'Regulator',
    sortable: false,
    width: 110,
    // Depends on the notification alone. A breach that was closed without telling the regulator
    // goes on being marked as urgent here.
    cell: ({ regulator_notified }) =>
      regulator_notified ? <State>Notified</State> : <State needs="now">Pending</State>,
  },
  {
    key: 'status',
    header: 'Status',
    sortable: false,
    width: 90,
    hideOnPhone: 'entirely',
    cell: ({ status }) => <State needs={status === 'open' ? 'soon' : undefined}>{status}</State>,
  },
]

/**
 * Built once, outside the component, so the table gets the same array at each render and not a new
 * set of columns.
 */
const COLUMNS = { ofCompany: columnsWith(), ofAll: columnsWith(COMPANY) }

/** Its figures stand under the name of the requests. */
const REFRESH = ['breach_notifications', 'dsar_requests']

/** Without a company: all that is open anywhere, what is known longest first. */
export function BreachList({ tenantId }: { tenantId?: string }) {
  // Keeps one source from render to render; a new one is made only when the company changes.
  const source = useMemo(() => breachesOf(tenantId), [tenantId])
  const [isLogging, setLogging] = useState(false)
  // Holds the row as it was when clicked. A later save refreshes the table but doesn't replace
  // this copy.
  const [opened, open] = useState<Breach | null>(null)
  const telling = useSave(noteRegulatorTold, {
    success: 'Regulator notified',
    failure: 'Failed to update breach',
    refresh: REFRESH,
  })
  const closing = useSave(closeBreach, {
    success: 'Breach closed',
    failure: 'Failed to update breach',
    refresh: REFRESH,
  })
  async function close({ id, regulator_notified }: Breach) {
    // Asked first because closing is final. If the regulator has not been told, the question says
    // so, but it doesn't prevent the closing.
    const agreed = await confirm({
      title: 'Close this breach?',
      consequence: regulator_notified
        ? 'It stays on record and can’t be opened again.'
        : 'The regulator has not been notified of it. It stays on record and can’t be opened again.',
      action: 'Close breach',
    })
    // Whoever cancels leaves the breach as it is: nothing is sent.
    if (agreed) closing.mutate(id)
  }
  return (
    <>
      <DataTable
        label="Breach Notifications"
        name="breaches"
        source={source}
        columns={tenantId ? COLUMNS.ofCompany : COLUMNS.ofAll}
        defaultSort={{ key: 'created_at', direction: tenantId ? 'desc' : 'asc' }}
        searchPlaceholder="Search description…"
        toolbar={
          <p className="text-muted-foreground text-xs">
            POPIA Section 22 — notify regulator and data subjects
          </p>
        }
        actions={
          tenantId && (
            <Button size="sm" variant="destructive" onClick={() => setLogging(true)}>
              Log Breach
            </Button>
          )
        }
        empty={{ title: tenantId ? 'No breaches recorded' : 'No open breaches' }}
        onRowClick={open}
        rowMenu={(breach) => [
          !breach.regulator_notified && {
            label: 'Regulator notified',
            // Saved at once without a question, unlike closing. The entry is gone from the menu
            // once the breach counts as notified.
            onSelect: () => telling.mutate(breach.id),
          },
          breach.status === 'open' && { label: 'Close', onSelect: () => close(breach) },
        ]}
      />
      {tenantId && <LogBreachDialog tenantId={tenantId} open={isLogging} onClose={() => setLogging(false)} />}
      {opened && (
        <RecordFacts
          title="Data Breach"
          text={opened.description}
          onClose={() => open(null)}
          facts={[
            { label: 'Company', value: opened.company?.name },
            { label: 'Breach Date & Time', value: dateTime(opened.breach_date) },
            { label: 'Severity', value: opened.severity },
            { label: 'Subjects Affected', value: affected(opened) },
            { label: 'Data Types Affected', value: opened.data_types_affected?.join(', ') || '—' },
            { label: 'Regulator', value: opened.regulator_notified ? 'Notified' : 'Pending' },
            { label: 'Status', value: opened.status },
            { label: 'Logged', value: dateTime(opened.created_at) },
          ]}
        />
      )}
    </>
  )
}
