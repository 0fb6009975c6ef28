import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'

/** The company's clients, as documents need them. */
export const clientsQuery = (tenantId: string) => ({
  queryKey: ['fin_customers', 'documents', tenantId],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('fin_customers')
        .select(
          'id, name, client_code, email, phone, address, vat_number, credit_limit, payment_terms_days, price_level_id, is_active',
        )
        .eq('tenant_id', tenantId)
        .order('name')
        .order('id')
        .range(from, to),
    ),
  enabled: Boolean(tenantId),
})

export type Client = Awaited<ReturnType<ReturnType<typeof clientsQuery>['queryFn']>>[number]
