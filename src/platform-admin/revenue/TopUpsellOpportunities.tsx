import { useQuery } from '@tanstack/react-query'
import { titled } from '@/shared/capitals'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { Section } from '@/ui/page/Section'
import { type Opportunity, topOpportunities, urgencyOf } from './upsell'

const COLUMNS: DataColumn<Opportunity>[] = [
  { key: 'client', header: 'Client', width: 200, sortable: false },
  {
    key: 'reason',
    header: 'Reason',
    width: 130,
    sortable: false,
    hideOnPhone: true,
    cell: ({ reason }) => titled(reason),
  },
  { key: 'reason_text', header: 'Why', sortable: false, hideOnPhone: true },
  {
    key: 'urgency_score',
    header: 'Urgency',
    numeric: true,
    width: 90,
    sortable: false,
    cell: ({ urgency_score }) => <State needs={urgencyOf(urgency_score).needs}>{urgency_score}/10</State>,
  },
]

/** The most urgent ones, to be looked at. They are dealt with in the upsell engine. */
export function TopUpsellOpportunities() {
  const { data, error, refetch } = useQuery(topOpportunities)
  return (
    <Section title="Upsell Opportunities">
      <DataTable
        bare
        inAddress={false}
        label="Upsell Opportunities"
        rows={data}
        error={error}
        onRetry={refetch}
        columns={COLUMNS}
        empty={{ title: 'No upsell opportunities', description: 'No client has outgrown their plan.' }}
      />
    </Section>
  )
}
