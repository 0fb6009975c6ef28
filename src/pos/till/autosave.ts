import { randomText } from '@/shared/ids'
import { notify } from '@/ui/toast'
import { type CartLine, normaliseCartLines } from '../cart/cartLine'
import { isPaid } from '../completion/paymentUnderWay'
import type { SelectedTable } from '../sale/saleSnapshot'
import { clockTime, holdCart } from './holdCart'
import type { Till } from './till'

const STORAGE_KEY = 'tillora_autosave_cart'
const SESSION_TAG_KEY = 'tillora_pos_session_tag'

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
  savedAt: string
  /** Once it has been brought to payment. */
  clientSaleId: string | null
}

interface Autosave {
  tag: string
  /** What lies on the device is another's until it has been recovered, and must not be written over. */
  isRecovering: boolean
  hasSaved: boolean
}

const autosaves = new WeakMap<Till, Autosave>()

function autosaveOf(till: Till): Autosave {
  const known = autosaves.get(till)
  if (known) return known
  const fresh = { tag: `${Date.now()}-${randomText(6)}`, isRecovering: false, hasSaved: false }
  autosaves.set(till, fresh)
  try {
    sessionStorage.setItem(SESSION_TAG_KEY, fresh.tag)
  } catch {
    // Only support staff read it.
  }
  return fresh
}

const lockOf = (tag: string) => `tillora.till.${tag}`

/** Tells other tabs that the sale is not left over. Ends with the page, however that ends. */
export function claimCart(till: Till): () => void {
  let release = () => {}
  const held = new Promise<void>((resolve) => {
    release = resolve
  })
  void navigator.locks?.request(lockOf(autosaveOf(till).tag), () => held)
  return release
}

/** A page that is being reloaded has not quite gone yet. */
const GONE_WITHIN_MS = 1000

async function isOpenElsewhere(tag: string | undefined): Promise<boolean> {
  if (!tag || !navigator.locks) return false
  const signal = AbortSignal.timeout(GONE_WITHIN_MS)
  return navigator.locks.request(lockOf(tag), { signal }, () => false).catch(() => true)
}

export function autosaveCart(till: Till): void {
  const { place, sale } = till.read()
  const autosave = autosaveOf(till)
  if (!place.session?.branch_id || autosave.isRecovering) return
  const { lines, discountAmount, clientSaleId } = till.cart.readCart()
  try {
    if (lines.length === 0) {
      // A cart of another branch stays for the day when the device is that branch's again.
      if (autosave.hasSaved) localStorage.removeItem(STORAGE_KEY)
      autosave.hasSaved = false
      return
    }
    const saved: AutosavedCart = {
      sessionTag: autosave.tag,
      branch_id: place.session.branch_id,
      terminal_id: place.session.terminal_id ?? null,
      cart: lines,
      discountAmount,
      orderType: sale.orderType,
      selectedTable: sale.selectedTable,
      savedAt: new Date().toISOString(),
      clientSaleId,
    }
    localStorage.setItem(STORAGE_KEY, JSON.stringify(saved))
    autosave.hasSaved = true
  } catch {
    // A full store must not stop the sale.
  }
}

function readAutosaved(): Partial<AutosavedCart> | null {
  try {
    return JSON.parse(localStorage.getItem(STORAGE_KEY) ?? 'null')
  } catch {
    return null
  }
}

const TOAST_MS = 8000

/** A sale that a power cut or a crash broke off goes to the held orders. Called before the till saves its own. */
export async function recoverAutosavedCart(till: Till): Promise<void> {
  const saved = readAutosaved()
  const lines = normaliseCartLines(saved?.cart)
  const autosave = autosaveOf(till)
  const branchId = till.read().place.session?.branch_id
  if (!saved || lines.length === 0 || saved.sessionTag === autosave.tag) return
  if (!branchId || (saved.branch_id && saved.branch_id !== branchId)) return

  autosave.isRecovering = true
  if (await isOpenElsewhere(saved.sessionTag)) {
    autosave.isRecovering = false
    return
  }
  autosave.hasSaved = true
  const { clientSaleId, savedAt = '' } = saved
  if (clientSaleId && (await isPaid(branchId, clientSaleId, savedAt).catch(() => false))) {
    autosave.isRecovering = false
    autosaveCart(till)
    return
  }
  try {
    await holdCart(
      till,
      {
        label: `Recovered · Power cut / crash · ${clockTime(saved.savedAt)}`,
        lines,
        orderType: saved.orderType || 'takeaway',
        tableId: saved.selectedTable?.id,
        terminalId: saved.terminal_id,
      },
      { keepOnDevice: true },
    )
    notify.success('Previous unfinished sale recovered to Suspended Sales', {
      description: `${lines.length} items · open Held Orders to recall`,
      duration: TOAST_MS,
    })
  } catch (error) {
    console.error('Crash recovery → suspend failed:', error)
    notify.error(`Could not auto-suspend recovered sale: ${(error as Error).message}`)
    // It stands nowhere else. On the screen it is saved again with every change.
    till.cart.setCart((present) => [...lines, ...present])
  }
  autosave.isRecovering = false
  autosaveCart(till)
}
