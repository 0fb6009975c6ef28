import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { callServerFunction } from '@/core/serverFunctions'
import { updateExpected } from '@/core/writes'
import { backendNow } from '@/device/backendClock'
import type { KitchenTicket } from '@/sale/kitchenTicket'
import { groupBy } from '@/shared/groupBy'
import { type KitchenBump, kitchenMove, statusBefore } from '@/shared/kitchenMove'

/** One line on the board: a row of the backend, or an item of a ticket that the backend doesn't know of yet. */
export interface KitchenBoardItem {
  id: string
  sale_id: string
  product_id: string | null
  quantity: number
  status: string
  notes: string | null
  created_at: string
  /** Null shows it on every station. */
  kitchen_station_id: string | null
  /** It was on the fire when the waiter took it off the order. */
  is_taken_off?: boolean
  products: { name: string } | null
  sales: {
    order_number: string | null
    table_number: string | null
    order_type: string | null
    client_sale_id?: string | null
    /** Rung up to try the till out: nobody waits for it. */
    is_sandbox?: boolean
  }
  modifiers?: { name: string; quantity?: number }[]
  removed_ingredients?: string[]
  special_note?: string
}

export interface BoardStation {
  id: string
  workflow_order: number | null
}

/** Where a screen opened from a station's link reads and writes. */
export interface StationLink {
  branchId: string
  stationId: string
  token: string
}

const SHOWN_PAYMENT_STATES = ['pending', 'paid', 'completed']

/** An order from which the last dish is taken off is void. Whoever is cooking that has to see it. */
const isShown = ({ is_taken_off, sales }: { is_taken_off: boolean; sales: { payment_status: string } }) =>
  is_taken_off || SHOWN_PAYMENT_STATES.includes(sales.payment_status)

/** Older lines are left over from a day on which nobody pressed Complete. */
const SHOWN_FOR_MS = 24 * 60 * 60 * 1000

/** What the branch has to make, or one of its stations, the longest waiting first. */
export async function fetchKitchenOrders(branchId: string, stationId?: string): Promise<KitchenBoardItem[]> {
  const since = new Date(backendNow().getTime() - SHOWN_FOR_MS).toISOString()
  const rows = await readAllPages((from, to) => {
    const lines = backendClient
      .from('order_items')
      .select(
        `id, sale_id, product_id, quantity, status, notes, created_at, kitchen_station_id, is_taken_off, products(name),
         sales!inner(order_number, table_number, order_type, client_sale_id, payment_status, is_sandbox)`,
      )
      .in('status', ['pending', 'preparing'])
      .gte('created_at', since)
      .eq('sales.branch_id', branchId)
      .in('sales.payment_status', [...SHOWN_PAYMENT_STATES, 'voided'])
    const shown = stationId
      ? lines.or(`kitchen_station_id.eq.${stationId},kitchen_station_id.is.null`)
      : lines
    return shown.order('created_at').order('id').range(from, to)
  })
  return rows.filter(isShown)
}

/** The stations that hand work on to one another. */
export async function readBoardStations(branchId: string): Promise<BoardStation[]> {
  const { data } = await backendClient
    .from('kitchen_stations')
    .select('id, workflow_order')
    .eq('branch_id', branchId)
    .eq('is_active', true)
    .order('workflow_order')
    .throwOnError()
  return data
}

interface StatusChange {
  line: KitchenBoardItem
  bump: KitchenBump
  stations: readonly BoardStation[]
  /** The cook who is signed in, if anybody is. */
  userId?: string
  link?: StationLink
}

/** Only from the state that the board shows: two cooks who complete one line would hand it over twice. */
export async function updateKitchenItemStatus({
  line,
  bump,
  stations,
  userId,
  link,
}: StatusChange): Promise<void> {
  if (link) {
    await callServerFunction('update-kds-item', {
      ...link,
      itemId: line.id,
      newStatus: bump,
      currentStationId: line.kitchen_station_id,
    })
    return
  }
  const { status, stationId, isPrepared } = kitchenMove(bump, line.kitchen_station_id, stations)
  await updateExpected(
    'order_items',
    line.id,
    { status: statusBefore(bump), kitchen_station_id: line.kitchen_station_id },
    {
      status,
      ...(stationId && { kitchen_station_id: stationId }),
      ...(isPrepared && { prepared_at: new Date().toISOString(), prepared_by: userId ?? null }),
    },
  )
}

