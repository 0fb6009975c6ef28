import { useQuery } from '@tanstack/react-query'
import { useCallback, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { subscribeKdsRelay } from '@/device/kitchen/kdsRelay'
import type { KitchenBump } from '@/shared/kitchenMove'
import { notify } from '@/ui/layers/toast'
import { dishOf, findKnownSales, type KitchenBoardItem, linesOfTicket, salesOf } from './kitchenLines'

const LOOK_FOR_SALES_EVERY_MS = 15_000

interface RelayOptions {
  branchId: string
  stationId?: string
  /** What the backend has given to the board. */
  lines: readonly KitchenBoardItem[]
  /** Whether the board may ask the backend which of the orders it knows. */
  mayAsk: boolean
  /** Does to a row what was done to its line before the backend had it. */
  onBumpLater: (line: KitchenBoardItem, bumps: readonly KitchenBump[]) => void
}

/**
 * Lines that come from the tills of this device, before the backend holds them. They stay until it does: a kitchen goes
 * on without a line, and cooks nothing twice when it is back.
 */
export function useRelayLines({ branchId, stationId, lines, mayAsk, onBumpLater }: RelayOptions) {
  const [relayed, setRelayed] = useState<readonly KitchenBoardItem[]>([])
  const received = useRef(new Set<string>())

  useEffect(
    () =>
      subscribeKdsRelay((ticket) => {
        const mark = `${ticket.saleId} ${ticket.sentAt}`
        if (ticket.branchId !== branchId || received.current.has(mark)) return
        received.current.add(mark)
        const items = linesOfTicket(ticket, stationId)
        if (items.length === 0) return
        setRelayed((before) => [...before, ...items])
        const where = ticket.tableNumber ? `Table ${ticket.tableNumber}` : ticket.orderType || 'Order'
        notify.info('New order received', { description: `${items.length} item(s) — ${where}` })
      }),
    [branchId, stationId],
  )

  const waiting = [...new Set(relayed.map(({ sale_id }) => sale_id))]
  const { data: found } = useQuery({
    queryKey: ['order_items', 'known-sales', waiting],
    queryFn: () => findKnownSales(waiting),
    enabled: mayAsk && waiting.length > 0,
    refetchInterval: LOOK_FOR_SALES_EVERY_MS,
  })
  const known = useMemo(() => new Set([...salesOf(lines), ...(found ?? [])]), [lines, found])

  const settle = useEffectEvent(() => {
    const arrived = relayed.filter(({ sale_id }) => known.has(sale_id))
    if (arrived.length === 0) return
    setRelayed((before) => before.filter((line) => !arrived.includes(line)))
    for (const [row, bumps] of bumpsToRepeat(arrived, lines)) onBumpLater(row, bumps)
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: these are what it looks at
  useEffect(() => settle(), [known, relayed])

  const bump = useCallback(
    (id: string, status: KitchenBump) =>
      setRelayed((before) => before.map((line) => (line.id === id ? { ...line, status } : line))),
    [],
  )
  const shown = useMemo(
    () =>
      relayed.filter(
        ({ sale_id, status }) => !known.has(sale_id) && (status === 'pending' || status === 'preparing'),
      ),
    [relayed, known],
  )
  return { relayed: shown, bump }
}

/** What cooks did to lines of a ticket, for the rows that have come in their place: else it would all be cooked again. */
export function bumpsToRepeat(
  relayed: readonly KitchenBoardItem[],
  rows: readonly KitchenBoardItem[],
): [KitchenBoardItem, KitchenBump[]][] {
  const free = rows.filter(({ status }) => status === 'pending')
  return relayed.flatMap((line): [KitchenBoardItem, KitchenBump[]][] => {
    if (line.status === 'pending') return []
    const place = free.findIndex(
      (row) =>
        [row.sale_id, row.sales.client_sale_id].includes(line.sale_id) &&
        row.quantity === line.quantity &&
        dishOf(row).name === dishOf(line).name,
    )
    if (place < 0) return []
    const [row] = free.splice(place, 1)
    const last = line.status as KitchenBump
    return [[row!, last === 'preparing' ? ['preparing'] : ['preparing', last]]]
  })
}
