import { dateTime, day } from '@/shared/officeText'
import { endOfTradingDayIso } from '@/shared/tradingDay'
import { Alert } from '@/ui/page/Alert'
import type { OpenMatters } from './registers'

interface OpenMattersNoticeProps {
  matters: OpenMatters | undefined
  /** The last day of the period that is to be complete. */
  until: string
}

/** Tills report every 25 minutes at the least. */
const REPORTS_WITHIN_MS = 30 * 60_000

/** What may be missing on the registers without anybody's fault: it is for people to know, and stops nothing. */
export function OpenMattersNotice({ matters, until }: OpenMattersNoticeProps) {
  const over = until ? Date.parse(endOfTradingDayIso(until)) : 0
  const known = Math.min(over, Date.now() - REPORTS_WITHIN_MS)
  const silent = (matters?.tills ?? []).filter(({ heard_at }) => Date.parse(heard_at) < known)
  const products = matters?.products ?? []
  return (
    <>
      {silent.length > 0 && (
        <Alert variant="warning" title="Tills that may still have sales">
          {silent.map(({ name, heard_at }) => (
            <p key={name}>
              {name}: not heard of since {dateTime(heard_at)}
            </p>
          ))}
          <p>What they have sold by {day(until)} enters under a later date.</p>
        </Alert>
      )}
      {products.length > 0 && (
        <Alert variant="warning" title="Products that enter no register">
          {products.map(({ id, name, is_untracked }) => (
            <p key={id}>
              {name}: {is_untracked ? 'switch on “Serial / IMEI”' : 'say whether it is a firearm'} on its
              stock card
            </p>
          ))}
        </Alert>
      )}
    </>
  )
}
