import { sastDateString, sastTimeString } from '@/shared/tradingDay'

/** Something that happened between a member and the company. */
export interface MemberEvent {
  id: string
  kind: string
  title: string
  detail: string | null
  at: string | null
  source: string
  /** Missing where no money moved. */
  amountCents: number | null
}

export interface TimelineFilter {
  search: string
  kind: string
  /** Days, empty where that end is open. */
  from: string
  to: string
}

export const WHOLE_TIMELINE: TimelineFilter = { search: '', kind: '', from: '', to: '' }

/** What the filters leave. The page shows it, and the server mails the same. */
export function filterTimeline<Event extends MemberEvent>(
  events: readonly Event[],
  { search, kind, from, to }: TimelineFilter,
): Event[] {
  const wanted = search.trim().toLowerCase()
  return events.filter((event) => {
    if (kind && event.kind !== kind) return false
    // What has no time happened before all else.
    const on = sastDateString(event.at ?? 0)
    if ((from && on < from) || (to && on > to)) return false
    const words = [event.title, event.detail, event.kind, event.source].map((text) => text ?? '').join(' ')
    return words.toLowerCase().includes(wanted)
  })
}

export const periodOf = ({ from, to }: Pick<TimelineFilter, 'from' | 'to'>) =>
  `${from || 'start'} to ${to || 'today'}`

/** As files and mails in South Africa write it: 2027/01/16, 15:00. */
const timeOf = (at: string | null) =>
  at ? `${sastDateString(at).replaceAll('-', '/')}, ${sastTimeString(at)}` : '—'

/** A line of the files and of the mail. */
export const statementLine = ({ at, kind, title, detail, source, amountCents }: MemberEvent) => ({
  date: timeOf(at),
  type: kind,
  detail: detail ? `${title} — ${detail}` : title,
  source: source,
  amount: amountCents === null ? '' : (amountCents / 100).toFixed(2),
})
