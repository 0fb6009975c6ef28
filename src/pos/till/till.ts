import type { LucideIcon } from 'lucide-react'
import type { MissedDayPlan } from '@/dayend/tradingWindow'
import type { CachedPayout } from '@/device/drawerPayouts'
import type { Approver, OverrideRequest } from '@/device/staff/managerOverride'
import type { TerminalSession } from '@/device/terminalSession'
import { sellerVatPercent } from '@/printing/receiptBusiness'
import { type CartStore, createCartStore } from '@/sale/cart/cartStore'
import type { ActivePriceLevel } from '@/sale/cart/priceLevel'
import { type SaleTotals, saleTotals } from '@/sale/cart/totals'
import type { TypedUnit } from '@/sale/cart/typedQuantity'
import type { OpenOrder } from '@/sale/openOrder'
import type {
  SelectedPatron,
  SelectedTable,
  SignedInStaff,
  TillAppWallet,
  TillPatronAccount,
} from '@/sale/saleSnapshot'
import type { SplitSale } from '@/sale/splitSale'
import type { TradingDate } from '@/shared/tradingDay'
import type { Shift } from '@/terminal/cashup/drawer'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import type { OfflineSyncSummary } from '@/terminal/queue/offlineQueue'
import type { POSSession } from '@/terminal/session/usePOSSession'
import type { Compared } from '../cash-up/count'
import type { MissedDaysDecision } from '../cash-up/missedDays'
import type { CustomerDisplayTender, CustomerDisplayThanks } from '../customer-display/messages'
import type { PaidSale } from '../documents/paymentType'

/*
 * The till's state, outside React: a scan, a timer or a late reply always sees the till as it is now.
 *
 *   place    the terminal, its branch and company, and what the branch sells; filled by the screen, never by others
 *   sale     who and where the sale being built is for; its goods, discount and tip are in `till.cart`
 *   staff    who stands at the till, and whether the launcher covers it
 *   shift    the open cash session
 *   screen   full screen, leaving, the signal that sends the browsing side back to its start, the queue's figures
 *   dialogs  which dialogs are open, and with what
 *
 * Components of the till take values and callbacks, which the components in this folder hand them. What a callback does
 * is a plain function that takes the till first (`requestPayment(till)`), so that it can be tested without a screen. In a
 * component: `useTill()` for callbacks, `useTillState(({ sale }) => sale.orderType)` for what it draws (one field a
 * call; it draws again only when that field changes), `useTillCart()` for the cart with its totals.
 *
 * A dialog is opened with `const answer = await till.ask('managerOverride', { title })`. The answer is null when it
 * was closed without one. The dialog's own component gets `open` and its input from `useTillDialog(name)`, and answers
 * by `answer(value)`. A new dialog is a row in `TillDialogs` and an element in SaleDialogs, or in GateDialogs where it
 * also opens before selling; in `OnDemand`, where few shifts need it.
 *
 * Where things are mounted:
 *   POSTerminal     the launcher, and behind it OpenTill
 *   TillGate        whatever has to be settled before selling, else SellingScreen
 *   SellingScreen   Header on top, Browsing at the left and centre, OrderSide at the right
 *
 * What a person may do: `hasTillPermission(till, key)` says whether the till offers an action; guarded ones then go
 * through `allowAtTill(till, key, texts)`, which asks for a manager's PIN where the person at the till doesn't hold
 * them. `addLineToSale` adds goods, `resetTillAfterSale` empties the till at Pay, `putCartAside` makes room for another
 * order, `holdCart` stores one in the branch's held orders, `leaveTill` ends the terminal's session.
 *
 * The dialogs in which a product is put together (modifiers, combo, unit, scan check) belong to the grid that opens them.
 * How much of it is sold is asked last, by `addLineToSale`, from wherever it comes.
 */

