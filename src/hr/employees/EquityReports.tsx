import { useQuery } from '@tanstack/react-query'
import { Download } from 'lucide-react'
import { capitalised } from '@/shared/capitals'
import { downloadCsv } from '@/shared/files'
import { money } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { DataTable } from '@/ui/DataTable'
import { Section } from '@/ui/Section'
import { TabbedSections } from '@/ui/TabbedSections'
import { notify } from '@/ui/toast'
import type { HrProps } from '../hrSections'
import { usePayrollScope } from '../PayrollScopeProvider'
import { incomeCsv, incomeDifferential, profileCsv, RACE_GROUPS, workforceProfile } from './equity'
import { type Worker, workforceOf } from './workforce'

const levelText = ({ id }: { id: string }) => id.split('_').map(capitalised).join(' ')

export default function EquityReports({ tenantId, branchId }: HrProps) {
  const { label } = usePayrollScope()
  const found = useQuery(workforceOf(tenantId, branchId))
  const { data, error, refetch } = found

  const exporting = (name: string, csvOf: (workers: readonly Worker[]) => string) => (
    <Button
      size="sm"
      variant="outline"
      disabled={!data}
      onClick={() => {
        downloadCsv(`${name}_${label.replace(/\s+/g, '_')}_${sastDateString()}.csv`, csvOf(data!))
        notify.success(`${name} exported`)
      }}
    >
      <Download />
      Export CSV
    </Button>
  )
  return (
    <Section
      title="Employment Equity Reports"
      note={`From the employees of ${label}. Race, gender, position and salary have to stand in each profile.`}
    >
      <TabbedSections
        tabs={[
          {
            value: 'eea2',
            label: 'EEA2 — Workforce Profile',
            content: (
              <DataTable
                label="Workforce Profile"
                rows={data && workforceProfile(data)}
                error={error}
                onRetry={refetch}
                file={false}
                columns={[
                  { key: 'id', header: 'Occupational Level', value: levelText, sortable: false },
                  { key: 'total', header: 'Total', numeric: true, width: 80, sortable: false },
                  { key: 'disabled', header: 'Disabled', numeric: true, width: 90, sortable: false },
                  { key: 'foreign', header: 'Foreign', numeric: true, width: 90, sortable: false },
                  ...RACE_GROUPS.map((race, at) => ({
                    key: race,
                    header: capitalised(race),
                    numeric: true,
                    width: 100,
                    sortable: false,
                    value: ({ cells }: ReturnType<typeof workforceProfile>[number]) =>
                      cells[at]!.reduce((sum, people) => sum + people, 0),
                  })),
                ]}
                toolbar={exporting('EEA2', profileCsv)}
              />
            ),
          },
          {
            value: 'eea4',
            label: 'EEA4 — Income Differential',
            content: (
              <DataTable
                label="Income Differential"
                rows={data && incomeDifferential(data)}
                error={error}
                onRetry={refetch}
                file={false}
                columns={[
                  { key: 'id', header: 'Occupational Level', value: levelText, sortable: false },
                  { key: 'headcount', header: 'Headcount', numeric: true, width: 100, sortable: false },
                  ...(
                    [
                      ['total_annual', 'Total Annual'],
                      ['avg_monthly', 'Avg Monthly'],
                      ['min_monthly', 'Min Monthly'],
                      ['max_monthly', 'Max Monthly'],
                    ] as const
                  ).map(([key, header]) => ({
                    key,
                    header,
                    numeric: true,
                    sortable: false,
                    cell: (row: ReturnType<typeof incomeDifferential>[number]) => money(row[key]),
                  })),
                ]}
                toolbar={exporting('EEA4', incomeCsv)}
              />
            ),
          },
        ]}
      />
    </Section>
  )
}
