import { offerLog } from '@/core/activityLog/viewLog'
import { isInstalledTerminal } from '@/core/shell/platform'
import { notifySaleInProgress } from '@/core/shell/saleInProgress'
import { hasTradingDayOverride, rememberTradingOverride } from '@/dayend/tradingDayOverride'
import { fetchTradingSchedule } from '@/dayend/tradingSchedule'
import { hasOfflineWaiterRoster } from '@/device/staff/offlineRoster'
import { syncOfflineWaiterRoster } from '@/device/staff/syncRoster'
import { isDebtor, type SelectedPatron } from '@/sale/saleSnapshot'
import { failureText } from '@/shared/failures/failures'
import { sastDateString } from '@/shared/tradingDay'
import { getSalesForCashUpWindow } from '@/terminal/cashup/cashUpWindow'
import { dayUnderWay } from '@/terminal/cashup/dayUnderWay'
import { cacheOfflineExtras } from '@/terminal/catalogue/offlineExtras'
import { countOperations } from '@/terminal/connectivity/reconnectSync'
import { getPatronWalletViaProxy } from '@/terminal/proxy/tillRequests'
import { drainAll } from '@/terminal/queue/drainAll'
import { getOfflineSyncSummary } from '@/terminal/queue/offlineQueue'
import { notify } from '@/ui/layers/toast'
import { ignoreSecondTaps } from '@/ui/touch/secondTap'
import { closeShiftByAddress, resumeCount } from '../cash-up/cashUp'
import { resumeDayEnd } from '../cash-up/dayEnd'
import { watchMissedDays } from '../cash-up/missedDays'
import { printOwedSlips } from '../completion/owedSlips'
import { resumePayment } from '../completion/paymentUnderWay'
import { showCustomer } from '../customer-display/showCustomer'
import { loadWaitingWebOrder } from '../external-orders/webOrders'
import { printVouchersOfEarlierSales } from '../vouchers/owedVouchers'
import { enterTillFullscreen } from './fullscreen'
import { lockOnInactivity } from './gates/inactivityLock'
import { claimCart, whenOthersGo } from './gates/openTills'
import { signOutWhoLeft } from './gates/whoLeft'
import { resetBrowsing } from './selling/afterSale'
import { autosaveCart, recoverAutosavedCart } from './selling/autosave'
import type { Till, TillState } from './till'

/*
 * What a till does by itself for as long as it is open, whichever screen it shows. Each watch gives the way to end it,
 * and none of them stops a sale when it fails.
 */

type Watch = (till: Till) => () => void

const WATCHES: Watch[] = [
  lockOnInactivity,
  keepRosterFresh,
  signOutWhoLeft,
  keepExtrasFresh,
  readTradingDay,
  reportSaleInProgress,
  startAnewForNextWaiter,
  watchQueue,
  countSalesOfShift,
  stayFullscreen,
  ignoreSecondTaps,
  followPatronWallet,
  keepCart,
  showCustomer,
  resumeCount,
  resumeDayEnd,
  watchMissedDays,
  closeShiftByAddress,
  showLog,
  takeWaitingOrder,
]

/** Somebody has chosen it in the queue of web orders and was led here. */
function takeWaitingOrder(till: Till) {
  if (till.read().place.session?.branch_id) loadWaitingWebOrder(till)
  return () => {}
}

/** For messages of failed prints. */
function showLog(till: Till) {
  return offerLog(() => void till.ask('activityLog'))
}

export function runTill(till: Till): () => void {
  const ends = WATCHES.map((watch) => watch(till))
  return () => {
    for (const end of ends) end()
  }
}

/** Calls back with each new value. */
export function onChange<Value>(
  till: Till,
  select: (state: TillState) => Value,
  act: (value: Value) => void,
): () => void {
  let known = select(till.read())
  return till.subscribe(() => {
    const value = select(till.read())
    if (Object.is(value, known)) return
    known = value
    act(value)
  })
}

const ROSTER_EVERY_MS = 5 * 60_000

function keepRosterFresh(till: Till) {
  const { branch_id: branchId, customer_id: tenantId } = till.read().place.session ?? {}
  let isOpen = true
  const refresh = async (reason: string) => {
    if (!isOpen || !branchId || !navigator.onLine) return
    try {
      const count = await syncOfflineWaiterRoster(branchId, tenantId ?? null)
      console.info(`[POS] staff roster cached (${reason}): ${count} cashiers`)
    } catch (error) {
      console.warn(`[POS] staff roster cache failed (${reason})`, error)
    }
  }
  void refresh(hasOfflineWaiterRoster(branchId) ? 'mount-refresh' : 'mount-initial')
  const timer = setInterval(refresh, ROSTER_EVERY_MS, 'interval')
  const onOnline = () => void refresh('online')
  window.addEventListener('online', onOnline)
  return () => {
    isOpen = false
    clearInterval(timer)
    window.removeEventListener('online', onOnline)
  }
}

