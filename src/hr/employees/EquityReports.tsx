import { useQuery } from '@tanstack/react-query'
import { Download } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { capitalised } from '@/shared/capitals'
import { money } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { cellContent } from '@/ui/dataTable/columns'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { ExportButtons } from '@/ui/dataTable/ExportButtons'
import { saveList } from '@/ui/dataTable/saveList'
import { notify } from '@/ui/layers/toast'
import { RecordFacts } from '@/ui/page/RecordFacts'
import { Section } from '@/ui/page/Section'
import { TabbedSections } from '@/ui/page/TabbedSections'
import type { HrProps } from '../hrSections'
import { usePayrollScope } from '../PayrollScopeProvider'
import { incomeCsv, incomeDifferential, profileCsv, RACE_GROUPS, workforceProfile } from './equity'
import { type Worker, workforceOf } from './workforce'

const levelText = ({ id }: { id: string }) => id.split('_').map(capitalised).join(' ')

type Profile = ReturnType<typeof workforceProfile>[number]
type Income = ReturnType<typeof incomeDifferential>[number]

const PROFILE: readonly DataColumn<Profile>[] = [
  { key: 'total', header: 'Total', numeric: true, width: 80, sortable: false },
  { key: 'disabled', header: 'Disabled', numeric: true, width: 90, sortable: false },
  { key: 'foreign', header: 'Foreign', numeric: true, width: 90, sortable: false },
  ...RACE_GROUPS.map(
    (race, at): DataColumn<Profile> => ({
      key: race,
      header: capitalised(race),
      numeric: true,
      width: 100,
      sortable: false,
      value: ({ cells }) => cells[at]!.reduce((sum, people) => sum + people, 0),
    }),
  ),
]

const AMOUNTS = {
  total_annual: 'Total Annual',
  avg_monthly: 'Avg Monthly',
  min_monthly: 'Min Monthly',
  max_monthly: 'Max Monthly',
}
const INCOME: readonly DataColumn<Income>[] = [
  { key: 'headcount', header: 'Headcount', numeric: true, width: 100, sortable: false },
  ...(Object.keys(AMOUNTS) as (keyof typeof AMOUNTS)[]).map(
    (key): DataColumn<Income> => ({
      key,
      header: AMOUNTS[key],
      numeric: true,
      sortable: false,
      cell: (row) => money(row[key]),
    }),
  ),
]

export default function EquityReports({ tenantId, branchId }: HrProps) {
  const { label } = usePayrollScope()
  const found = useQuery(workforceOf(tenantId, branchId))
  const { data } = found

  const exporting = (name: string, csvOf: (workers: readonly Worker[]) => string) => (
    <ExportButtons
      size="sm"
      disabled={!data}
      onExport={async (format) => {
        const file = `${name}_${label.replace(/\s+/g, '_')}_${sastDateString()}.csv`
        await saveList({ name: file, csv: csvOf(data!) }, format)
        notify.success(`${name} exported`)
      }}
    >
      <Download />
      Export CSV
    </ExportButtons>
  )
  return (
    <Section
      title="Employment Equity Reports"
      note={`EEA2 workforce profile and EEA4 income differential — auto-aggregated from employees in the current scope (${label}). Ensure Race, Gender, Occupational Level (by position) and Basic Salary are captured on each employee profile.`}
    >
      <TabbedSections
        tabs={[
          {
            value: 'eea2',
            label: 'EEA2 — Workforce Profile',
            content: (
              <Levels
                label="Workforce Profile"
                rows={data && workforceProfile(data)}
                found={found}
                columns={PROFILE}
                actions={exporting('EEA2', profileCsv)}
              />
            ),
          },
          {
            value: 'eea4',
            label: 'EEA4 — Income Differential',
            content: (
              <Levels
                label="Income Differential"
                rows={data && incomeDifferential(data)}
                found={found}
                columns={INCOME}
                actions={exporting('EEA4', incomeCsv)}
              />
            ),
          },
        ]}
      />
    </Section>
  )
}

interface LevelsProps<Row> {
  label: string
  rows: Row[] | undefined
  found: { error: unknown; refetch: () => unknown }
  /** Of figures. A phone has room for the first; a tap on the row shows the others. */
  columns: readonly DataColumn<Row>[]
  actions: ReactNode
}

function Levels<Row extends { id: string }>({ label, rows, found, columns, actions }: LevelsProps<Row>) {
  const [opened, open] = useState<Row | null>(null)
  const facts = (row: Row) =>
    columns.map((column) => ({ label: column.header, value: cellContent(column, row) }))
  return (
    <>
      <DataTable
        label={label}
        rows={rows}
        error={found.error}
        onRetry={found.refetch}
        file={false}
        columns={[
          { key: 'level', header: 'Occupational Level', value: levelText, sortable: false },
          ...columns.map((column, at) =>
            at === 0 ? column : { ...column, hideOnPhone: 'entirely' as const },
          ),
        ]}
        onRowClick={open}
        actions={actions}
      />
      {opened && <RecordFacts title={levelText(opened)} facts={facts(opened)} onClose={() => open(null)} />}
    </>
  )
}
