import { readTerminalSettings } from '@/device/settings/terminalSettings'
import { abandonedCart, holdCart, isCartInUse, takeOff } from '../selling/holdCart'
import type { DialogName, Till } from '../till'

const ACTIVITIES = ['mousedown', 'keydown', 'touchstart', 'pointerdown'] as const
const MINUTE_MS = 60_000

/** Covers a till that was left alone, and puts what stood on it aside. Gives the way to stop watching. */
export function lockOnInactivity(till: Till): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const restart = () => {
    clearTimeout(timer)
    const { lockMode, inactivityMinutes } = readTerminalSettings()
    if (lockMode !== 'inactivity') return
    timer = setTimeout(() => void lockLeftTill(till), Math.max(1, inactivityMinutes) * MINUTE_MS)
  }
  restart()
  for (const activity of ACTIVITIES) window.addEventListener(activity, restart, { passive: true })
  return () => {
    clearTimeout(timer)
    for (const activity of ACTIVITIES) window.removeEventListener(activity, restart)
  }
}

async function lockLeftTill(till: Till): Promise<void> {
  const order = abandonedCart(till, 'Inactivity lock')
  // The order is the waiter's who left it: it is asked whose it is before he is signed out.
  const holding = isCartInUse(till) && !till.cart.readCart().chargedTender ? holdCart(till, order) : undefined
  // They would lie above the launcher, with a member's details or a payment for whoever passes by.
  for (const name of Object.keys(till.read().dialogs) as DialogName[]) till.close(name)
  till.change('staff', { activeWaiter: null, launcherOverlayOpen: true })
  try {
    if (!holding) return
    await holding
    // Whoever comes next may have begun already.
    takeOff(till, order.lines)
  } catch (error) {
    console.error('Inactivity suspend failed:', error)
  }
}