export interface PlaceSlice extends Omit<POSSession, 'offlineStatus' | 'saleCount' | 'incrementSaleCount'> {
  /** What the screen and the receipt call the shop. */
  businessName: string
  logoUrl: string | null
  /** In per cent, for standard-rated goods. */
  vatRate: number
  isOnline: boolean
  /** Whoever is signed in to the back office; on most tills nobody. */
  userId: string | null
  /** What that person may do. Ask `hasTillPermission`, which knows what comes with the terminal. */
  permissions: Record<string, boolean>
  catalogue: CatalogueRow[]
  isUsingOfflineCatalog: boolean
}

export interface SaleSlice {
  orderType: 'takeaway' | 'dine-in' | 'delivery'
  selectedTable: SelectedTable | null
  selectedPatron: SelectedPatron | null
  patronAccount: TillPatronAccount | null
  /** Follows the patron by itself. */
  patronWallet: TillAppWallet | null
  /** The cart is priced by it from the moment it is set. */
  priceLevel: ActivePriceLevel | null
  /** The stored order that the cart belongs to. Null for a new cart. */
  openOrder: OpenOrder | null
  /** Set while several people pay, each his own bill. */
  split: SplitSale | null
}

export interface StaffSlice {
  activeWaiter: SignedInStaff | null
  /** Somebody has passed the launcher since the till was opened. */
  staffSessionStarted: boolean
  launcherOverlayOpen: boolean
  /** Raised at every sign-in, so that the customer's screen greets the same person again. */
  welcomeCounter: number
}

export interface ShiftSlice {
  cashSessionId: string | null
  openingFloat: number
  /** As the backend or the device noted it; null while no shift is known. */
  openedAt: string | null
  /** As chosen at the float. */
  tradingDate: TradingDate | null
  /** Earlier days that nobody has closed, until they are or a manager lets the next day end cover them. */
  missedDays: MissedDayPlan | null
  /** When a shift was opened from the locked screen; 0 for never. */
  shiftOpenedFromLock: number
}

export interface ScreenSlice {
  /**
   * Taken to be so at the start: the browser answers within a moment, and a layer that comes and goes meanwhile would
   * take the first digit of somebody's code.
   */
  isFullscreen: boolean
  /** Set for good by whoever leaves the till: it must not go back to full screen any more. */
  leavingTill: boolean
  /** When it was last read whether the branch trades today; 0 before that. */
  tradingDayReadAt: number
  /** The day on which the branch trades: after midnight the one before, for as long as its night goes on. */
  dayUnderWay: TradingDate | null
  /** Raised when search, category and department go back to their start. */
  resetSignal: number
  /** What a hand-held till shows, which has no room for the goods beside it. */
  isOrderShown: boolean
  /** What this till has sold in its shift. */
  saleCount: number
  syncSummary: OfflineSyncSummary
  /** What the customer reads on his display while the payment dialog is open. */
  tender: CustomerDisplayTender | null
  /** The latest sale, for whoever thanks its customer: a record of its own each time. */
  sold: CustomerDisplayThanks | null
}

