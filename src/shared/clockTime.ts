import { backendNow } from './backendClock'
import { sastClock } from './tradingDay'

/**
 * A moment as a date whose own fields say what the clock in the shop shows, wherever the device takes itself to be: for what
 * writes dates by these fields.
 */
export function onShopClock(at: Date | string = backendNow()): Date {
  const date = new Date(at)
  return Number.isNaN(date.getTime()) ? date : new Date(sastClock(date).slice(0, -1))
}

/** "18:30" on the clock in the shop, whatever language the browser speaks. */
export const clockTime = (at?: Date | string): string =>
  onShopClock(at).toLocaleTimeString('en-GB', { hour: '2-digit', minute: '2-digit' })
