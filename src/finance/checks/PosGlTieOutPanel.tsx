import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { Link } from 'react-router'
import { counted } from '@/shared/counted'
import { roundCents } from '@/shared/money'
import { count, day, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { useSave } from '@/ui/record/useSave'
import type { BookProps } from '../ledger/books'
import { accountPath } from '../ledger/ledgerLinks'
import { PeriodBar } from './PeriodBar'
import { isOut, postMissingSales, type TieOutDay, tieOutOf } from './tieOut'
import { usePeriod } from './usePeriod'

const total = (rows: readonly TieOutDay[], key: 'pos_total' | 'gl_revenue' | 'variance') =>
  roundCents(rows.reduce((sum, row) => sum + row[key], 0))

function columnsOf(bookId: string, account: string | null | undefined): DataColumn<TieOutDay>[] {
  return [
    {
      key: 'trading_date',
      header: 'Trading Date',
      width: 140,
      cell: ({ trading_date }) => day(trading_date),
      footer: () => 'Total',
    },
    {
      key: 'pos_total',
      header: 'POS Sales',
      numeric: true,
      width: 140,
      hideOnPhone: true,
      cell: ({ pos_total }) => money(pos_total),
      footer: (rows) => money(total(rows, 'pos_total')),
    },
    {
      key: 'gl_revenue',
      header: 'GL Revenue',
      numeric: true,
      width: 140,
      // It follows from the other two, and would be cut beside the first.
      hideOnPhone: 'entirely',
      cell: ({ gl_revenue, trading_date }) =>
        account ? (
          <Link
            to={accountPath(bookId, account, { from: trading_date, to: trading_date })}
            className="underline underline-offset-4"
          >
            {money(gl_revenue)}
          </Link>
        ) : (
          money(gl_revenue)
        ),
      footer: (rows) => money(total(rows, 'gl_revenue')),
    },
    {
      key: 'variance',
      header: 'Variance',
      numeric: true,
      width: 130,
      cell: (row) =>
        isOut(row) ? <span className="text-destructive">{money(row.variance)}</span> : money(0),
      footer: (rows) => money(total(rows, 'variance')),
    },
    {
      key: 'status',
      header: 'Status',
      width: 110,
      hideOnPhone: 'entirely',
      value: (row) => (isOut(row) ? 'Out' : 'Matched'),
      cell: (row) => (isOut(row) ? <State needs="now">Out</State> : <State>Matched</State>),
    },
    { key: 'stores', header: 'Where', hideOnPhone: true, cell: ({ stores }) => stores ?? '' },
  ]
}

/** What the tills sold, against the revenue that the books got for it. */
export function PosGlTieOutPanel({ bookId }: Pick<BookProps, 'bookId'>) {
  const period = usePeriod(7)
  const { data, error, refetch, isFetching } = useQuery(tieOutOf(bookId, period[0]))
  const [done, setDone] = useState(0)
  const out = data?.days.filter(isOut).map(({ trading_date }) => trading_date) ?? []
  const backfill = useSave(() => postMissingSales(bookId, out, setDone), {
    failure: 'Back-fill failed',
    success: ({ posted, failed }) => ({
      title: 'Back-fill complete',
      description: `${count(posted)} posted${failed ? `, ${count(failed)} skipped` : ''}.`,
    }),
    refresh: ['journal_entries', 'accounts', 'audit_logs'],
  })
  return (
    <div className="grid grid-cols-1 gap-4">
      <PeriodBar period={period} isLoading={isFetching} onRefresh={refetch}>
        {(out.length > 0 || backfill.isPending) && (
          <Button
            size="sm"
            disabled={backfill.isPending || isFetching}
            onClick={async () => {
              const agreed = await confirm({
                title: `Post what the books lack of ${counted(out.length, 'day')}?`,
                consequence:
                  'Each sale and deposit that is missing is posted once, and what the books hold otherwise is reversed and posted anew. This is safe to re-run.',
                action: 'Post',
              })
              if (agreed) backfill.mutate()
            }}
          >
            {backfill.isPending ? `Posting day ${done + 1} of ${out.length}…` : 'Back-fill Missing Sales'}
          </Button>
        )}
      </PeriodBar>
      <DataTable
        label="Daily Tie-Out"
        named
        rowsAre="day(s)"
        note="Compares POS sales (completed) against revenue posted to the General Ledger from them, both without VAT and by the day of the sale. Any variance indicates a journal that is missing or out of date."
        name="tie-out"
        rows={data?.days}
        error={error}
        onRetry={refetch}
        columns={useMemo(() => columnsOf(bookId, data?.account), [bookId, data?.account])}
        empty={{ title: 'No POS sales or GL postings in this range.' }}
      />
    </div>
  )
}
