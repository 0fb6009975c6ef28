import { backendClient } from '@/core/backendClient'
import { count, MONTHS } from '@/shared/officeText'

interface Point {
  /** 2027-01 */
  month: string
  total: number
}

interface Owner {
  /** Null for all who have fewer stores than those that are named. */
  id: string | null
  name: string | null
  stores: number
  companies: number
}

export interface PlatformGrowth {
  clients: Point[]
  people: Point[]
  stores: Owner[]
}

export const platformGrowth = {
  queryKey: ['platform-growth'],
  async queryFn() {
    const { data } = await backendClient.rpc('platform_growth').throwOnError()
    return data as unknown as PlatformGrowth
  },
}

/** Jan 2027 */
export function monthLabel(month: string): string {
  const [year, number] = month.split('-')
  return `${MONTHS[Number(number) - 1]} ${year}`
}

/** Two companies may have one name, and are two slices all the same. */
export const ownerSlice = ({ id, name, companies, stores }: Owner) =>
  id === null
    ? { name: `${count(companies)} others: ${count(stores)}`, stores, fill: 'var(--muted-ink)' }
    : { name: `${name || 'Unknown'}: ${count(stores)}`, stores }
