import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { RECALLED_CART } from '@/device/queue/queueRecords'
import { isOfSameCart } from '@/sale/cart/cart'
import { type CartLine, normaliseCartLines } from '@/sale/cart/cartLine'
import { itemsText } from '@/sale/cart/itemsText'
import type { OpenOrder } from '@/sale/openOrder'
import type { SelectedTable } from '@/sale/saleSnapshot'
import { backendNow } from '@/shared/backendClock'
import { clockTime } from '@/shared/clockTime'
import { failureText } from '@/shared/failures/failures'
import { newId } from '@/shared/ids'
import { storedJson, storedKeys } from '@/shared/stored'
import { listLocalHeldOrders } from '@/terminal/queue/heldOrders'
import { notify } from '@/ui/layers/toast'
import { isPaid } from '../../completion/paymentUnderWay'
import { isOpenElsewhere, tagOf } from '../gates/openTills'
import type { Till } from '../till'
import { hasGone } from './goneCarts'
import { holdCart } from './holdCart'

export const AUTOSAVE_KEY = 'tillora_autosave_cart'

/** The sale on the screen, as it outlives a power cut. */
interface AutosavedCart {
  /** Tells this opening of the till from the one that broke off. */
  sessionTag: string
  branch_id: string
  terminal_id: string | null
  cart: CartLine[]
  discountAmount: number
  orderType: string
  selectedTable: SelectedTable | null
  /** The stored order that the lines belong to. Missing in those of an earlier release. */
  openOrder?: OpenOrder | null
  savedAt: string
  /** Tells whether it has been paid since. Missing in those of an earlier release until they came to payment. */
  clientSaleId: string | null
  /** Under which it is held after a power cut: once, also when two windows open again. */
  heldId: string
}

/**
 * Local storage is written down up to a minute late, and an order that was recalled stands in no list any more. So its cart
 * is also in the device's own database, as it was when it came to the screen.
 */
interface RecalledCart extends AutosavedCart {
  id: string
  kind: typeof RECALLED_CART
  created_at: string
  attempts: 0
}

interface Autosave {
  /** Where the sale on the screen is saved; null while there is none. */
  key: string | null
  /** Of the cart that was seen last: another one is held under another id. */
  clientSaleId: string
  heldId: string
  recalled: RecalledCart | null
}

const autosaves = new WeakMap<Till, Autosave>()

function autosaveOf(till: Till): Autosave {
  const autosave = autosaves.get(till) ?? { key: null, clientSaleId: '', heldId: newId(), recalled: null }
  autosaves.set(till, autosave)
  return autosave
}

function cartOnScreen(till: Till): AutosavedCart {
  const { place, sale } = till.read()
  const { lines, discountAmount, clientSaleId } = till.cart.readCart()
  return {
    sessionTag: tagOf(till),
    branch_id: place.session?.branch_id ?? '',
    terminal_id: place.session?.terminal_id ?? null,
    cart: lines,
    discountAmount,
    orderType: sale.orderType,
    selectedTable: sale.selectedTable,
    openOrder: sale.openOrder,
    // Held against the times of sales: by a clock that is hours fast, a paid one would be taken for another.
    savedAt: backendNow().toISOString(),
    clientSaleId,
    heldId: autosaveOf(till).heldId,
  }
}

/** False when the sale on the screen does not stand on the device. */
export function autosaveCart(till: Till): boolean {
  const autosave = autosaveOf(till)
  if (!till.read().place.session?.branch_id) return false
  const { lines, clientSaleId } = till.cart.readCart()
  if (!isOfSameCart(autosave.clientSaleId, clientSaleId ?? '')) {
    if (autosave.recalled) void forgetRecalledCart(autosave.recalled)
    Object.assign(autosave, { heldId: newId(), recalled: null })
  }
  autosave.clientSaleId = clientSaleId ?? ''
  try {
    if (lines.length === 0) {
      if (autosave.key) localStorage.removeItem(autosave.key)
      autosave.key = null
      return true
    }
    // The sale of another window, or of another branch, may lie there. It stays until it is recovered.
    autosave.key ??= readAutosaved(AUTOSAVE_KEY) ? `${AUTOSAVE_KEY}.${tagOf(till)}` : AUTOSAVE_KEY
    localStorage.setItem(autosave.key, JSON.stringify(cartOnScreen(till)))
    return true
  } catch {
    // A full store must not stop the sale.
    return false
  }
}

