import { clockTime } from '@/shared/clockTime'
import { failureText } from '@/shared/failures/failures'
import { newId } from '@/shared/ids'
import { storedJson, storedKeys } from '@/shared/stored'
import { withTimeout } from '@/shared/withTimeout'
import { notify } from '@/ui/toast'
import { type CartLine, normaliseCartLines } from '../cart/cartLine'
import { itemsText } from '../cart/itemsText'
import { isPaid } from '../completion/paymentUnderWay'
import { readOrdersOfBranch, readOrdersOnDevice } from '../held/heldOrders'
import type { OpenOrder } from '../sale/openOrder'
import type { SelectedTable } from '../sale/saleSnapshot'
import { holdCart } from './holdCart'
import { isOpenElsewhere, tagOf } from './openTills'
import type { Till } from './till'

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

interface Autosave {
  /** Where the sale on the screen is saved; null while there is none. */
  key: string | null
  heldId: string
}

const autosaves = new WeakMap<Till, Autosave>()

function autosaveOf(till: Till): Autosave {
  const autosave = autosaves.get(till) ?? { key: null, heldId: newId() }
  autosaves.set(till, autosave)
  return autosave
}

/** False when the sale on the screen does not stand on the device. */
export function autosaveCart(till: Till): boolean {
  const { place, sale } = till.read()
  const autosave = autosaveOf(till)
  if (!place.session?.branch_id) return false
  const { lines, discountAmount, clientSaleId } = till.cart.readCart()
  try {
    if (lines.length === 0) {
      if (autosave.key) localStorage.removeItem(autosave.key)
      Object.assign(autosave, { key: null, heldId: newId() })
      return true
    }
    const saved: AutosavedCart = {
      sessionTag: tagOf(till),
      branch_id: place.session.branch_id,
      terminal_id: place.session.terminal_id ?? null,
      cart: lines,
      discountAmount,
      orderType: sale.orderType,
      selectedTable: sale.selectedTable,
      openOrder: sale.openOrder,
      savedAt: new Date().toISOString(),
      clientSaleId,
      heldId: autosave.heldId,
    }
    // The sale of another window, or of another branch, may lie there. It stays until it is recovered.
    autosave.key ??= readAutosaved(AUTOSAVE_KEY) ? `${AUTOSAVE_KEY}.${tagOf(till)}` : AUTOSAVE_KEY
    localStorage.setItem(autosave.key, JSON.stringify(saved))
    return true
  } catch {
    // A full store must not stop the sale.
    return false
  }
}

const readAutosaved = (key: string) => storedJson<Partial<AutosavedCart> | null>(key, null)

const TOAST_MS = 8000

/** Sales that a power cut or a crash broke off go to the held orders. */
export async function recoverAutosavedCart(till: Till): Promise<void> {
  for (const key of storedKeys(AUTOSAVE_KEY)) {
    if (await recover(till, key).catch(() => false)) localStorage.removeItem(key)
  }
  autosaveCart(till)
}

/** False for a sale that stays where it is. */
async function recover(till: Till, key: string): Promise<boolean> {
  const saved = readAutosaved(key)
  const lines = normaliseCartLines(saved?.cart)
  const branchId = till.read().place.session?.branch_id
  if (lines.length === 0) return true
  if (!saved || saved.sessionTag === tagOf(till)) return false
  if (!branchId || (saved.branch_id && saved.branch_id !== branchId)) return false
  if (await isOpenElsewhere(saved.sessionTag)) return false

  const { clientSaleId, savedAt = '' } = saved
  if (clientSaleId && (await isPaid(branchId, clientSaleId, savedAt).catch(() => false))) return true
  const { openOrder, selectedTable } = saved
  if (!openOrder && (await isHeld(branchId, lines))) return true
  try {
    await holdCart(till, {
      label: `Recovered · Power cut / crash · ${clockTime(saved.savedAt)}`,
      lines,
      orderType: saved.orderType || 'takeaway',
      tableId: selectedTable?.id,
      terminalId: saved.terminal_id,
      id: saved.heldId,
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

/** Nobody waits for it: the till has opened. */
const ANSWER_LIMIT_MS = 6000

/** Held a moment before the power went: the device writes down late that the screen was empty by then. */
async function isHeld(branchId: string, lines: readonly CartLine[]): Promise<boolean> {
  const lists = [
    readOrdersOnDevice(branchId),
    withTimeout(readOrdersOfBranch(branchId), ANSWER_LIMIT_MS, 'held orders'),
  ]
  const orders = (await Promise.all(lists.map((list) => list.catch(() => [])))).flat()
  return orders.some((order) => {
    const held = new Map(normaliseCartLines(order.cart_data).map(({ key, quantity }) => [key, quantity]))
    return lines.every(({ key, quantity }) => held.get(key) === quantity)
  })
}
