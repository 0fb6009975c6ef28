import { useEffect, useState } from 'react'
import { isBackDated, sastDateString, type TradingDate } from '@/shared/tradingDay'
import { closedDays, dayUnderWay } from '@/terminal/cashup/dayUnderWay'

/** A till may wait for its float over midnight, and until the next morning. */
const LOOK_EVERY_MS = 60_000

/** The day of the shift that is being opened: the one that is offered, until somebody chooses another. */
export function useTradingDay(branchId: string, terminalId?: string | null) {
  const [chosen, choose] = useState<TradingDate | null>(null)
  const [offered, setOffered] = useState(sastDateString)
  const [closed, setClosed] = useState<ReadonlySet<TradingDate>>(new Set())
  useEffect(() => {
    let isHere = true
    const look = async () => {
      try {
        const [day, days] = await Promise.all([dayUnderWay(branchId, terminalId), closedDays(branchId)])
        if (!isHere) return
        setOffered(day)
        setClosed(days)
      } catch (error) {
        console.warn('[POSOpeningFloat] offering today:', error)
        if (isHere) setOffered(sastDateString())
      }
    }
    void look()
    const timer = setInterval(look, LOOK_EVERY_MS)
    return () => {
      isHere = false
      clearInterval(timer)
    }
  }, [branchId, terminalId])
  const tradingDate = chosen ?? offered
  // What is sold after today's day end waits for the next one, but nobody adds to a past day that is closed.
  return { tradingDate, choose, isClosed: isBackDated(tradingDate) && closed.has(tradingDate) }
}
