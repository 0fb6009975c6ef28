import { useQuery } from '@tanstack/react-query'
import { backendClient } from '@/core/backendClient'
import { notify } from '@/ui/toast'
import { type CartLine, isRefundLine, type NewCartLine, packSize } from './cartLine'
import { addQuantities } from './typedQuantity'

/** Whether a branch sells what its stock says it doesn't have. */
export type StockEnforcementMode = 'warn' | 'block'

interface EnforcementSource {
  branchId: string | null | undefined
  /** A signed-in terminal sells on; what the count says is for the back office. */
  hasTerminalIdentity: boolean
  /** From the branch's record, where the till holds it. */
  branchSetting?: string | null
}

const SETTING_FRESH_MS = 5 * 60 * 1000

export function useStockEnforcement({
  branchId,
  hasTerminalIdentity,
  branchSetting,
}: EnforcementSource): StockEnforcementMode | undefined {
  const { data } = useQuery({
    queryKey: ['branch-stock-enforcement', branchId],
    enabled: Boolean(branchId) && !hasTerminalIdentity,
    staleTime: SETTING_FRESH_MS,
    queryFn: async (): Promise<StockEnforcementMode> => {
      if (branchSetting) return toMode(branchSetting)
      const { data: branch, error } = await backendClient
        .from('branches')
        .select('stock_enforcement')
        .eq('id', branchId!)
        .maybeSingle()
      if (error) throw error
      return toMode(branch?.stock_enforcement)
    },
  })
  return data
}

const toMode = (setting: string | null | undefined): StockEnforcementMode =>
  setting === 'block' ? 'block' : 'warn'

/**
 * Takes one unit off the product's last line when the cart holds more than the branch has. Of weighed goods it takes as
 * much as has just been added: a part of what lies on the scale would go unpaid.
 */
export function withinStock(
  lines: CartLine[],
  productId: string,
  available: number,
  justAdded?: number,
): CartLine[] {
  const takesStock = (line: CartLine) => line.productId === productId && !isRefundLine(line)
  const inCart = addQuantities(...lines.filter(takesStock).map((line) => line.quantity * packSize(line)))
  const at = lines.findLastIndex(takesStock)
  const last = lines[at]
  if (!last || inCart <= available) return lines
  const quantity = addQuantities(last.quantity, -((last.typedUnit && justAdded) || 1))
  return quantity > 0 ? lines.with(at, { ...last, quantity }) : lines.toSpliced(at, 1)
}

interface StockedCart {
  readCart: () => { lines: CartLine[] }
  setCart: (lines: CartLine[]) => void
}

/** Runs behind the sale: a count that can't be read holds nobody up. */
export async function enforceStock(
  { readCart, setCart }: StockedCart,
  branchId: string,
  line: Pick<NewCartLine, 'productId' | 'name' | 'quantity'>,
): Promise<void> {
  const { data: stock, error } = await backendClient
    .from('branch_stock')
    .select('quantity')
    .eq('branch_id', branchId)
    .eq('product_id', line.productId)
    .maybeSingle()
  if (error || !stock) return
  const { lines } = readCart()
  const allowed = withinStock(lines, line.productId, Number(stock.quantity ?? 0), line.quantity)
  if (allowed === lines) return
  setCart(allowed)
  notify.error(`${line.name} is out of stock`)
}
