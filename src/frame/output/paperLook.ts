import { OWNER } from '@/shared/owner'

/** Paper has the same colours for every company, and so has what repeats it on the screen. */
export const REPORT_COLORS = {
  primary: '#1e3a8a',
  primaryDark: '#2f3fb8',
  text: '#0f172a',
  muted: '#64748b',
  line: '#e2e8f0',
  zebra: '#f8fafc',
  totalsFill: '#eef2ff',
}

export const REPORT_COPYRIGHT_LINE = `© ${new Date().getFullYear()} ${OWNER}. All rights reserved.`

export const REPORT_PROPERTY_NOTICE = `This application is the property of ${OWNER} and may not be copied or used without its authorisation.`

/** By the clock of the trading dates, as all other times on the paper. */
const GENERATED = new Intl.DateTimeFormat('en-ZA', {
  dateStyle: 'medium',
  timeStyle: 'short',
  timeZone: 'Africa/Johannesburg',
})

/** When a report was made, as its paper says it. */
export const generationTime = (at = new Date()): string => GENERATED.format(at)
