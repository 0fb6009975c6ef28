import type { TradingDate } from '@/shared/tradingDay'
import type { Till } from '../till/till'

/*
 * Missed days that a manager lets the next day end close with its own. They stay with the page of this till, so that
 * nobody is asked twice, and go into the day end's figures.
 */

const combinedKey = (till: Till) => `tillora.combinedDays.${till.read().place.session?.branch_id}`

export function combineDays(till: Till, days: TradingDate[]): void {
  sessionStorage.setItem(combinedKey(till), JSON.stringify(days))
}

export function combinedDays(till: Till): TradingDate[] | null {
  try {
    return JSON.parse(sessionStorage.getItem(combinedKey(till)) ?? 'null')
  } catch {
    return null
  }
}

export const forgetCombinedDays = (till: Till): void => sessionStorage.removeItem(combinedKey(till))
