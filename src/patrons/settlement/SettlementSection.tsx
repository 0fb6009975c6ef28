import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { PageSkeleton } from '@/core/routes/PageSkeleton'
import { usePeriod } from '@/finance/checks/usePeriod'
import { PeriodPresetPicker } from '@/frame/output/PeriodPresetPicker'
import { counted } from '@/shared/counted'
import { count, day, money } from '@/shared/officeText'
import { endOfTradingDayIso, startOfTradingDayIso } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { readForUser } from '@/ui/dataTable/readForUser'
import { narrowedTo, readServedRows } from '@/ui/dataTable/servedRows'
import { useNarrowing } from '@/ui/dataTable/tableView'
import { Select } from '@/ui/fields/Select'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { useSave } from '@/ui/record/useSave'
import { centreKey, centreList, invokeAppOperations } from '../app/appOperations'
import type { CentreProps } from '../app/centreSections'
import { FeeCard } from './FeeCard'
import { LINE_FILTERS, Redeemers, RedemptionLines } from './Redemptions'
import {
  type Settlement,
  type SettlementFile,
  saveSettlementExcel,
  saveSettlementPdf,
} from './settlementFiles'

type Store = Settlement['branches'][number] & { id: string }

const paid = (amount: number, payments: number) => (
  <>
    {money(amount)} <span className="text-muted-foreground">({count(payments)})</span>
  </>
)

const STORES: DataColumn<Store>[] = [
  { key: 'branch_name', header: 'Store' },
  {
    key: 'wallet_amount',
    header: 'Wallet redeemed',
    numeric: true,
    width: 150,
    hideOnPhone: true,
    cell: (store) => paid(store.wallet_amount, store.wallet_count),
  },
  {
    key: 'order_amount',
    header: 'Prepaid app orders',
    numeric: true,
    width: 160,
    hideOnPhone: true,
    cell: (store) => paid(store.order_amount, store.order_count),
  },
  {
    key: 'gross',
    header: 'Gross',
    numeric: true,
    width: 110,
    hideOnPhone: true,
    cell: ({ gross }) => money(gross),
  },
  {
    key: 'fee_total',
    header: 'Fees',
    numeric: true,
    width: 90,
    hideOnPhone: true,
    cell: ({ fee_total }) => <span className="text-destructive">{money(-fee_total)}</span>,
  },
  {
    key: 'net_payable',
    header: 'Net payable',
    numeric: true,
    width: 115,
    cell: ({ net_payable }) => <strong>{money(net_payable)}</strong>,
  },
  {
    key: 'branch_email',
    header: 'Statement email',
    width: 190,
    hideOnPhone: true,
    cell: ({ branch_email }) => branch_email || <State needs="soon">No email set</State>,
  },
]

/** What members have spent at stores of the money that head office holds, and what it owes them for it. */
export default function SettlementSection({ customerId, overview }: CentreProps) {
  const [{ from, to }, choose] = usePeriod(29)
  const [branchId, setBranchId] = useState('')
  const period = {
    from: startOfTradingDayIso(from),
    to: endOfTradingDayIso(to),
    branchId: branchId || null,
  }
  const { data, error, isPlaceholderData, refetch } = useQuery({
    queryKey: centreKey('settlement', customerId, period),
    queryFn: () => invokeAppOperations('settlement', customerId, period),
    placeholderData: keepPreviousData,
  })
  if (error) return <LoadError what="The settlement" error={error} onRetry={refetch} />
  if (!data) return <PageSkeleton />
  const { totals, settings, allBranches } = data
  const stores = data.branches.map((store) => ({ ...store, id: store.branch_id ?? 'deleted' }))
  return (
    <div className="grid grid-cols-1 gap-4">
      <div className="flex flex-wrap items-center gap-2">
        <PeriodPresetPicker compact from={from} to={to} onChange={choose} />
        <Select
          aria-label="Store"
          className="h-control-sm w-52"
          options={[
            { value: '', label: 'All stores' },
            ...allBranches.map(({ id, name }) => ({ value: id, label: name })),
          ]}
          value={branchId}
          onValueChange={setBranchId}
        />
      </div>
      <StatRow>
        <StatCard
          label="Gross redeemed"
          value={money(totals.gross)}
          sub={counted(totals.transactions, 'transaction')}
        />
        <StatCard
          label="Wallet vs app orders"
          value={`${money(totals.wallet_amount)} / ${money(totals.order_amount)}`}
          sub="Pay with APP · prepaid orders"
        />
        <StatCard
          label="HQ fees deducted"
          value={money(totals.fee_total)}
          sub={`${settings.fee_percent}% + ${money(settings.fee_fixed)} per txn`}
        />
        <StatCard
          label="Net payable to stores"
          value={money(totals.net_payable)}
          sub={`${counted(totals.patrons, 'member')} redeemed`}
        />
      </StatRow>
      {overview.mayAsk.includes('send_settlement_statements') && (
        <FeeCard
          customerId={customerId}
          settings={settings}
          readOnly={!overview.mayAsk.includes('save_settlement_settings')}
          action={
            <StatementMails
              customerId={customerId}
              period={period}
              days={{ from, to }}
              disabled={stores.length === 0 || isPlaceholderData}
            />
          }
        />
      )}
      <Section
        title="Settlement by store"
        note="Who redeemed what, at which store, and what the store gets paid after fees."
      >
        <DataTable
          label="Settlement by store"
          name="stores"
          rows={stores}
          columns={STORES}
          toolbar={
            <Exports
              customerId={customerId}
              period={period}
              file={{ from, to, settlement: data }}
              isWaiting={isPlaceholderData}
            />
          }
          empty={{ title: 'No redemptions in this period.' }}
        />
      </Section>
      <TabbedSections
        tabs={[
          {
            value: 'lines',
            label: `Transaction detail (${count(totals.transactions)})`,
            content: <RedemptionLines customerId={customerId} period={period} />,
          },
          {
            value: 'members',
            label: 'Who redeemed',
            content: <Redeemers customerId={customerId} period={period} />,
          },
        ]}
      />
    </div>
  )
}

