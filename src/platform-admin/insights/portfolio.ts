import { backendClient } from '@/core/backendClient'

export interface PortfolioClient {
  id: string
  name: string
  plan: string | null
  status: string | null
  /** What he pays a month, without VAT. */
  monthly: number
}

export interface Portfolio {
  total: number
  active: number
  paid: number
  trial: number
  churned: number
  monthly: number
  stores: number
  tickets: { total: number; open: number; critical: number }
  plans: { name: string; clients: number }[]
  newest: PortfolioClient[]
}

/** Only the tickets are those of so many days. */
export const portfolioOf = (days: number) => ({
  queryKey: ['platform-portfolio', days],
  async queryFn() {
    const { data } = await backendClient.rpc('platform_portfolio', { _days: days }).throwOnError()
    return data as unknown as Portfolio
  },
})

/** In percent. */
export const shareOf = (part: number, whole: number): number => (whole > 0 ? (part / whole) * 100 : 0)

/** More than one client in ten has left. */
export const HIGH_CHURN = 10