/** The first customers of the shift are served by then. */
const EXTRAS_AFTER_MS = 30_000
/** Thirty tables, of which members and price lists have thousands of rows. */
const EXTRAS_EVERY_MS = 60 * 60_000

/**
 * Packs, combos, serial numbers and members, for the time without a line. Where the till is an installed program, its
 * start brings them.
 */
function keepExtrasFresh(till: Till) {
  const { branch_id: branchId, customer_id: tenantId } = till.read().place.session ?? {}
  if (!branchId || isInstalledTerminal()) return () => {}
  let isOpen = true
  let timer = setTimeout(refresh, EXTRAS_AFTER_MS)
  async function refresh() {
    const isRead = navigator.onLine && (await cacheOfflineExtras({ branchId: branchId!, tenantId })).total > 0
    if (isOpen) timer = setTimeout(refresh, isRead ? EXTRAS_EVERY_MS : EXTRAS_AFTER_MS)
  }
  return () => {
    isOpen = false
    clearTimeout(timer)
  }
}

const NEW_DAY_EVERY_MS = 60_000

/** Whether the branch trades today, for the gate in front of the till. A till that stays on asks anew each day. */
function readTradingDay(till: Till) {
  const branchId = till.read().place.session?.branch_id
  let lastRead = ''
  const read = async () => {
    if (!branchId) return
    const underWay = await dayUnderWay(branchId, till.read().place.session?.terminal_id).catch(() => null)
    till.change('screen', { dayUnderWay: underWay })
    const today = sastDateString()
    if (today === lastRead) return
    lastRead = today
    const [, isOpened] = await Promise.all([
      fetchTradingSchedule(branchId).catch(() => null),
      hasTradingDayOverride(branchId, today),
    ])
    if (isOpened) rememberTradingOverride(branchId, today)
    till.change('screen', { tradingDayReadAt: Date.now() })
  }
  void read()
  const timer = setInterval(read, NEW_DAY_EVERY_MS)
  return () => clearInterval(timer)
}

function reportSaleInProgress(till: Till) {
  let isInProgress = false
  const report = () => {
    const now = till.cart.readCart().lines.length > 0 || till.read().dialogs.payment !== undefined
    if (now === isInProgress) return
    isInProgress = now
    void notifySaleInProgress(now)
  }
  const ends = [till.cart.subscribe(report), till.subscribe(report)]
  return () => {
    for (const end of ends) end()
    void notifySaleInProgress(false)
  }
}

function startAnewForNextWaiter(till: Till) {
  const whenLeft = (waiter: unknown) => {
    if (!waiter) resetBrowsing(till)
  }
  return onChange(till, ({ staff }) => staff.activeWaiter, whenLeft)
}

const QUEUE_EVERY_MS = 30_000

export async function refreshSyncSummary(till: Till): Promise<void> {
  try {
    till.change('screen', { syncSummary: await getOfflineSyncSummary() })
  } catch (error) {
    console.warn('[POS] The queue could not be counted:', error)
  }
}

export async function retryOfflineSync(till: Till): Promise<void> {
  if (!navigator.onLine) {
    notify.warning('No connection. What waits here is safe and is sent as soon as there is one.')
    return refreshSyncSummary(till)
  }
  // How it went takes the place of that it began.
  const id = notify.info('Retrying offline sync...')
  try {
    const report = await drainAll()
    if (!report.online) throw new Error('The backend could not be reached')
    const { arrived, refused } = countOperations(report)
    notify.success(`Offline sync complete: ${arrived} synced, ${refused} need attention`, { id })
  } catch (error) {
    notify.error(`Offline sync failed: ${failureText(error)}`, { id })
  }
  await refreshSyncSummary(till)
}

function watchQueue(till: Till) {
  void refreshSyncSummary(till)
  const timer = setInterval(refreshSyncSummary, QUEUE_EVERY_MS, till)
  const retry = () => void retryOfflineSync(till)
  window.addEventListener('online', retry)
  return () => {
    clearInterval(timer)
    window.removeEventListener('online', retry)
  }
}

/** The page may have been opened in the middle of a shift. */
export function countSalesOfShift(till: Till) {
  const count = async (openedAt: string | null) => {
    const { branch_id: branchId, terminal_id: terminalId } = till.read().place.session ?? {}
    if (!openedAt || !branchId) return
    try {
      const sales = await getSalesForCashUpWindow(branchId, openedAt, undefined, null, terminalId)
      if (till.read().shift.openedAt === openedAt) till.change('screen', { saleCount: sales.length })
    } catch (error) {
      console.warn('[POS] The sales of the shift could not be counted:', error)
    }
  }
  void count(till.read().shift.openedAt)
  return onChange(till, ({ shift }) => shift.openedAt, count)
}

