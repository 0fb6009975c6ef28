import { type ReactNode, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { arrangeOrders } from './arrangeOrders'

const LEAST_WIDTH_PX = 320
const GAP_PX = 12

interface OrderColumnsProps {
  /** One card for each order, the longest waiting first. */
  cards: readonly (readonly [order: string, card: ReactNode])[]
}

/** Cards of very different heights, without gaps: one long order leaves its neighbours room for many short ones. */
export function OrderColumns({ cards }: OrderColumnsProps) {
  const area = useRef<HTMLDivElement>(null)
  const [columns, setColumns] = useState<readonly (readonly string[])[]>([[]])
  const cardOf = new Map(cards)
  const placed = new Set(columns.flat())
  // They stand in the first column until they have been measured, which nobody sees.
  const arriving = [...cardOf.keys()].filter((order) => !placed.has(order))

  const settle = useEffectEvent(() => {
    const { clientWidth, children } = area.current!
    const count = Math.max(1, Math.floor((clientWidth + GAP_PX) / (LEAST_WIDTH_PX + GAP_PX)))
    const heights = new Map<string, number>()
    for (const column of children) {
      for (const card of column.children as HTMLCollectionOf<HTMLElement>)
        heights.set(card.dataset.order!, card.offsetHeight + GAP_PX)
    }
    // How high a card is follows from how wide its column is.
    const next =
      count === columns.length
        ? arrangeOrders(columns, [...cardOf.keys()], (order) => heights.get(order) ?? 0)
        : Array.from({ length: count }, () => [])
    if (next.join('|') !== columns.join('|')) setColumns(next)
  })
  useLayoutEffect(() => settle())
  useLayoutEffect(() => {
    const observer = new ResizeObserver(() => settle())
    observer.observe(area.current!)
    return () => observer.disconnect()
  }, [])

  return (
    <div ref={area} className="flex items-start" style={{ gap: GAP_PX }}>
      {columns.map((column, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a column is nothing but its place
        <div key={at} className="grid min-w-0 flex-1 grid-cols-1" style={{ gap: GAP_PX }}>
          {[...column, ...(at === 0 ? arriving : [])].map(
            (order) =>
              cardOf.has(order) && (
                <div key={order} data-order={order}>
                  {cardOf.get(order)}
                </div>
              ),
          )}
        </div>
      ))}
    </div>
  )
}
