import { queryClient } from '@/core/routes/queryClient'
import { getTerminalAuth } from '@/device/terminalAuth'
import { askForBranch } from '@/device/terminalProxy'
import { isRefundLine, type NewCartLine, productOf } from '@/sale/cart/cartLine'
import { withinStock } from '@/sale/cart/stockEnforcement'
import { afterPaint } from '@/ui/afterPaint'
import { notify } from '@/ui/layers/toast'
import type { Till } from '../till'

/** Tills stay open for weeks, and their branch may change its mind meanwhile. */
const SETTING_FRESH_MS = 5 * 60_000
/** After that the customer has been told his total. */
const ANSWER_LIMIT_MS = 3000

interface RungUp {
  till: Till
  branchId: string
  productId: string
  line: NewCartLine
}

/** Asked for one after the other: on a slow line they would take the connections that sales need. */
const due: RungUp[] = []
let isChecking = false

/**
 * Where a branch doesn't sell what its stock lacks, takes off again what has just been rung up. It asks behind the sale:
 * no tap waits for the count, and without an answer the sale stands.
 */
export function keepToStock(till: Till, line: NewCartLine): void {
  const branchId = till.read().place.session?.branch_id
  const productId = productOf(line)
  if (!branchId || !productId || isRefundLine(line) || !navigator.onLine) return
  due.push({ till, branchId, productId, line })
  if (!isChecking) afterPaint(() => void checkDue())
}

async function checkDue(): Promise<void> {
  if (isChecking) return
  isChecking = true
  try {
    for (let next = due.shift(); next; next = due.shift()) await check(next)
  } catch (error) {
    due.length = 0
    console.warn('[POS] Sold without a look at the stock:', error)
  } finally {
    isChecking = false
  }
}

async function check({ till, branchId, productId, line }: RungUp): Promise<void> {
  if (!(await blocksSales(branchId))) return
  const stock = await readRows('branch_stock', branchId, productId)
  // A backend of an earlier release sends the whole stock.
  const counted = stock.find(({ product_id }) => product_id === productId)
  // Money may be changing hands by now, for the total that the customer was told.
  const isPaying = till.read().dialogs.payment || till.cart.readCart().chargedTender
  if (!counted || isPaying) return
  const { lines } = till.cart.readCart()
  const allowed = withinStock(lines, productId, Number(counted.quantity ?? 0), line.quantity)
  if (allowed === lines) return
  till.cart.setCart(allowed)
  notify.error(`${line.name} is out of stock`, { id: `stock ${productId}` })
}

const blocksSales = (branchId: string) =>
  queryClient.fetchQuery({
    queryKey: ['branch-stock-enforcement', branchId],
    queryFn: async () => {
      const [branch] = await readRows('branches', branchId)
      return branch?.stock_enforcement === 'block'
    },
    staleTime: SETTING_FRESH_MS,
    retry: false,
  })

async function readRows(table: string, branchId: string, productId?: string) {
  const auth = getTerminalAuth({ branchId })
  const options = { timeoutMs: ANSWER_LIMIT_MS }
  return (await askForBranch('fetch_tenant_table', branchId, auth, { table, productId }, options)).rows
}
