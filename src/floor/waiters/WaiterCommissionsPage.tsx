import { useQuery } from '@tanstack/react-query'
import { Lock } from 'lucide-react'
import { useMemo, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { isManagerRole } from '@/frame/permissions/useMayManage'
import { NoticeCard } from '@/frame/tabs/NoticeCard'
import { dateTime, day, figure, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { RecordFacts } from '@/ui/page/RecordFacts'
import { useSave } from '@/ui/record/useSave'
import { TABLET, useMediaQuery } from '@/ui/useMediaQuery'
import { type Commission, commissionsOf, payOut, pendingPayout, totalOf } from './commissions'

/** What waiters have earned beside their wages, and whether they have got it. */
export default function WaiterCommissionsPage() {
  const { branchId = '' } = usePortalContext().context
  const { userRole } = useAuth()
  const { data: rows, error, refetch } = useQuery(commissionsOf(branchId))
  const { mutate, isPending, variables } = useSave(payOut, {
    success: 'Commission marked as paid',
    refresh: ['waiter_commissions', 'journal_entries', 'accounts'],
  })
  const paying = isPending ? variables.id : null
  const [openedId, open] = useState<string | null>(null)
  const opened = rows?.find(({ id }) => id === openedId)
  const isNarrow = useMediaQuery(TABLET)
  const columns = useMemo(
    (): DataColumn<Commission>[] => [
      // The button must be in sight: it also says what is pending.
      ...COLUMNS.filter(({ key }) => !isNarrow || !BEHIND_THE_TOTAL.includes(key)),
      {
        key: 'pay',
        header: '',
        width: 110,
        sortable: false,
        csv: false,
        cell: (row) =>
          row.status === 'pending' && (
            <Button size="sm" variant="outline" disabled={paying !== null} onClick={() => mutate(row)}>
              {paying === row.id ? 'Paying...' : 'Pay Out'}
            </Button>
          ),
      },
    ],
    [mutate, paying, isNarrow],
  )
  if (userRole && !isManagerRole(userRole)) {
    return (
      <NoticeCard
        icon={Lock}
        title="Managers see what waiters are paid"
        text="Ask your manager what you need to know."
      />
    )
  }
  const pending = pendingPayout(rows ?? [])
  return (
    <>
      <DataTable
        title="Waiter Commissions"
        rows={rows}
        error={error}
        onRetry={refetch}
        columns={columns}
        onRowClick={({ id }) => open(id)}
        toolbar={pending > 0 && <State needs="soon">{`${money(pending)} pending payout`}</State>}
        searchPlaceholder="Search waiters"
        empty={{ title: 'No commission records yet' }}
      />
      {opened && <CommissionDetails commission={opened} onClose={() => open(null)} />}
    </>
  )
}

/** How a total has come about, which tablets and phones have no room for, and when it was paid. */
function CommissionDetails({ commission, onClose }: { commission: Commission; onClose: () => void }) {
  const { waiter, total_sales, commission_rate, commission_amount, tips_collected, status, paid_at } =
    commission
  return (
    <RecordFacts
      title={waiter?.full_name || 'Unknown'}
      onClose={onClose}
      facts={[
        { label: 'Period', value: periodText(commission) },
        { label: 'Sales', value: money(total_sales) },
        { label: 'Rate', value: `${figure(commission_rate)}%` },
        { label: 'Commission', value: money(commission_amount) },
        { label: 'Tips', value: money(tips_collected) },
        { label: 'Total', value: <strong>{money(totalOf(commission))}</strong> },
        { label: 'Status', value: status },
        { label: 'Paid', value: dateTime(paid_at) },
      ]}
    />
  )
}

/** 17 Dec → 30 Dec 2026 */
function periodText({ period_start: start, period_end: end }: Commission): string {
  const isOneYear = start.slice(0, 4) === end.slice(0, 4)
  return `${isOneYear ? day(start).slice(0, -' 2026'.length) : day(start)} → ${day(end)}`
}

const rand = (
  key: 'total_sales' | 'commission_amount' | 'tips_collected',
  header: string,
  width: number,
): DataColumn<Commission> => ({ key, header, numeric: true, width, cell: (row) => money(row[key]) })

/** What a tablet has no room for. */
const BEHIND_THE_TOTAL = ['total_sales', 'commission_rate', 'status']

const COLUMNS: readonly DataColumn<Commission>[] = [
  {
    key: 'waiter',
    header: 'Waiter',
    searchable: true,
    value: ({ waiter }) => waiter?.full_name || 'Unknown',
  },
  {
    key: 'period_end',
    header: 'Period',
    width: 190,
    hideOnPhone: true,
    cell: periodText,
  },
  { ...rand('total_sales', 'Sales', 105), hideOnPhone: 'entirely' },
  {
    key: 'commission_rate',
    header: 'Rate',
    numeric: true,
    width: 70,
    hideOnPhone: 'entirely',
    cell: ({ commission_rate }) => `${figure(commission_rate)}%`,
  },
  { ...rand('commission_amount', 'Commission', 115), hideOnPhone: 'entirely' },
  { ...rand('tips_collected', 'Tips', 95), hideOnPhone: 'entirely' },
  {
    key: 'total',
    header: 'Total',
    numeric: true,
    width: 105,
    value: totalOf,
    cell: (row) => <span className="font-semibold">{money(totalOf(row))}</span>,
  },
  {
    key: 'status',
    header: 'Status',
    width: 100,
    // The button says it there.
    hideOnPhone: 'entirely',
    cell: ({ status }) => <State needs={status === 'pending' ? 'soon' : undefined}>{status}</State>,
  },
]