/** What each dialog is opened with, and what it answers. */
export interface TillDialogs {
  payment: { input: undefined; answer: undefined }
  discount: { input: undefined; answer: undefined }
  redeemVoucher: { input: undefined; answer: undefined }
  courses: { input: undefined; answer: undefined }
  /** What each of several people pays. */
  splitBill: { input: undefined; answer: number[] }
  heldOrders: { input: undefined; answer: undefined }
  externalOrders: { input: undefined; answer: undefined }
  onlineOrders: { input: undefined; answer: undefined }
  floorPlan: { input: undefined; answer: undefined }
  openTabs: { input: undefined; answer: undefined }
  transferTable: { input: undefined; answer: undefined }
  refund: { input: undefined; answer: undefined }
  /** Voids an order that nobody has paid. True once it is. */
  voidSale: {
    input: { saleId: string; orderNumber: string; totalAmount: number }
    answer: true
  }
  patronLookup: { input: undefined; answer: undefined }
  /** How much is on the scale. `typed` is what the line holds already. */
  quantity: {
    input: { name: string; price: number; unit?: TypedUnit; typed?: number }
    answer: number
  }
  /** "pay" leads on to the payment. */
  serialPicker: { input: { purpose: 'add' | 'pay' }; answer: undefined }
  /** `corrected` from a list of pay-outs elsewhere: the dialog then closes with its correction. */
  payFromDrawer: { input: { corrected: CachedPayout } | undefined; answer: undefined }
  salesReports: { input: undefined; answer: undefined }
  /** A delivery at the counter. */
  /** The code that was typed already, or nothing. */
  receiveGoods: { input: string; answer: undefined }
  /** Receipts to print again. */
  reprint: { input: undefined; answer: undefined }
  recallDocuments: { input: undefined; answer: undefined }
  recallQuote: { input: undefined; answer: undefined }
  /** How a sale was paid; true once it has been corrected. */
  paymentType: { input: PaidSale; answer: true }
  /** Counts a drawer. `closesShift` leaves the till afterwards without asking what comes next. */
  cashUp: { input: { shift: Shift; closesShift: boolean }; answer: undefined }
  /** What comes after a count. */
  cashUpDone: { input: { shift: Shift; cash: Compared }; answer: undefined }
  shiftReport: { input: undefined; answer: undefined }
  waiterCashUp: { input: undefined; answer: undefined }
  missedDays: { input: MissedDayPlan; answer: MissedDaysDecision }
  dayEnd: {
    input: { tradingDate: TradingDate | null; coveredDates: TradingDate[] | null; isResumed?: boolean }
    answer: undefined
  }
  completeSync: { input: undefined; answer: undefined }
  terminalSettings: { input: undefined; answer: undefined }
  qzSetup: { input: undefined; answer: undefined }
  activityLog: { input: undefined; answer: undefined }
  connectivity: { input: undefined; answer: undefined }
  /** What didn't print in the branch. */
  printFailures: { input: undefined; answer: undefined }
  pastDay: { input: undefined; answer: undefined }
  clearSale: { input: undefined; answer: undefined }
  refresh: { input: undefined; answer: undefined }
  exitTerminal: { input: undefined; answer: undefined }
  offlineExit: { input: undefined; answer: undefined }
  offlineHardReset: { input: undefined; answer: true }
  /** What waits to be sent can't be read: deleting it has to be agreed to. */
  damagedStore: { input: undefined; answer: true }
  openingFloat: { input: undefined; answer: undefined }
  managerOverride: {
    input: Pick<OverrideRequest, 'permission' | 'onlineOnly'> & {
      title?: string
      description?: string
      /** What the PIN does, on the button. */
      action?: string
      /** Before the description, such as a sign of warning where the PIN may do harm. */
      icon?: LucideIcon
      onDenied?: (reason: string) => void
    }
    answer: Approver
  }
}

export type DialogName = keyof TillDialogs
export type DialogsSlice = { [Name in DialogName]?: { input: TillDialogs[Name]['input'] } }

export interface TillState {
  place: PlaceSlice
  sale: SaleSlice
  staff: StaffSlice
  shift: ShiftSlice
  screen: ScreenSlice
  dialogs: DialogsSlice
}

/** A sale without a patron. His wallet follows by itself. */
export const NOBODY = {
  selectedPatron: null,
  patronAccount: null,
  priceLevel: null,
} satisfies Partial<SaleSlice>

export const NEW_SALE: SaleSlice = {
  ...NOBODY,
  orderType: 'takeaway',
  selectedTable: null,
  patronWallet: null,
  openOrder: null,
  split: null,
}

