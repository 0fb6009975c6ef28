import { type CustomerDisplayBridge, getShellBridge } from '@/core/shell/bridge'
import { isAndroidTerminal } from '@/core/shell/platform'

/** The terminal's pairing code, in capitals. */
export const DISPLAY_PAIR_KEY = 'tillora.androidCustomerDisplay.pair'
/** The second screen that the display was started on. */
export const DISPLAY_ID_KEY = 'tillora.androidCustomerDisplay.displayId'

export const isValidPairCode = (code: string): boolean => /^[A-Z0-9_-]{4,64}$/.test(code)

/** -1 without one. */
export function readDisplayId(): number {
  const id = Number(localStorage.getItem(DISPLAY_ID_KEY))
  return Number.isInteger(id) && id > 0 ? id : -1
}

/** Only the Android app has a second screen to offer; the Windows shell opens windows instead. */
export function getAndroidCustomerDisplay(): CustomerDisplayBridge | undefined {
  return isAndroidTerminal() ? getShellBridge()?.customerDisplay : undefined
}
