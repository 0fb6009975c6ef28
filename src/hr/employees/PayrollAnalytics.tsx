import { useQuery } from '@tanstack/react-query'
import { count, money } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Skeleton } from '@/ui/page/Skeleton'
import { TabbedSections } from '@/ui/page/TabbedSections'
import type { HrProps } from '../hrSections'
import { payrollFigures } from './analytics'
import { departmentsOf } from './structure'
import { workforceOf } from './workforce'

interface Group {
  id: string
  headcount: number
  total: number
}

const columns = (header: string, total: string): DataColumn<Group>[] => [
  { key: 'id', header },
  { key: 'headcount', header: 'Headcount', width: 105, numeric: true },
  { key: 'total', header: total, width: 130, numeric: true, cell: (row) => money(row.total) },
]

/** What the people who are at work cost, and how they are spread. */
export default function PayrollAnalytics({ tenantId, branchId }: HrProps) {
  const workforce = useQuery(workforceOf(tenantId, branchId))
  const departments = useQuery(departmentsOf(tenantId))
  const error = workforce.error ?? departments.error
  if (error) {
    return (
      <LoadError
        what="The figures"
        error={error}
        onRetry={() => Promise.all([workforce.refetch(), departments.refetch()])}
      />
    )
  }
  if (!workforce.data || !departments.data) return <Skeleton className="h-96" />
  const figures = payrollFigures(workforce.data, departments.data)
  return (
    <div className="grid grid-cols-1 gap-4">
      <PageHeader
        embedded
        accent="none"
        title="Payroll Analytics"
        subtitle="Live workforce metrics for the active scope."
      />
      <StatRow>
        <StatCard
          label="Active Headcount"
          value={count(figures.headcount)}
          sub={`Of ${count(workforce.data.length)} employed`}
        />
        <StatCard
          label="Monthly Salary Bill"
          value={money(figures.monthlyBill)}
          sub="Basic salaries, without hourly pay"
        />
        <StatCard label="Annual CTC" value={money(figures.annualCost)} sub="Twelve months of it" />
        <StatCard
          label="Leave Liability"
          value={money(figures.leaveLiability)}
          sub={`${figures.leaveDays.toFixed(1)} days`}
        />
      </StatRow>
      <TabbedSections
        tabs={[
          {
            value: 'dept',
            label: 'By Department',
            content: (
              <DataTable
                label="By Department"
                rows={figures.departments}
                columns={columns('Department', 'Monthly CTC')}
                empty={{ title: 'No active employees' }}
              />
            ),
          },
          {
            value: 'band',
            label: 'Salary Bands',
            content: (
              <DataTable label="Salary Bands" rows={figures.bands} columns={columns('Band', 'Total')} />
            ),
          },
          {
            value: 'tenure',
            label: 'Tenure',
            content: (
              <DataTable
                label="Tenure"
                rows={figures.tenures}
                columns={[
                  { key: 'id', header: 'Tenure' },
                  { key: 'headcount', header: 'Headcount', numeric: true },
                ]}
              />
            ),
          },
        ]}
      />
    </div>
  )
}