const readAutosaved = (key: string) => storedJson<Partial<AutosavedCart> | null>(key, null)

/** For the database, of a cart that has just come to the screen. Goes when the cart does. */
export function recalledCart(till: Till): RecalledCart {
  // Also lets go of the one before.
  autosaveCart(till)
  const cart = cartOnScreen(till)
  const recalled: RecalledCart = {
    ...cart,
    id: `recalled_${cart.clientSaleId}`,
    kind: RECALLED_CART,
    created_at: cart.savedAt,
    attempts: 0,
  }
  autosaveOf(till).recalled = recalled
  return recalled
}

const forgetRecalledCart = ({ id }: RecalledCart): Promise<void> =>
  offlineStorage
    .delete(STORES.PENDING_SALES, id)
    .catch((error) => console.warn('[POS] recalled cart not forgotten:', error))

async function readRecalledCarts(): Promise<RecalledCart[]> {
  const records = await offlineStorage.getAll<RecalledCart>(STORES.PENDING_SALES).catch(() => [])
  return records.filter(({ kind }) => kind === RECALLED_CART)
}

const TOAST_MS = 8000

/** Sales that a power cut or a crash broke off go to the held orders. */
export async function recoverAutosavedCart(till: Till): Promise<void> {
  const recovered: string[] = []
  for (const key of storedKeys(AUTOSAVE_KEY)) {
    const saved = readAutosaved(key)
    if (!(await recover(till, saved).catch(() => false))) continue
    localStorage.removeItem(key)
    recovered.push(saved?.clientSaleId ?? '')
  }
  for (const cart of await readRecalledCarts()) {
    // Local storage knew what has been rung up since.
    const isKnown = recovered.some((id) => isOfSameCart(id, cart.clientSaleId ?? ''))
    if (isKnown || (await recover(till, cart).catch(() => false))) await forgetRecalledCart(cart)
  }
  autosaveCart(till)
}

/** False for a sale that stays where it is. */
async function recover(till: Till, saved: Partial<AutosavedCart> | null): Promise<boolean> {
  const lines = normaliseCartLines(saved?.cart)
  const branchId = till.read().place.session?.branch_id
  if (lines.length === 0) return true
  if (!saved || saved.sessionTag === tagOf(till)) return false
  if (!branchId || (saved.branch_id && saved.branch_id !== branchId)) return false
  if (await isOpenElsewhere(saved.sessionTag)) return false

  const { clientSaleId, savedAt = '' } = saved
  if (clientSaleId) {
    if (await isPaid(branchId, clientSaleId, savedAt).catch(() => false)) return true
    if (await isPutAway(branchId, clientSaleId).catch(() => false)) return true
  }
  const { openOrder, selectedTable } = saved
  try {
    await holdCart(till, {
      label: `Recovered · Power cut / crash · ${clockTime(saved.savedAt)}`,
      lines,
      orderType: saved.orderType || 'takeaway',
      tableId: selectedTable?.id,
      terminalId: saved.terminal_id,
      id: saved.heldId,
      clientSaleId,
      openOrder,
      table: selectedTable,
    })
    if (openOrder) {
      notify.success('Previous unfinished order saved', { description: 'Choose its table or tab to go on.' })
      return true
    }
    notify.success('Previous unfinished sale recovered to Suspended Sales', {
      description: `${itemsText(lines.length)} · open Held Orders to recall`,
      duration: TOAST_MS,
    })
  } catch (error) {
    console.error('Crash recovery → suspend failed:', error)
    notify.error(`Could not auto-suspend recovered sale: ${failureText(error)}`)
    // It stands nowhere else, and a sale that was charged makes no room for it.
    if (till.cart.readCart().chargedTender) return false
    // On the screen it is saved again with every change.
    till.cart.setCart((present) => [...lines, ...present])
  }
  return true
}

/** Local storage doesn't know yet that the screen was empty by then. */
async function isPutAway(branchId: string, clientSaleId: string): Promise<boolean> {
  if (await hasGone(clientSaleId)) return true
  // The power went before that was noted.
  const orders = await listLocalHeldOrders(branchId)
  return orders.some(({ client_sale_id: id }) => Boolean(id) && isOfSameCart(id!, clientSaleId))
}
