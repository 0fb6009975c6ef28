import type { Report } from '../report/report'

export interface ScheduledReport {
  key: string
  label: string
  /** What a mail is made of. */
  describe: () => Promise<Report<never>>
}

/** What can be sent by the clock, in the order in which it is offered. */
export const SCHEDULED_REPORTS: readonly ScheduledReport[] = []
