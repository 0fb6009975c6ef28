import { logTerminalActivity } from '@/core/activityLog/activityLog'
import { readTerminalSettings } from '@/device/settings/terminalSettings'
import { cacheOfflineWaiter } from '@/device/staff/offlineRoster'
import type { SignedInStaff } from '@/sale/saleSnapshot'
import { afterPaint } from '@/ui/afterPaint'
import type { CustomerDisplayThanks } from '../../customer-display/messages'
import { NEW_SALE, type Till } from '../till'

/**
 * Makes the till ready for the next customer the moment a payment is accepted, and locks it as its setting says. The
 * waiter stays.
 */
export function resetTillAfterSale(till: Till, paymentMethod: string, waiter?: SignedInStaff | null): void {
  dropFocus()
  till.cart.clearCart()
  till.change('sale', NEW_SALE)
  resetBrowsing(till)
  till.close('payment')
  lockAfterSale(till, paymentMethod, waiter ?? till.read().staff.activeWaiter)
}

/** When the focus goes with the dialog that has it, the browser lays out the page twice. */
function dropFocus(): void {
  const focused = globalThis.document?.activeElement as HTMLElement | null | undefined
  focused?.blur()
}

/** On the customer's own screen. What he gets back is counted out meanwhile. */
export const thankCustomer = (till: Till, sold: CustomerDisplayThanks): void =>
  till.change('screen', { sold })

/** Search, category and department go back to their start, and a hand-held till to its goods. */
export function resetBrowsing(till: Till): void {
  till.change('screen', { resetSignal: till.read().screen.resetSignal + 1, isOrderShown: false })
}

const OPENS_DRAWER = ['cash', 'split']

function lockAfterSale(till: Till, paymentMethod: string, waiter: SignedInStaff | null): void {
  const { lockMode } = readTerminalSettings()
  if (lockMode === 'never') {
    afterPaint(() =>
      logTerminalActivity('auth', 'Continuous cashier mode — terminal not locked after sale', {
        lockMode,
        paymentMethod,
      }),
    )
    return
  }
  const locks = lockMode === 'always' || (lockMode === 'cash_only' && OPENS_DRAWER.includes(paymentMethod))
  if (!locks) return
  const branchId = till.read().place.session?.branch_id
  if (waiter?.waiter_code) rememberCode(branchId, { ...waiter, waiter_code: waiter.waiter_code })
  afterPaint(() =>
    logTerminalActivity('auth', 'Terminal locked after sale — PIN cache prepared', {
      lockMode,
      paymentMethod,
      branchId,
    }),
  )
  till.change('staff', { launcherOverlayOpen: true })
}

/** The same code then opens the till when the line is gone. */
function rememberCode(
  branchId: string | null | undefined,
  waiter: SignedInStaff & { waiter_code: string },
): void {
  cacheOfflineWaiter(branchId, { ...waiter, full_name: waiter.full_name || 'Staff' }).catch((error) =>
    console.warn('[POS] staff code not remembered:', error),
  )
}
