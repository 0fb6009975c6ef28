import { backendClient } from '@/core/backendClient'
import { count } from '@/shared/officeText'
import type { RowSource } from '@/ui/dataTable/backendRows'

export const AI_USAGE_WINDOWS = [
  { label: '1h', value: 1 },
  { label: '5h', value: 5 },
  { label: '24h', value: 24 },
  { label: '30d', value: 720 },
]

export const USUAL_HOURS = 720

const AI_FEATURE_LABELS: Record<string, string> = {
  'ocr-grv': 'GRV OCR (supplier invoice scan)',
  'ocr-menu': 'Menu OCR',
  'stocktake-ocr-count': 'Count sheet OCR',
  'generate-product-image': 'Product image generation',
  'ask-tillora': 'Ask Tillora assistant',
  'zippie-help': 'Zippi help bubble',
  'ai-tester': 'AI Tester',
  'academy-refresh': 'Academy articles',
  'run-bi-analysis': 'BI deep analysis',
  unknown: 'Untagged (legacy — fixed)',
}

export const featureLabel = (feature: string) => AI_FEATURE_LABELS[feature] ?? feature

export interface UsageSum {
  id: string
  calls: number
  units: number
}

export interface TenantUsage extends UsageSum {
  name: string | null
  top_feature: string
  top_units: number
  peak: string
  peak_calls: number
  peak_units: number
}

export interface AiUsage {
  since: string
  /** Of all tenants, whatever the page is narrowed to. */
  units: number
  tenants: TenantUsage[]
  features: UsageSum[]
  buckets: UsageSum[]
}

export interface Narrowed {
  tenant?: string
  feature?: string
}

export const aiUsage = (hours: number, { tenant, feature }: Narrowed) => ({
  queryKey: ['subscription_usage_logs', 'figures', hours, tenant, feature],
  async queryFn() {
    const { data } = await backendClient
      .rpc('ai_usage_figures', { _hours: hours, _tenant: tenant ?? null, _feature: feature ?? null })
      .throwOnError()
    return data as unknown as AiUsage
  },
})

/** Calls that no company pays for. */
export const NO_TENANT = 'none'
export const tenantName = ({ id, name }: Pick<TenantUsage, 'id' | 'name'>) =>
  name ?? (id === NO_TENANT ? 'System / anonymous' : id.slice(0, 8))

const DAY_HOURS = 24
export const isHourly = (hours: number) => hours <= DAY_HOURS

/** The hours and days are those of UTC, in which services bill. */
export const bucketKey = (bucket: string, hours: number) => bucket.slice(0, isHourly(hours) ? 16 : 10)

const HIGH = { hour: 20, day: 50 }
export const isHigh = (units: number, hours: number) => units > (isHourly(hours) ? HIGH.hour : HIGH.day)

export const share = (units: number, total: number) =>
  total > 0 ? `${count(Math.round((units / total) * 100))}%` : '—'

const HOUR_MS = 3_600_000

export interface AiCall {
  id: string
  occurred_at: string
  tenant_id: string | null
  tenant_name: string | null
  feature_key: string
  units: number | null
}

export interface Drill extends Narrowed {
  title: string
  calls: number
  units: number
  since: string
  bucket?: string
}

export function callsOf({ since, tenant, feature, bucket }: Drill, hours: number): RowSource<AiCall> {
  const read = () => {
    let calls = backendClient
      .from('v_ai_billing_itemized')
      .select('id, occurred_at, tenant_id, tenant_name, feature_key, units')
      .gte('occurred_at', since)
    if (tenant === NO_TENANT) calls = calls.is('tenant_id', null)
    else if (tenant) calls = calls.eq('tenant_id', tenant)
    if (feature) calls = calls.eq('feature_key', feature)
    if (bucket) {
      const start = Date.parse(`${bucket}Z`)
      const end = start + (isHourly(hours) ? 1 : DAY_HOURS) * HOUR_MS
      calls = calls
        .gte('occurred_at', new Date(start).toISOString())
        .lt('occurred_at', new Date(end).toISOString())
    }
    return calls
  }
  return read as unknown as RowSource<AiCall>
}
