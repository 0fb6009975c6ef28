import { useQuery } from '@tanstack/react-query'
import { useEffect, useRef } from 'react'
import { type CartLine, isRefundLine, productOf } from '@/sale/cart/cartLine'
import { readProductsByIds } from '@/terminal/catalogue/productsByIds'

/** How products are tracked, by product id: "serial", "batch" or "none". */
export type TrackingModes = Record<string, string>

/**
 * The picks of the serial picker, by product id. Both lists have the same length and order.
 */
export type SerialPickMap = Record<string, { unitIds: string[]; labels: string[] }>

/**
 * Lines that come from the catalogue bring their mode along, also without a network; only those of loaded
 * documents are looked up.
 */
export function useTrackingModes(cart: CartLine[]): TrackingModes {
  const known = Object.fromEntries(
    cart.flatMap(({ productId, trackingMode }) => (trackingMode ? [[productId, trackingMode]] : [])),
  )
  const ids = [...new Set(cart.flatMap((line) => productOf(line) ?? []))].filter((id) => !known[id]).sort()
  const { data } = useQuery({
    queryKey: ['pos-cart-tracking-modes', ids.join(',')],
    enabled: ids.length > 0,
    queryFn: async (): Promise<TrackingModes> => {
      const products = await readProductsByIds(ids)
      return Object.fromEntries(products.map(({ id, tracking_mode }) => [id, tracking_mode ?? 'none']))
    },
  })
  return { ...data, ...known }
}

/** Batches have no units of their own to pick, and goods that come back are not taken from the shelf. */
export const serialLines = (cart: CartLine[], modes: TrackingModes) =>
  cart.filter((line) => modes[line.productId] === 'serial' && !isRefundLine(line))

export const unpickedLines = (cart: CartLine[], modes: TrackingModes) =>
  serialLines(cart, modes).filter((line) => (line.selectedUnitIds?.length ?? 0) !== line.quantity)

/** Shares the picks of each product out over its lines, so that no unit leaves the shop twice. */
export function applyPicks(cart: CartLine[], picks: SerialPickMap, modes: TrackingModes): CartLine[] {
  const given: Record<string, number> = {}
  return cart.map((line) => {
    const picked = picks[line.productId]
    if (!picked || isRefundLine(line)) return line
    const from = given[line.productId] ?? 0
    const to = from + line.quantity
    given[line.productId] = to
    return {
      ...line,
      selectedUnitIds: picked.unitIds.slice(from, to),
      selectedUnitLabels: picked.labels.slice(from, to),
      trackingMode: modes[line.productId] ?? line.trackingMode,
    }
  })
}

/**
 * Opens the serial picker when tracked goods come into the cart, once for each state of the cart: a cashier who
 * cancels is not asked again until a quantity changes.
 */
export function useSerialPrompt(unpicked: CartLine[], isBusy: boolean, openPicker: () => void): void {
  const prompted = useRef('')
  const signature = unpicked
    .map(({ productId, quantity }) => `${productId}:${quantity}`)
    .sort()
    .join('|')
  useEffect(() => {
    if (!signature) prompted.current = ''
    if (isBusy || signature === prompted.current) return
    prompted.current = signature
    openPicker()
  }, [signature, isBusy, openPicker])
}
