import { backendClient } from '@/core/backendClient'
import { type CsvCell, toCsv } from '@/shared/csv'
import type { RowSource } from '@/ui/dataTable/backendRows'

interface Spend {
  id: string
  calls: number
  units: number
}

export interface FeatureSpend extends Spend {
  /** Null where no call of it counts. */
  last_seen: string | null
}

export interface TenantSpend extends Spend {
  name: string
  top_feature: string | null
  top_units: number | null
}

interface AiBilling {
  since: string
  calls: number
  billed_units: number
  features: FeatureSpend[]
  tenants: TenantSpend[]
}

export const AI_BILLING_LOOKBACK_DAYS = 90

export const aiBilling = {
  queryKey: ['v_ai_billing_itemized', 'figures'],
  async queryFn() {
    const { data } = await backendClient.rpc('ai_billing_figures').throwOnError()
    return data as unknown as AiBilling
  },
}

export interface BilledCall {
  id: string
  source: string | null
  occurred_at: string
  feature: string | null
  feature_key: string
  status: string | null
  tenant_id: string | null
  tenant_name: string | null
  user_id: string | null
  user_email: string | null
  user_name: string | null
  user_words: string | null
  caller_ip: string | null
  units: number | null
  metadata: object | null
  metadata_text: string | null
}

export function billedCalls(since: string): RowSource<BilledCall> {
  const read = () => backendClient.from('v_ai_billing_itemized').select().gte('occurred_at', since)
  return read as unknown as RowSource<BilledCall>
}

const FILE_COLUMNS = [
  'occurred_at',
  'feature',
  'status',
  'source',
  'tenant_id',
  'tenant_name',
  'user_id',
  'user_email',
  'user_name',
  'caller_ip',
  'units',
  'metadata',
] as const

const cellsOf = (call: BilledCall): CsvCell[] => [
  call.occurred_at,
  call.feature ?? '',
  call.status,
  call.source,
  call.tenant_id ?? '',
  call.tenant_name ?? '',
  call.user_id ?? '',
  call.user_email ?? '',
  call.user_name ?? '',
  call.caller_ip ?? '',
  call.units ?? 1,
  call.metadata && JSON.stringify(call.metadata),
]

/** For other programs: what isn't known is nothing at all, and all else stands in quotes. */
export function aiBillingFile(calls: readonly BilledCall[]) {
  const lines = calls.map((call) => {
    const cells = cellsOf(call)
    return toCsv([cells], { byteOrderMark: false, quotes: cells.map((cell) => cell !== null) })
  })
  return {
    name: `ai-itemized-billing-${new Date().toISOString().slice(0, 10)}.csv`,
    csv: [FILE_COLUMNS.join(), ...lines].join('\n'),
  }
}
