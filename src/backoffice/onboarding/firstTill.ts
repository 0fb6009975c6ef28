/*
 * Gathers in one parallel round which till to open, whether the user has a code and whether the
 * company has products. If one read rejects, the whole call does.
 */
import { backendClient } from '@/core/backendClient'
import { readTerminals } from '../terminals/terminals'

/** What somebody needs who will stand at his company's first till in a moment. */
export async function readFirstTill(tenantId: string, userId: string) {
  const [terminals, { data: profile }, { count: products }] = await Promise.all([
    readTerminals({ tenantId }),
    backendClient.from('profiles').select('waiter_code').eq('id', userId).single().throwOnError(),
    backendClient
      .from('products')
      .select('id', { count: 'exact', head: true })
      .eq('customer_id', tenantId)
      .throwOnError(),
  ])
  // The terminal is the last active one of kind pos, or undefined without one. A waiter_code of
  // blanks counts as no code.
  return {
    terminal: terminals.findLast(({ is_active, kind }) => is_active && kind === 'pos'),
    hasCode: Boolean(profile.waiter_code?.trim()),
    hasProducts: Boolean(products),
  }
}
