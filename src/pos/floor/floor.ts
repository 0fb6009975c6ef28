import { useQuery } from '@tanstack/react-query'
import { queryClient } from '@/core/routes/queryClient'
import type { Row } from '@/core/writes'
import { isWithoutLine } from '@/device/queue/uploadErrors'
import { readExtras } from '@/device/storedExtras'
import { type ActionReply, askAtTill } from '@/device/terminalProxy'
import { listLocalHeldOrders } from '@/terminal/queue/heldOrders'

export type Floor = Omit<ActionReply<'read_floor'>, 'ok'> & {
  /** When the backend was last asked. Null for what an earlier download has left on the device. */
  readAt: Date | null
  /** Nobody answers now: other tills may have seated guests since. */
  isOld: boolean
}
export type FloorTable = Floor['tables'][number]

/** Another till seats and frees tables while the plan is looked at. */
const READ_EVERY_MS = 15_000

const keyOf = (branchId: string) => ['pos-floor-tables', branchId]

export function useFloor(branchId: string) {
  return useQuery({
    queryKey: keyOf(branchId),
    queryFn: () => readFloor(branchId),
    refetchInterval: READ_EVERY_MS,
    // Without a line it is the best that there is, hours later too.
    gcTime: Number.POSITIVE_INFINITY,
  })
}

export async function readFloor(branchId: string): Promise<Floor> {
  try {
    if (!navigator.onLine) throw new TypeError('Failed to fetch')
    const floor = await askAtTill('read_floor', branchId, {})
    return { ...floor, readAt: new Date(), isOld: false }
  } catch (error) {
    if (!isWithoutLine(error)) throw error
    const known = queryClient.getQueryData<Floor>(keyOf(branchId)) ?? (await storedFloor(branchId))
    return { ...known, tables: await withOwnOrders(branchId, known.tables), isOld: true }
  }
}

/** What this till has ordered since is on its way to the backend. */
async function withOwnOrders(branchId: string, tables: FloorTable[]): Promise<FloorTable[]> {
  const waiting = (await listLocalHeldOrders(branchId)).filter(({ open_order }) => open_order)
  return tables.map((table) => {
    const own = waiting.find(({ table_id }) => table_id === table.id)
    if (!own || table.orders.length > 0) return table
    const order = { id: own.id, order_number: null, total_amount: 0, created_at: own.held_at }
    return { ...table, status: isFree(table) ? 'ordered' : table.status, orders: [order] }
  })
}

async function storedFloor(branchId: string): Promise<Floor> {
  const [floors, sections, fixtures, tables] = await Promise.all([
    readExtras<Row<'floor_plans'>>('floor_plans', branchId),
    readExtras<Row<'floor_sections'>>('floor_sections', branchId),
    readExtras<Row<'floor_fixtures'>>('floor_fixtures', branchId),
    readExtras<Row<'pos_tables'>>('pos_tables', branchId),
  ])
  return {
    floors: floors.sort((one, other) => (one.floor_level ?? 0) - (other.floor_level ?? 0)),
    sections,
    fixtures,
    tables: tables.map((table) => ({ ...table, waiter_name: null, orders: [] })),
    sectionIds: [],
    readAt: null,
    isOld: true,
  }
}

export const isFree = ({ status }: Pick<FloorTable, 'status'>): boolean => status === 'available'

/** Guests sit there, or are expected. */
export const isInUse = ({ status }: Pick<FloorTable, 'status'>): boolean =>
  !['available', 'closed', 'cleaning'].includes(status)

/** "2" comes before "10". */
export const byNumber = (one: FloorTable, other: FloorTable): number =>
  one.table_number.localeCompare(other.table_number, 'en', { numeric: true })

const isLeftOut = (table: FloorTable) => !table.floor_plan_id && (isInUse(table) || table.orders.length > 0)

const NO_FLOOR = { id: '', name: 'On no floor', floor_level: Number.MAX_SAFE_INTEGER }

/**
 * Guests may sit at a table that stands on none of them: the first floor was drawn after they had come, or the office took
 * the table away while a till had no line.
 */
export const floorsToShow = ({
  floors,
  tables,
}: Floor): Pick<Row<'floor_plans'>, 'id' | 'name' | 'floor_level'>[] =>
  floors.length > 0 && tables.some(isLeftOut) ? [...floors, NO_FLOOR] : floors

/** What this terminal shows of a floor. Without a floor: the tables that stand on none. */
export function tablesOn({ tables, sectionIds }: Floor, floorId: string | null): FloorTable[] {
  const shown =
    floorId === NO_FLOOR.id
      ? tables.filter(isLeftOut)
      : tables
          .filter(({ floor_plan_id }) => floor_plan_id === floorId)
          .filter(({ section_id }) => sectionIds.length === 0 || sectionIds.includes(section_id ?? ''))
  return shown.sort(byNumber)
}

/** Nobody has placed the tables: they stand in rows, each as large as its party. */
export const isPlaced = (tables: readonly FloorTable[], fixtureCount: number): boolean =>
  fixtureCount > 0 || tables.some(({ pos_x, pos_y }) => pos_x || pos_y)

const SIZES: [seats: number, size: number][] = [
  [2, 60],
  [4, 80],
  [6, 90],
]
const LARGEST = 100

export const sizeInRows = (capacity: number): number =>
  SIZES.find(([seats]) => capacity <= seats)?.[1] ?? LARGEST

/** A table that was turned by a quarter stands upright. What is written on it doesn't turn. */
export function placeOf({ pos_x, pos_y, width, height, rotation }: FloorTable) {
  const [wide, high] = [width || 80, height || 80]
  const place = { x: pos_x ?? 0, y: pos_y ?? 0, width: wide, height: high }
  if ((rotation ?? 0) % 180 !== 90) return place
  return {
    x: place.x + (wide - high) / 2,
    y: place.y + (high - wide) / 2,
    width: high,
    height: wide,
  }
}
