import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import type { MonthProps } from './Emp201Panel'
import { monthSumsOf, saveIncentives } from './filings'
import { assessMonth, type EtiRow } from './incentive'
import { MonthBar } from './MonthBar'
import { lastDayOf } from './months'

type Row = EtiRow & { id: string }

const totalOf = (rows: readonly Row[]) => rows.reduce((sum, { amount }) => sum + amount, 0)

const COLUMNS: DataColumn<Row>[] = [
  {
    key: 'employee',
    header: 'Employee',
    value: ({ person }) => `${person.employee_number} — ${person.first_name} ${person.last_name}`,
    searchable: true,
  },
  {
    key: 'remuneration',
    header: 'Remuneration',
    width: 140,
    numeric: true,
    hideOnPhone: true,
    cell: ({ remuneration }) => money(remuneration),
  },
  {
    key: 'year',
    header: 'Year',
    width: 80,
    numeric: true,
    hideOnPhone: 'entirely',
    cell: ({ year }) => year ?? '-',
  },
  {
    key: 'qualifies',
    header: 'Qualifies',
    width: 110,
    hideOnPhone: 'entirely',
    value: ({ qualifies }) => (qualifies ? 'Yes' : 'No'),
    cell: ({ qualifies }) => (qualifies ? 'Yes' : <State>No</State>),
  },
  { key: 'amount', header: 'ETI', width: 120, numeric: true, cell: ({ amount }) => money(amount) },
  { key: 'reasonCode', header: 'Reason', width: 230, hideOnPhone: true },
]

export function IncentivePanel({ tenantId, month, onMonth }: MonthProps) {
  const { data: people, error, isFetching, refetch } = useQuery(monthSumsOf(tenantId, month))
  const rows = useMemo(
    () =>
      people &&
      assessMonth(people, lastDayOf(month)).map((row): Row => ({ ...row, id: row.person.employee_id })),
    [people, month],
  )
  const saving = useSave((shown: readonly Row[]) => saveIncentives(tenantId, month, shown), {
    success: (count) => `Persisted ${count} ETI calculations`,
    refresh: ['emp201'],
  })
  return (
    <Section
      title="ETI — Employment Tax Incentive"
      note="What the state leaves the company of its PAYE for young people in their first two years."
    >
      <div className="grid grid-cols-1 gap-4">
        <MonthBar month={month} onMonth={onMonth} action="Calculate" isBusy={isFetching} onAction={refetch}>
          {rows && rows.length > 0 && (
            <>
              <Button disabled={isFetching || saving.isPending} onClick={() => saving.mutate(rows)}>
                {saving.isPending ? 'Saving...' : 'Save'}
              </Button>
              <p className="ml-auto flex min-h-control items-center gap-1">
                Total ETI: <strong className="font-semibold tabular-nums">{money(totalOf(rows))}</strong>
              </p>
            </>
          )}
        </MonthBar>
        <DataTable
          label={`ETI ${month}`}
          name="eti"
          rows={rows}
          error={error}
          onRetry={refetch}
          columns={COLUMNS}
          defaultSort={{ key: 'amount', direction: 'desc' }}
          filters={[{ key: 'qualifies', label: 'Qualifies', kind: 'choice' }]}
          empty={{ title: 'No employees yet' }}
        />
      </div>
    </Section>
  )
}
