import { backendClient } from '@/core/backendClient'
import { toCsv } from '@/shared/csv'
import { formatMoney, roundCents } from '@/shared/money'
import type { ReportPrintSpec } from './reportHtml'

/** What is owed on one invoice, or below zero what lies on an account or was credited without an invoice. */
export interface ArAgingRow {
  customer_id: string | null
  customer_name: string | null
  bucket: string
  balance: number
  total_amount: number
  amount_paid: number
  credits_applied: number
  days_overdue: number
}

export const AGE_BUCKETS = [
  { key: 'current', label: 'Current', column: 'Current' },
  { key: 'days30', label: '1-30 days', column: '1-30' },
  { key: 'days60', label: '31-60 days', column: '31-60' },
  { key: 'days90', label: '61-90 days', column: '61-90' },
  { key: 'days120', label: '90+ days', column: '90+' },
] as const

export type AgeBucket = (typeof AGE_BUCKETS)[number]['key']
export type BucketSums = Record<AgeBucket | 'total', number>

/** Stands for a client where an invoice names none. */
export const UNALLOCATED = '__unallocated__'

export type AgingClientTotals = BucketSums & { customer_id: string; customer_name: string }

export async function fetchArAging(
  tenantId: string,
  { branchId, asOf }: { branchId?: string | null; asOf: string },
): Promise<ArAgingRow[]> {
  const { data } = await backendClient
    .rpc('get_ar_aging', { p_tenant_id: tenantId, p_branch_id: branchId ?? null, p_as_of: asOf })
    .throwOnError()
  const rows = (data ?? []) as unknown as ArAgingRow[]
  return rows.map((row) => ({
    ...row,
    total_amount: Number(row.total_amount ?? 0),
    amount_paid: Number(row.amount_paid ?? 0),
    credits_applied: Number(row.credits_applied ?? 0),
    balance: Number(row.balance ?? 0),
    days_overdue: Number(row.days_overdue ?? 0),
  }))
}

const noSums = (): BucketSums => ({ current: 0, days30: 0, days60: 0, days90: 0, days120: 0, total: 0 })

function add(sums: BucketSums, { bucket, balance }: ArAgingRow): void {
  if (AGE_BUCKETS.some(({ key }) => key === bucket)) {
    const known = bucket as AgeBucket
    sums[known] = roundCents(sums[known] + balance)
  }
  sums.total = roundCents(sums.total + balance)
}

export function sumAgingBuckets(rows: readonly ArAgingRow[]): BucketSums {
  const sums = noSums()
  for (const row of rows) add(sums, row)
  return sums
}

/** Whoever owes most comes first. */
export function groupAgingByClient(rows: readonly ArAgingRow[]): AgingClientTotals[] {
  const clients = new Map<string, AgingClientTotals>()
  for (const row of rows) {
    const key = row.customer_id ?? UNALLOCATED
    const client = clients.get(key) ?? {
      ...noSums(),
      customer_id: key,
      customer_name: row.customer_name ?? 'Unallocated',
    }
    clients.set(key, client)
    add(client, row)
  }
  return [...clients.values()].sort((one, other) => other.total - one.total)
}

const FIGURES = [...AGE_BUCKETS.map(({ key }) => key), 'total'] as const

export function agingCsv(clients: readonly AgingClientTotals[], sums: BucketSums): string {
  const line = (name: string, amounts: BucketSums) => [name, ...FIGURES.map((key) => amounts[key].toFixed(2))]
  return toCsv(
    [
      ['Client', ...AGE_BUCKETS.map(({ column }) => column), 'Total'],
      ...clients.map((client) => line(client.customer_name, client)),
      line('TOTAL', sums),
    ],
    { quotes: true },
  )
}

export const formatAgingAmount = (amount: number) => formatMoney(roundCents(amount), { grouped: true })

export function agingReport(
  clients: readonly AgingClientTotals[],
  sums: BucketSums,
  { asOf, organisation }: { asOf: string; organisation?: string },
): ReportPrintSpec {
  const cells = (name: string, amounts: BucketSums) => [
    name,
    ...FIGURES.map((key) => formatAgingAmount(amounts[key])),
  ]
  const figures = [...AGE_BUCKETS.map(({ column }) => column), 'Total']
  return {
    title: 'Aged Receivables',
    subtitle: 'Outstanding customer balances by age',
    organisation,
    periodTo: asOf,
    summary: [
      ...AGE_BUCKETS.map(({ key, label }) => ({
        label,
        value: formatAgingAmount(sums[key]),
        tone: key === 'days90' || key === 'days120' ? ('negative' as const) : undefined,
      })),
      { label: 'Total', value: formatAgingAmount(sums.total) },
    ],
    columns: [
      { label: 'Client' },
      ...figures.map((label) => ({ label, align: 'right' as const, numeric: true })),
    ],
    rows: clients.length
      ? [
          ...clients.map((client) => ({
            cells: cells(client.customer_name, client),
            tone: client.days120 > 0 ? ('negative' as const) : undefined,
          })),
          { cells: cells('TOTAL', sums) },
        ]
      : [],
    emptyMessage: 'No outstanding balances at this date.',
    notes: [
      'Balance per invoice = invoice total less payments received less credit notes allocated to that invoice.',
      'Unapplied credit notes reduce the client total and are shown as negative amounts.',
      'Ageing is measured from the invoice due date (or invoice date where no terms are set).',
    ],
  }
}