/** All that a till knows of its place when it opens. */
export const placeBeforeAll = (session: TerminalSession | null): PlaceSlice => ({
  session,
  branchData: null,
  customerBranding: null,
  loyaltySettings: null,
  receiptTemplate: null,
  receiptPrinters: [],
  officeSettings: null,
  displayName: 'Point of Sale',
  shiftStart: new Date(new Date().setHours(0, 0, 0, 0)),
  businessName: 'Point of Sale',
  logoUrl: null,
  vatRate: sellerVatPercent({ template: null, branch: null, company: null }),
  isOnline: navigator.onLine,
  userId: null,
  permissions: {},
  catalogue: [],
  isUsingOfflineCatalog: false,
})

const OPENED: Omit<TillState, 'place'> = {
  sale: NEW_SALE,
  staff: { activeWaiter: null, staffSessionStarted: false, launcherOverlayOpen: false, welcomeCounter: 0 },
  shift: {
    cashSessionId: null,
    openingFloat: 0,
    openedAt: null,
    tradingDate: null,
    missedDays: null,
    shiftOpenedFromLock: 0,
  },
  screen: {
    isFullscreen: true,
    leavingTill: false,
    tradingDayReadAt: 0,
    dayUnderWay: null,
    resetSignal: 0,
    isOrderShown: false,
    saleCount: 0,
    syncSummary: { queued: 0, retrying: 0, failed: 0, needsReview: 0, total: 0 },
    tender: null,
    sold: null,
  },
  dialogs: {},
}

type InputOf<Name extends DialogName> = TillDialogs[Name]['input']
type AnswerOf<Name extends DialogName> = TillDialogs[Name]['answer']
type Ask<Name extends DialogName> =
  undefined extends InputOf<Name> ? [name: Name, input?: InputOf<Name>] : [name: Name, input: InputOf<Name>]

export interface Till {
  read: () => TillState
  /** Fields that keep their value draw nothing anew. */
  change: <Slice extends keyof TillState>(slice: Slice, changes: Partial<TillState[Slice]>) => void
  subscribe: (listener: () => void) => () => void
  cart: CartStore
  readTotals: () => SaleTotals
  /** Opens a dialog and gives its answer, or null when it was closed without one. */
  ask: <Name extends DialogName>(...request: Ask<Name>) => Promise<AnswerOf<Name> | null>
  close: <Name extends DialogName>(name: Name, answer?: AnswerOf<Name>) => void
  /** Leads to another page; ending the terminal's session is `leaveTill`. */
  goTo: (path: string, options?: { replace?: boolean }) => void
}

export function createTill(place: PlaceSlice, goTo: Till['goTo']): Till {
  let state: TillState = { ...OPENED, place }
  const cart = createCartStore()
  const listeners = new Set<() => void>()
  const waiting = new Map<DialogName, (answer: never) => void>()

  const change: Till['change'] = (slice, changes) => {
    const before = state[slice]
    const isSame = Object.entries(changes).every(([field, value]) =>
      Object.is(before[field as keyof typeof before], value),
    )
    if (isSame) return
    state = { ...state, [slice]: { ...before, ...changes } }
    if (slice === 'sale' && 'priceLevel' in changes) cart.setPriceLevel(state.sale.priceLevel)
    for (const listener of listeners) listener()
  }

  function settle(name: DialogName, answer: unknown) {
    const answered = waiting.get(name) as ((answer: unknown) => void) | undefined
    waiting.delete(name)
    answered?.(answer ?? null)
  }

  return {
    read: () => state,
    change,
    subscribe(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    cart,
    readTotals() {
      const { lines, ...adjustments } = cart.readCart()
      return saleTotals(lines, adjustments, state.place.vatRate)
    },
    ask(name, input?) {
      // Opened again, it belongs to the later request.
      settle(name, null)
      change('dialogs', { [name]: { input } })
      return new Promise((resolve) => waiting.set(name, resolve as (answer: never) => void))
    },
    close(name, answer) {
      change('dialogs', { [name]: undefined })
      settle(name, answer)
    },
    goTo,
  }
}
