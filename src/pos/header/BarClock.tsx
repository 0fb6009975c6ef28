import { Receipt, Timer } from 'lucide-react'
import { useEffect, useState } from 'react'
import { backendNow } from '@/shared/backendClock'
import { onShopClock } from '@/shared/clockTime'
import type { TradingDate } from '@/shared/tradingDay'

const TIME = new Intl.DateTimeFormat('en-GB', { hour: '2-digit', minute: '2-digit', second: '2-digit' })
const DAY = new Intl.DateTimeFormat('en-GB', { weekday: 'short', day: '2-digit', month: 'short' })
/** Writes a date as "2027-01-31". */
const ISO_DAY = new Intl.DateTimeFormat('sv-SE')

const MINUTE_MS = 60_000

function durationText(ms: number): string {
  const minutes = Math.max(0, Math.floor(ms / MINUTE_MS))
  return `${Math.floor(minutes / 60)}h ${String(minutes % 60).padStart(2, '0')}m`
}

interface BarClockProps {
  saleCount: number
  shiftStart: Date
  tradingDate?: TradingDate
}

/** All that changes by the second, so that nothing else on the bar is drawn with it. */
export function BarClock({ saleCount, shiftStart, tradingDate }: BarClockProps) {
  const [now, setNow] = useState(backendNow)
  useEffect(() => {
    const timer = setInterval(() => setNow(backendNow()), 1000)
    return () => clearInterval(timer)
  }, [])
  const shown = onShopClock(now)
  const isOtherDay = tradingDate !== undefined && tradingDate !== ISO_DAY.format(shown)
  return (
    <>
      <Figure icon={Receipt} text={`${saleCount} sales this shift`} />
      <Figure icon={Timer} text={`Shift duration: ${durationText(now.getTime() - shiftStart.getTime())}`} />
      <div
        title="Current time / trading date"
        className="shrink-0 px-2 text-right leading-tight tabular-nums max-lg:hidden"
      >
        <time className="block font-medium">{TIME.format(shown)}</time>
        <span className="block whitespace-nowrap text-muted-foreground text-xs">
          {DAY.format(shown).replace(',', '')}
          {isOtherDay && <span className="text-warning"> · Trading: {tradingDate}</span>}
        </span>
      </div>
    </>
  )
}

function Figure({ icon: Icon, text }: { icon: typeof Timer; text: string }) {
  return (
    <span
      role="img"
      aria-label={text}
      title={text}
      className="grid size-9 shrink-0 place-items-center text-muted-foreground max-xl:hidden"
    >
      <Icon aria-hidden className="size-5" />
    </span>
  )
}