interface Span {
  from: string
  to: string
}

interface StatementMailsProps {
  customerId: string
  period: Span & { branchId: string | null }
  /** The same period in days. */
  days: Span
  disabled: boolean
}

function StatementMails({ customerId, period, days, disabled }: StatementMailsProps) {
  const sending = useSave(() => invokeAppOperations('send_settlement_statements', customerId, period), {
    failure: 'Could not send statements',
    onSaved({ sent }) {
      const failed = sent.filter(({ ok }) => !ok)
      const text = `Statements sent to ${counted(sent.length - failed.length, 'recipient')}`
      if (failed.length === 0) return notify.success(text)
      return notify.error(text, {
        description: `${failed.length} could not be sent — check store email addresses: ${failed.map(({ name }) => name).join(', ')}.`,
      })
    },
  })

  async function send() {
    const isAgreed = await confirm({
      title: 'Email statements for this period?',
      consequence: `Each store gets its own, of ${day(days.from)} to ${day(days.to)}.`,
      action: 'Send',
    })
    if (isAgreed) sending.mutate()
  }

  return (
    <Button variant="outline" disabled={disabled || sending.isPending} onClick={send}>
      Email statements for this period
    </Button>
  )
}

interface ExportsProps {
  customerId: string
  period: Span & { branchId: string | null }
  file: Omit<SettlementFile, 'lines'>
  /** The figures are still those of another period or store. */
  isWaiting: boolean
}

function Exports({ customerId, period, file, isWaiting }: ExportsProps) {
  const narrowed = narrowedTo(LINE_FILTERS, useNarrowing('lines'))
  const saving = useSave(
    async (save: (file: SettlementFile) => Promise<void>) => {
      const { read } = centreList('settlement_lines', customerId, ({ lines }) => lines, period)
      const sort = { key: 'occurred_at', direction: 'desc' } as const
      const lines = await readForUser(
        {
          count: undefined,
          readAll: (onProgress, signal) =>
            readServedRows(read, { ...narrowed, sort }, { onProgress, signal }),
        },
        'Redemptions',
      )
      if (lines) await save({ ...file, lines })
    },
    { failure: 'The file could not be made' },
  )
  const isIdle = file.settlement.branches.length > 0 && !isWaiting

  return (
    <div className="flex flex-wrap gap-2 print:hidden">
      <Button
        size="sm"
        variant="outline"
        disabled={!isIdle || saving.isPending}
        onClick={() => saving.mutate(saveSettlementExcel)}
      >
        Export Excel
      </Button>
      <Button
        size="sm"
        variant="outline"
        disabled={!isIdle || saving.isPending}
        onClick={() => saving.mutate(saveSettlementPdf)}
      >
        Export PDF
      </Button>
    </div>
  )
}
