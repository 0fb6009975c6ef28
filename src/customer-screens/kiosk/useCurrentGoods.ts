/*
 * Keeps the cart in step with the catalogue: `currentLines` reprices the lines and leaves out
 * those without a row, and the hook warns of the missing ones and writes the result back. That
 * write runs the effect once more, which comes to rest because unchanged lines return as the same
 * objects.
 */
import { useEffect } from 'react'
import { sumAdjustments } from '@/pos/lines/modifiers'
import type { Cart } from '@/sale/cart/useCart'
import { roundCents } from '@/shared/money'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import type { usePOSCatalog } from '@/terminal/catalogue/usePOSCatalog'
import { notify } from '@/ui/layers/toast'
import type { KioskLine } from './kioskOrder'

type Catalogue = Pick<ReturnType<typeof usePOSCatalog>, 'products' | 'isUsingOfflineCatalog'>

/** The till will bill the prices of the moment, and nothing that has left the menu. The order says so at once. */
export function useCurrentGoods({ cart: lines, setCart }: Cart, catalogue: Catalogue): void {
  const { products, isUsingOfflineCatalog } = catalogue
  // An empty or offline catalogue says nothing about what is sold; taken at its word, an empty one
  // would clear the order.
  const isCurrent = products.length > 0 && !isUsingOfflineCatalog
  useEffect(() => {
    if (!isCurrent || lines.length === 0) return
    const { current, gone } = currentLines(lines, products)
    if (gone.length > 0) {
      notify.warning(`${gone.map(({ name }) => name).join(', ')}: not available any more`, {
        description: 'It was taken off your order.',
      })
    }
    // The length shows lines taken off, identity those repriced.
    if (current.length < lines.length || current.some((line, at) => line !== lines[at])) setCart(current)
  }, [isCurrent, products, lines, setCart])
}

/** Lines of which nothing has changed stay the same objects. */
export function currentLines(lines: readonly KioskLine[], products: readonly CatalogueRow[]) {
  const rows = new Map(products.map((row) => [row.product.id, row]))
  const current = lines.flatMap((line) => {
    const row = rows.get(line.productId)
    if (!row) return []
    // A row at 45 with choices worth 8 gives 53.
    const price = roundCents(row.price + sumAdjustments(line.choices ?? []))
    return price === line.price ? line : { ...line, price, basePrice: price }
  })
  return { current, gone: lines.filter(({ productId }) => !rows.has(productId)) }
}
