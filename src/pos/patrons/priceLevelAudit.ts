import { backendClient } from '@/core/backendClient'

interface PriceLevelAudit {
  customerId: string | null
  branchId: string | null
  patronId: string
  patronName: string | null
  priceLevelId: string | null
  priceLevelName?: string | null
  outcome: 'applied' | 'inactive_level' | 'denied_permission' | 'no_level'
}

/** Writes down what became of a patron's price level, under whoever is signed in to the back office. Never fails. */
export async function logPriceLevelAudit(audit: PriceLevelAudit): Promise<void> {
  try {
    const { data } = await backendClient.auth.getSession()
    if (!data.session) return
    const { error } = await backendClient.from('audit_logs').insert({
      action_type: `pos_price_level_${audit.outcome}`,
      table_name: 'patrons',
      record_id: audit.patronId,
      customer_id: audit.customerId,
      branch_id: audit.branchId,
      user_id: data.session.user.id,
      new_data: {
        patron_name: audit.patronName,
        price_level_id: audit.priceLevelId,
        price_level_name: audit.priceLevelName ?? null,
      },
    })
    if (error) throw error
  } catch (error) {
    console.warn('[patrons] price level not written to the audit log:', error)
  }
}
