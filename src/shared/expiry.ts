import { addDays, sastDateString, type TradingDate } from './tradingDay'

/** A licence takes months to renew. */
const WARN_DAYS = 90

export const lastDayToWarn = (today: TradingDate = sastDateString()): TradingDate => addDays(today, WARN_DAYS)

export type Expiry = 'expired' | 'expiring' | 'valid'

/** A paper is good on the day that it names. */
export function expiryOf(expiresAt: TradingDate, today: TradingDate = sastDateString()): Expiry {
  if (expiresAt < today) return 'expired'
  return expiresAt <= lastDayToWarn(today) ? 'expiring' : 'valid'
}
