import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { deleteRow } from '@/core/writes'
import { count, day } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { DateField } from '@/ui/fields/DateField'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import type { BookProps } from '../ledger/books'
import {
  type FiscalPeriod,
  fiscalPeriodSchema,
  fiscalPeriodsOf,
  saveFiscalPeriod,
  suggestFiscalPeriod,
  switchFiscalPeriod,
} from './fiscalPeriods'

const COLUMNS: DataColumn<FiscalPeriod>[] = [
  { key: 'name', header: 'Period' },
  {
    key: 'start_date',
    header: 'Start Date',
    width: 130,
    hideOnPhone: 'entirely',
    cell: ({ start_date }) => day(start_date),
  },
  { key: 'end_date', header: 'End Date', width: 130, cell: ({ end_date }) => day(end_date) },
  {
    key: 'entries',
    header: 'Entries',
    width: 100,
    numeric: true,
    hideOnPhone: 'entirely',
    cell: ({ entries }) => count(entries),
  },
  {
    key: 'is_closed',
    header: 'Status',
    width: 110,
    hideOnPhone: true,
    cell: ({ is_closed }) => <State>{is_closed ? 'Closed' : 'Open'}</State>,
  },
]

const mayClose = async ({ name, end_date }: FiscalPeriod) =>
  end_date < sastDateString() ||
  confirm({
    title: `Close ${name} before it is over?`,
    consequence: `What is sold until ${day(end_date)} is booked on the first open day after it.`,
    action: 'Close Period',
  })

const mayDelete = ({ name }: FiscalPeriod) =>
  confirm({
    title: `Delete ${name}?`,
    consequence: 'Its budgets go with it. Entries stay as they are.',
    action: 'Delete',
    destructive: true,
  })

/** The years of a book, each open or closed to postings. */
export default function FiscalPeriodsPanel({ bookId }: BookProps) {
  const [isCreating, setCreating] = useState(false)
  const { data: periods, error, refetch } = useQuery(fiscalPeriodsOf(bookId))
  const closed = periods?.filter(({ is_closed }) => is_closed).length ?? 0
  const refresh = ['fiscal_periods']
  const switchClosed = useSave(switchFiscalPeriod, {
    success: ({ is_closed }) =>
      is_closed ? 'Period closed — no further postings allowed' : 'Period reopened',
    refresh,
  })
  const remove = useSave(({ id }: FiscalPeriod) => deleteRow('fiscal_periods', id), {
    success: 'Fiscal period deleted',
    refresh,
  })
  return (
    <div className="grid grid-cols-1 gap-4">
      <StatRow>
        <StatCard label="Total Periods" value={count(periods?.length)} sub="Of this book" />
        <StatCard
          label="Open Periods"
          value={count(periods && periods.length - closed)}
          sub="Take postings"
        />
        <StatCard
          label="Closed Periods"
          value={count(periods && closed)}
          sub="Late sales go to the next open day"
        />
      </StatRow>
      <DataTable
        label="Fiscal Periods"
        named
        rows={periods}
        error={error}
        onRetry={refetch}
        columns={COLUMNS}
        defaultSort={{ key: 'start_date', direction: 'desc' }}
        rowButtons={['Close Period']}
        rowMenu={(period) => [
          {
            label: period.is_closed ? 'Reopen' : 'Close Period',
            inRow: true,
            onSelect: async () =>
              (period.is_closed || (await mayClose(period))) && switchClosed.mutate(period),
          },
          !period.is_closed && {
            label: 'Delete',
            destructive: true,
            onSelect: async () => (await mayDelete(period)) && remove.mutate(period),
          },
        ]}
        actions={
          <Button size="sm" disabled={!periods} onClick={() => setCreating(true)}>
            <Plus />
            New Period
          </Button>
        }
        empty={{ title: 'No fiscal periods defined' }}
      />
      <FormDialog open={isCreating} onClose={() => setCreating(false)}>
        <PeriodForm bookId={bookId} latest={periods?.[0]} />
      </FormDialog>
    </div>
  )
}

function PeriodForm({ bookId, latest }: { bookId: string; latest: FiscalPeriod | undefined }) {
  const [suggested] = useState(() => suggestFiscalPeriod(latest, sastDateString()))
  const form = useRecordForm({
    schema: fiscalPeriodSchema,
    record: suggested,
    save: saveFiscalPeriod(bookId),
    success: 'Fiscal period created',
    refresh: ['fiscal_periods'],
  })
  const { control } = form
  return (
    <RecordForm form={form} title="Create Fiscal Period" saveLabel="Create Period">
      <FormField control={control} name="name" label="Period Name" required>
        {(field) => <Input {...field} autoComplete="off" placeholder="FY2025/2026" />}
      </FormField>
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={control} name="start_date" label="Start Date" required>
          {(field) => <DateField {...field} />}
        </FormField>
        <FormField control={control} name="end_date" label="End Date" required>
          {(field) => <DateField {...field} />}
        </FormField>
      </div>
    </RecordForm>
  )
}
