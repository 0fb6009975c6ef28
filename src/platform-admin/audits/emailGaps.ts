import { backendClient } from '@/core/backendClient'

export interface GapGroup {
  id: string
  name: string
  /** Whose till it is; of tills alone. */
  company?: string | null
  week: number
  month: number
  latest: string
}

interface EmailGaps {
  week: number
  week_before: number
  month: number
  /** Runs of schedules whose mails should have been looked up by now. */
  unchecked: number
  days: { day: string; gaps: number }[]
  companies: GapGroup[]
  tills: GapGroup[]
}

const READ_EVERY_MS = 60_000

export const emailGaps = {
  queryKey: ['email_gap_figures'],
  async queryFn() {
    const { data } = await backendClient.rpc('email_gap_figures').throwOnError()
    return data as unknown as EmailGaps
  },
  refetchInterval: READ_EVERY_MS,
}

/** In percent. The first gaps after a quiet week are a rise by all of them. */
export const riseSince = (before: number, now: number): number =>
  before === 0 ? (now > 0 ? 100 : 0) : Math.round((now / before - 1) * 100)
