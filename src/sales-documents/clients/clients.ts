/*
 * Defines the query that reads a tenant's clients page by page, and the type of one client. It
 * stays idle while the tenant id is empty.
 */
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
          'id, name, client_code, client_type, email, phone, address, vat_number, registration_number, credit_limit, credit_status, is_on_hold, hold_reason, payment_terms_days, price_level_id, is_active',
        )
        .eq('tenant_id', tenantId)
        .order('name')
        .order('id')
        .range(from, to),
    ),
  enabled: Boolean(tenantId),
})

/**
 * Derived from the query's result, so a column added to the select above shows up here by itself.
 */
export type Client = Awaited<ReturnType<ReturnType<typeof clientsQuery>['queryFn']>>[number]