/** The lines of a ticket that this board shows. */
export function linesOfTicket(ticket: KitchenTicket, stationId?: string): KitchenBoardItem[] {
  return ticket.items
    .filter(({ kitchenStationId }) => !stationId || !kitchenStationId || kitchenStationId === stationId)
    .map((item) => ({
      id: item.id,
      sale_id: ticket.saleId,
      product_id: item.productId,
      quantity: item.quantity,
      status: item.status,
      notes: item.notes ?? null,
      created_at: ticket.sentAt,
      kitchen_station_id: item.kitchenStationId,
      products: { name: item.productName },
      sales: {
        order_number: ticket.orderNumber,
        table_number: ticket.tableNumber ?? null,
        order_type: ticket.orderType,
      },
      modifiers: item.modifiers,
      removed_ingredients: item.removedIngredients,
      special_note: item.specialNote,
    }))
}

const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i

/** Which of these orders the backend has kitchen lines of, whatever has become of them, under the id that a till gave. */
export async function findKnownSales(saleIds: readonly string[]): Promise<Set<string>> {
  const known = async (column: 'id' | 'client_sale_id', ids: readonly string[]) => {
    if (ids.length === 0) return []
    const { data } = await backendClient
      .from('sales')
      .select('id, client_sale_id, order_items!inner(id)')
      .in(column, ids)
      .limit(1, { referencedTable: 'order_items' })
      .throwOnError()
    return data.map((sale) => sale[column])
  }
  // An order that was taken without a line has an id of the till's own, which is no uuid.
  const [byId, byClientId] = await Promise.all([
    known(
      'id',
      saleIds.filter((id) => UUID.test(id)),
    ),
    known('client_sale_id', saleIds),
  ])
  return new Set([...byId, ...byClientId].filter((id) => id !== null))
}

/** The orders whose lines the backend has given to the board itself. */
export const salesOf = (lines: readonly KitchenBoardItem[]): Set<string> =>
  new Set(
    lines.flatMap(({ sale_id, sales }) => (sales.client_sale_id ? [sale_id, sales.client_sale_id] : sale_id)),
  )

export interface Dish {
  name: string
  /** Extras, as they are written on the ticket. */
  added: string[]
  left: string[]
  /** What a guest has asked for in words. */
  special?: string
  notes: string[]
}

/**
 * What a cook reads of a line. Rows of the backend hold all wishes in their notes, one a line, in the words that tickets
 * print; what has no product has its name there too, before them.
 */
export function dishOf(line: KitchenBoardItem): Dish {
  const notes = line.notes?.split('\n').filter(Boolean) ?? []
  const name = line.products?.name ?? notes.shift() ?? 'Unknown'
  const wishes = (mark: string) =>
    notes.filter((note) => note.startsWith(mark)).map((note) => note.slice(mark.length))
  return {
    name,
    added: [
      ...(line.modifiers ?? []).map(({ name, quantity = 1 }) =>
        quantity > 1 ? `${quantity}x ${name}` : name,
      ),
      ...wishes('+ '),
    ],
    left: [...(line.removed_ingredients ?? []), ...wishes('NO ')],
    special: line.special_note,
    notes: notes.filter((note) => !/^(\+|NO) /.test(note)),
  }
}

const OVERDUE_MINUTES = 10

export const ageMinutes = ({ created_at }: KitchenBoardItem, now: number): number =>
  Math.max(0, Math.floor((now - Date.parse(created_at)) / 60_000))

export const isOverdue = (line: KitchenBoardItem, now: number) => ageMinutes(line, now) >= OVERDUE_MINUTES

export const isStale = (line: KitchenBoardItem, now: number) =>
  line.status === 'pending' && isOverdue(line, now)

/** One card for each order, in the order of their first lines. */
export const ordersOf = (lines: readonly KitchenBoardItem[]): [string, KitchenBoardItem[]][] => [
  ...groupBy(lines, ({ sale_id }) => sale_id),
]
