import { backendClient } from '@/core/backendClient'

export interface ActivityEntry {
  id: string
  day: string
  type: string
  reference: string | null
  /** Above zero, he owes it. */
  amount: number
  /** What he owed after it. */
  balance: number
}

/** All that stands on a client's account, the latest first. */
export const activityOf = (clientId: string) => ({
  queryKey: ['sales_invoices', 'activity', clientId],
  async queryFn(): Promise<ActivityEntry[]> {
    const { data } = await backendClient.rpc('client_activity', { p_client_id: clientId }).throwOnError()
    return data as unknown as ActivityEntry[]
  },
})
