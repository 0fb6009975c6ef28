import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'

interface UsageLabel {
  label: string
  kind: 'essential' | 'optional'
  note?: string
}

export const AI_FEATURE_USAGE_LABELS: Record<string, UsageLabel> = {
  'ocr-grv': {
    label: 'GRV OCR (supplier invoice scan)',
    kind: 'essential',
    note: 'AI required for image OCR',
  },
  'ocr-menu': { label: 'Menu OCR (menu import)', kind: 'essential', note: 'AI required for image OCR' },
  'stocktake-ocr-count': {
    label: 'Count sheet OCR',
    kind: 'essential',
    note: 'AI required for image OCR',
  },
  'generate-product-image': {
    label: 'Product image generation',
    kind: 'optional',
    note: 'On-demand only',
  },
  'ask-tillora': { label: 'Ask Tillora assistant', kind: 'essential' },
  'zippie-help': { label: 'Zippi help bubble', kind: 'essential' },
  'run-bi-analysis': {
    label: 'BI deep analysis',
    kind: 'optional',
    note: 'Quick Scan (free) covers most cases',
  },
  unknown: { label: 'Untagged (legacy calls)', kind: 'optional', note: 'Pre-tracking calls' },
}

export const usageLabelOf = (feature: string): UsageLabel =>
  AI_FEATURE_USAGE_LABELS[feature] ?? { label: feature, kind: 'optional' }

/** The last 30 days, one row for each company and feature. Without a company they are all that the reader may see. */
export const readAiUsage = (tenantId?: string) =>
  readAllPages((from, to) =>
    backendClient.rpc('ai_usage', tenantId ? { _tenant_id: tenantId } : {}).range(from, to),
  )

export type AiUsage = Awaited<ReturnType<typeof readAiUsage>>[number]

export const unitsOf = (rows: readonly { units: number }[]): number =>
  rows.reduce((sum, { units }) => sum + units, 0)

export const shareText = (units: number, total: number): string =>
  total > 0 ? `${Math.round((units / total) * 100)}%` : '—'

const byUnits = (one: { units: number }, other: { units: number }) => other.units - one.units

/** The busiest companies first, each with the feature that it uses most. */
export function usageByTenant(rows: readonly AiUsage[]) {
  const tenants = new Map<string, AiUsage[]>()
  for (const row of rows) tenants.set(row.tenant_id, [...(tenants.get(row.tenant_id) ?? []), row])
  return [...tenants]
    .map(([id, ofTenant]) => {
      const top = ofTenant.toSorted(byUnits)[0]!
      return {
        id: id ?? 'none',
        name: top.tenant_name || id?.slice(0, 8) || 'No company',
        calls: ofTenant.reduce((sum, { calls }) => sum + calls, 0),
        units: unitsOf(ofTenant),
        topFeature: `${top.feature} (${top.units})`,
      }
    })
    .sort(byUnits)
}