/** A browser may still be busy leaving full screen when it is asked to go back. */
const RETRY_AFTER_MS = [100, 500, 1500]
const RETRY_ON_FOCUS_MS = 200

/**
 * Whoever leans on the keyboard must not throw a payment away, so Escape closes nothing here. A search is emptied by it. A phone's
 * Back closes what is open by an Escape of its own, which no key has pressed.
 */
function swallowEscape(event: KeyboardEvent) {
  if (event.key !== 'Escape' || !event.isTrusted) return
  const empties = event.target instanceof HTMLInputElement && event.target.type === 'search'
  // In an empty one the browser would take it for that Back.
  if (!empties || !event.target.value) event.preventDefault()
  event.stopImmediatePropagation()
}

function stayFullscreen(till: Till) {
  const timers = new Set<ReturnType<typeof setTimeout>>()
  const mayReturn = () => !document.fullscreenElement && !till.read().screen.leavingTill
  const tryLater = (ms: number) => {
    const timer = setTimeout(() => {
      timers.delete(timer)
      if (mayReturn()) void enterTillFullscreen(till)
    }, ms)
    timers.add(timer)
  }
  const onFullscreen = () => {
    till.change('screen', { isFullscreen: document.fullscreenElement !== null })
    if (mayReturn()) RETRY_AFTER_MS.forEach(tryLater)
  }
  const onFocus = () => mayReturn() && tryLater(RETRY_ON_FOCUS_MS)
  document.addEventListener('fullscreenchange', onFullscreen)
  window.addEventListener('focus', onFocus)
  window.addEventListener('keydown', swallowEscape, true)
  return () => {
    for (const timer of timers) clearTimeout(timer)
    document.removeEventListener('fullscreenchange', onFullscreen)
    window.removeEventListener('focus', onFocus)
    window.removeEventListener('keydown', swallowEscape, true)
  }
}

function followPatronWallet(till: Till) {
  const read = () => void readWallet(till, till.read().sale.selectedPatron)
  return onChange(till, ({ sale }) => sale.selectedPatron?.id, read)
}

async function readWallet(till: Till, patron: SelectedPatron | null): Promise<void> {
  till.change('sale', { patronWallet: null })
  const branchId = till.read().place.session?.branch_id
  if (!patron?.id || !branchId || isDebtor(patron) || !navigator.onLine) return
  const answer = await getPatronWalletViaProxy(branchId, patron.id).catch(() => null)
  if (!answer?.ok || !answer.wallet || till.read().sale.selectedPatron?.id !== patron.id) return
  const { id, status, balance, memberName, memberPhone } = answer.wallet
  till.change('sale', {
    patronWallet: {
      id,
      status,
      balance: Number(balance) || 0,
      memberName: memberName || patron.name || null,
      memberPhone: memberPhone || patron.phone_number || null,
    },
  })
}

/** The sale on the screen outlives the page. One from before is recovered. */
function keepCart(till: Till) {
  let isDue = false
  const save = () => {
    isDue = false
    autosaveCart(till)
  }
  // After the line has been drawn: writing it down takes a moment that the cashier would feel.
  const saveSoon = () => {
    if (isDue) return
    isDue = true
    setTimeout(save)
  }
  const onUnload = (event: BeforeUnloadEvent) => {
    save()
    if (navigator.onLine || till.cart.readCart().lines.length === 0) return
    event.preventDefault()
    // Older browsers show the question only when a text is given.
    event.returnValue = 'You are offline with unsaved items. Are you sure you want to leave?'
  }
  const release = claimCart(till)
  const takeOver = () => {
    void recoverAutosavedCart(till)
    resumePayment(till).catch((error) => console.warn('[POS] interrupted payments not read:', error))
  }
  takeOver()
  // A slow machine may still be ending the page that broke off.
  const stopWaiting = whenOthersGo(till, takeOver)
  printVouchersOfEarlierSales(till).catch((error) => console.warn('[POS] vouchers not read:', error))
  printOwedSlips(till).catch((error) => console.warn('[POS] slips of earlier sales not read:', error))
  const ends = [till.cart.subscribe(saveSoon), onChange(till, ({ sale }) => sale, saveSoon)]
  window.addEventListener('pagehide', save)
  window.addEventListener('beforeunload', onUnload)
  document.addEventListener('visibilitychange', save)
  return () => {
    stopWaiting()
    release()
    for (const end of ends) end()
    window.removeEventListener('pagehide', save)
    window.removeEventListener('beforeunload', onUnload)
    document.removeEventListener('visibilitychange', save)
  }
}
