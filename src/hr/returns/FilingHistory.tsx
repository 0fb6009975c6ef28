import { useQuery } from '@tanstack/react-query'
import { capitalised } from '@/shared/capitals'
import { money } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import { payPeriod } from '../payPeriod'
import { type Filing, filingsOf, isSubmitted, turnFiling } from './filings'

const amount = (key: string, header: string, read: (filing: Filing) => number): DataColumn<Filing> => ({
  key,
  header,
  width: 120,
  numeric: true,
  hideOnPhone: 'entirely',
  value: read,
  cell: (filing) => money(read(filing)),
})

const COLUMNS: DataColumn<Filing>[] = [
  {
    key: 'period_end',
    header: 'Period',
    width: 190,
    cell: payPeriod,
  },
  { key: 'filing_type', header: 'Type', width: 100, hideOnPhone: true },
  amount('paye_total', 'PAYE', ({ paye_total }) => paye_total),
  amount(
    'uif',
    'UIF',
    ({ uif_employee_total, uif_employer_total }) => uif_employee_total + uif_employer_total,
  ),
  amount('sdl_total', 'SDL', ({ sdl_total }) => sdl_total),
  amount('eti_total', 'ETI', ({ eti_total }) => eti_total),
  {
    key: 'total_payable',
    header: 'Payable',
    width: 130,
    numeric: true,
    cell: ({ total_payable }) => <strong className="font-semibold">{money(total_payable)}</strong>,
  },
  {
    key: 'status',
    header: 'Status',
    width: 120,
    hideOnPhone: true,
    cell: (filing) => (isSubmitted(filing) ? 'Submitted' : <State>{capitalised(filing.status)}</State>),
  },
]

export function FilingHistory({ tenantId }: { tenantId: string }) {
  const { data: filings, error, refetch } = useQuery(filingsOf(tenantId))
  const turning = useSave(turnFiling, {
    success: ({ status }) => (status === 'submitted' ? 'Marked as submitted' : 'Opened again'),
    refresh: ['hr_statutory_filings'],
  })
  return (
    <Section
      title="Filing History"
      note="Nothing is sent to SARS from here. Mark what you have handed in: the pay behind it can’t be cancelled then."
    >
      <DataTable
        label="Filing History"
        name="filings"
        rows={filings}
        error={error}
        onRetry={refetch}
        columns={COLUMNS}
        defaultSort={{ key: 'period_end', direction: 'desc' }}
        rowMenu={(filing) => [
          {
            label: isSubmitted(filing) ? 'Open Again' : 'Mark as Submitted',
            onSelect: () => turning.mutate(filing),
          },
        ]}
        empty={{ title: 'No filings yet', description: 'Save a month’s EMP201 as a draft first.' }}
      />
    </Section>
  )
}
