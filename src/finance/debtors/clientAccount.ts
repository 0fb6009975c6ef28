import { backendClient } from '@/core/backendClient'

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
