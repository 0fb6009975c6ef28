import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import type { Row } from '@/core/writes'

export type HealthScore = Row<'health_scores'>

/** What a store's score is made of, with how much each part counts. */
export const HEALTH_SCORE_COMPONENTS = [
  { key: 'pricing_compliance', label: 'Pricing Compliance', weight: '20%' },
  { key: 'recipe_compliance', label: 'Recipe Compliance', weight: '20%' },
  { key: 'stock_variance', label: 'Stock Variance', weight: '15%' },
  { key: 'refund_void_risk', label: 'Refund/Void Risk', weight: '10%' },
  { key: 'gp_consistency', label: 'GP Consistency', weight: '10%' },
  { key: 'sales_completeness', label: 'Sales Completeness', weight: '10%' },
  { key: 'cashup_compliance', label: 'Cash-Up Compliance', weight: '5%' },
  { key: 'sync_integrity', label: 'Sync Integrity', weight: '5%' },
  { key: 'wastage_control', label: 'Wastage Control', weight: '5%' },
] as const

export interface ScoredStore {
  id: string
  name: string
  code: string
  score: HealthScore | null
}

/** The newest score of each open store, those in need first. One that was never scored stands among them. */
export async function readStoreHealth(tenantId: string): Promise<ScoredStore[]> {
  const stores = await readAllPages((from, to) =>
    backendClient
      .from('branches')
      .select('id, name, code, health_scores(*)')
      .eq('customer_id', tenantId)
      .eq('is_active', true)
      .order('score_date', { referencedTable: 'health_scores', ascending: false })
      .limit(1, { referencedTable: 'health_scores' })
      .order('name')
      .order('id')
      .range(from, to),
  )
  return stores
    .map(({ health_scores: [score], ...store }) => ({ ...store, score: score ?? null }))
    .sort((one, other) => (one.score?.overall_score ?? 0) - (other.score?.overall_score ?? 0))
}

/** Each is a text, or holds one. */
export const issuesOf = ({ top_issues }: HealthScore): string[] =>
  (Array.isArray(top_issues) ? top_issues : []).flatMap((issue) => {
    const text = typeof issue === 'object' && issue && 'issue' in issue ? issue.issue : issue
    return typeof text === 'string' ? [text] : []
  })
