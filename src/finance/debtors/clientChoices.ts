import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import type { SearchOption } from '@/ui/SearchSelect'

const COLUMNS =
  'id, name, client_code, email, phone, address, vat_number, registration_number, payment_terms_days, credit_limit, credit_status, is_on_hold, hold_reason, price_level_id, client_type'

/** The clients that a document or a payment can be for, by name. */
export const clientChoices = (tenantId: string) => ({
  queryKey: ['fin_customers', 'choices', tenantId],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('fin_customers')
        .select(COLUMNS)
        .eq('customer_id', tenantId)
        .eq('is_active', true)
        .order('name')
        .order('id')
        .range(from, to),
    ),
})

export type ClientChoice = Awaited<ReturnType<ReturnType<typeof clientChoices>['queryFn']>>[number]

export const clientOption = (client: ClientChoice): SearchOption => ({
  value: client.id,
  label: [client.client_code, client.name].filter(Boolean).join(' — '),
  under: client.email || client.phone || client.vat_number || undefined,
  words: [client.email, client.phone, client.vat_number].filter(Boolean).join(' '),
  note: client.is_on_hold ? 'Hold' : undefined,
})

interface ClientAccount {
  outstanding: number
  on_account: number
}

/** What he owes in all, and his money that no invoice has used yet. */
export const clientAccount = (clientId: string) => ({
  queryKey: ['sales_invoices', 'account', clientId],
  async queryFn(): Promise<ClientAccount> {
    const { data } = await backendClient.rpc('client_account', { p_client_id: clientId }).throwOnError()
    return data as unknown as ClientAccount
  },
})
