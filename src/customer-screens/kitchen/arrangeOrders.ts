/** Less than this is not worth a card's way to another column: somebody reads it where it stands. */
const WORTH_MOVING_PX = 200

/**
 * Which orders stand in which column, from the top. An order comes below the shortest column and stays there, for a hand may be
 * on its way to it. Only the last of a column moves to another, where it stands higher up.
 */
export function arrangeOrders(
  before: readonly (readonly string[])[],
  orders: readonly string[],
  heightOf: (order: string) => number,
): string[][] {
  const open = new Set(orders)
  const columns = before.map((column) => column.filter((order) => open.has(order)))
  const heights = columns.map((column) => column.reduce((sum, order) => sum + heightOf(order), 0))
  const put = (order: string, at: number) => {
    columns[at]!.push(order)
    heights[at]! += heightOf(order)
  }
  const shortest = () => heights.indexOf(Math.min(...heights))

  const placed = new Set(columns.flat())
  for (const order of orders) if (!placed.has(order)) put(order, shortest())

  for (;;) {
    const tops = columns.map(
      (column, at) => heights[at]! - (column.length > 0 ? heightOf(column.at(-1)!) : 0),
    )
    const lowest = tops.indexOf(Math.max(...tops))
    const free = shortest()
    if (tops[lowest]! - heights[free]! < WORTH_MOVING_PX) return columns
    const order = columns[lowest]!.pop()!
    heights[lowest] = tops[lowest]!
    put(order, free)
  }
}
