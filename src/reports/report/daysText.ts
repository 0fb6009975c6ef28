import { day } from '@/shared/officeText'
import type { ReportScope } from './report'

/** The days of a report, as its heading says them. */
export const daysText = ({ from, to }: Pick<ReportScope, 'from' | 'to'>): string =>
  `${day(from)} – ${day(to)}`
