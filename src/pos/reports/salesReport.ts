/*
 * Adds up what a branch sold in a span of days, starting from the backend's sums if it answers and
 * from zero if it doesn't. readSalesReport collects the waiting sales first, sends their ids with
 * the question and adds those that the reply doesn't list as arrived. Without a reply it adds the
 * cached history and whatever the queue holds beyond it. Both ways end in addSales, which works on
 * copies, so neither the reply nor the empty sums are changed.
 */
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { type CachedSaleItems, countsAsSold } from '@/device/history/cachedSales'
import { cachedSalesOfDays } from '@/device/history/readSales'
import { isQueuedSale, isWaiting, type QueuedSale } from '@/device/queue/queueRecords'
import { readOfflineRoster } from '@/device/staff/offlineRoster'
import { type ActionReply, askAtTill } from '@/device/terminalProxy'
import { roundCents } from '@/shared/money'
import { sastDateString } from '@/shared/tradingDay'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { readWholeQueue } from '@/terminal/queue/emergencySales'
import type { Days } from './reportPeriod'

type Reply = ActionReply<'read_sales_report'>

/** What the branch has sold in some days: by payment method, by product (best first) and by member of staff. */
export interface SalesReport extends Pick<Reply, 'totals' | 'methods' | 'products' | 'staff'> {
  /** Only what this device knows of. */
  isOffline: boolean
}

/** A year of a busy branch takes seconds. */
const ANSWER_LIMIT_MS = 20_000

/** Backend and device add up by the same rules, and a sale that both know counts once. */
export async function readSalesReport(
  branchId: string,
  days: Days,
  catalogue: readonly CatalogueRow[],
): Promise<SalesReport> {
  // The queue has to be read before the backend is asked. A sale that gets through in between is
  // then listed as arrived or added from here; read afterwards, it could have left the queue and
  // be missing from both.
  const waiting = await waitingSales(branchId, days)
  // A refusal or a timeout isn't passed on to the caller: the report is counted on the device and
  // marked as offline.
  const report = await askForReport(branchId, days, waiting).catch((error) => {
    console.warn('[POS Reports] counted on this device:', error)
    return null
  })
  const arrived = new Set(report?.arrived)
  const added = report
    ? waiting.filter(({ client_sale_id }) => !arrived.has(client_sale_id)).map(fromQueue)
    : await salesOnDevice(branchId, days, waiting)
  // Names are needed just for sales added here, since those in the reply come with theirs.
  const { waiters } = added.length > 0 ? await readOfflineRoster(branchId) : { waiters: [] }
  const sums = addSales(report ?? NOTHING_SOLD, added, { catalogue, waiters })
  return { ...sums, isOffline: report === null }
}

async function askForReport(branchId: string, { from, to }: Days, waiting: readonly QueuedSale[]) {
  if (!navigator.onLine) return null
  const fields = { from, to, waiting: waiting.map(({ client_sale_id }) => client_sale_id) }
  return askAtTill('read_sales_report', branchId, fields, { timeoutMs: ANSWER_LIMIT_MS })
}

/**
 * Queued and cached sales both have to fit these shapes, so every field may be missing; addSales
 * takes a missing number as 0.
 */
interface SoldLine {
  product_id?: string | null
  product_name?: string | null
  quantity?: number | null
  unit_price?: number | null
  subtotal?: number | null
}

interface SoldHeader {
  total_amount?: number | null
  subtotal?: number | null
  tax_amount?: number | null
  discount_amount?: number | null
  tip_amount?: number | null
  payment_method?: string | null
  waiter_id?: string | null
  user_id?: string | null
}

export interface Sold {
  sale: SoldHeader
  lines: readonly SoldLine[]
}

const fromQueue = ({ sale, sale_items }: QueuedSale): Sold => ({ sale, lines: sale_items })

async function waitingSales(branchId: string, { from, to }: Days): Promise<QueuedSale[]> {
  const queue = (await readWholeQueue()).filter(isQueuedSale)
  return queue.filter((record) => {
    const { sale, created_at, discarded } = record
    // A trading day given to the sale goes before the day of its creation. Days are compared as
    // text, which works because year, month and day stand in that order with fixed widths; both
    // ends belong to the span.
    const day = sale.effective_trading_date ?? sastDateString(sale.created_at ?? created_at)
    const counts = isWaiting(record) && !discarded && sale.payment_status !== 'voided'
    return counts && sale.branch_id === branchId && day >= from && day <= to
  })
}

async function salesOnDevice(branchId: string, days: Days, waiting: readonly QueuedSale[]): Promise<Sold[]> {
  const known = await cachedSalesOfDays(branchId, days.from, days.to)
  // Taken from all cached sales, before those that don't count are filtered out. Otherwise the
  // queued copy of such a sale would look unknown and be added after all.
  const held = new Set(known.map(({ id, client_sale_id }) => client_sale_id ?? id))
  const sold = known.filter(countsAsSold)
  const stored = await offlineStorage.getEach<CachedSaleItems>(
    STORES.SALE_ITEMS_HISTORY,
    sold.map(({ id }) => id),
  )
  // Lines are found by sale id and not by position. A sale whose lines aren't stored still counts
  // in the totals, by method and by staff, but adds nothing to the products.
  const linesOf = new Map(stored.map(({ sale_id, items }) => [sale_id, items as SoldLine[]]))
  return [
    ...sold.map((sale) => ({ sale, lines: linesOf.get(sale.id) ?? [] })),
    // Most of them have copies among the others.
    ...waiting.filter(({ client_sale_id }) => !held.has(client_sale_id)).map(fromQueue),
  ]
}

type Sums = Omit<SalesReport, 'isOffline'>

const NOTHING_SOLD: Sums = {
  totals: { count: 0, orders: 0, total: 0, subtotal: 0, vat: 0, discount: 0, tips: 0 },
  methods: [],
  products: [],
  staff: [],
}

interface Names {
  catalogue: readonly CatalogueRow[]
  waiters: readonly { id: string; full_name: string }[]
}

/** Adds sales to sums that are known, and sorts what is ranked. */
export function addSales(known: Sums, sales: readonly Sold[], { catalogue, waiters }: Names): Sums {
  const totals = { ...known.totals }
  const methods = groupsOf(known.methods, ({ method }) => method)
  const products = groupsOf(known.products, productKey)
  const staff = groupsOf(known.staff, ({ id }) => id ?? '')
  const listed = new Map(sales.length > 0 ? catalogue.map((row) => [row.product_id, row.product]) : [])
  for (const { sale, lines } of sales) {
    const total = sale.total_amount ?? 0
    // Tells a sale from a mere return. A loaf of 18 brought back against a cola of 10 totals -8
    // but has a line above zero, so it is an order; the loaf alone is not.
    const sells = total > 0 || lines.some(({ subtotal }) => (subtotal ?? 0) > 0)
    // Shared by the totals and the staff row, so it may hold just the names that both of them
    // have.
    const amounts = { count: 1, orders: sells ? 1 : 0, total, discount: sale.discount_amount ?? 0 }
    add(totals, {
      ...amounts,
      subtotal: sale.subtotal ?? 0,
      vat: sale.tax_amount ?? 0,
      tips: sale.tip_amount ?? 0,
    })
    // Lower case brings "Cash" and "cash" into one group.
    const method = sale.payment_method?.toLowerCase() ?? 'unknown'
    // The new group starts at zero because add puts this sale on it straight away, just as on a
    // group that was there before.
    add(methods(method, { method, count: 0, total: 0 }), { count: 1, total })
    const id = sale.waiter_id ?? sale.user_id ?? null
    const name = waiters.find((person) => person.id === id)?.full_name ?? null
    // Sales with neither waiter nor user share the group under the empty key. The name found here
    // matters for a new group; one from the backend keeps its own.
    add(staff(id ?? '', { id, name, count: 0, orders: 0, total: 0, discount: 0 }), amounts)
    for (const line of lines) {
      // The catalogue's present name goes before the one written on the line. Products it doesn't
      // list have no SKU or category.
      const { sku = null, category = null, name } = listed.get(line.product_id ?? '') ?? {}
      const product = { id: line.product_id ?? null, name: name ?? line.product_name ?? null }
      const row = products(productKey(product), { ...product, sku, category, quantity: 0, revenue: 0 })
      const quantity = line.quantity ?? 0
      // What came back has a price below zero, and a quantity above it.
      const sold = (line.unit_price ?? 0) < 0 ? -quantity : quantity
      // The subtotal has its sign already, so only the quantity is turned: a returned loaf with
      // quantity 1 and subtotal -18 adds -1 and -18.
      add(row, { quantity: sold, revenue: line.subtotal ?? 0 })
    }
  }
  // Sorted after adding, as a waiting sale can change the ranking. Methods keep the order in which
  // they were first met, those of the known sums in front.
  return {
    totals,
    methods: methods.all(),
    products: products.all().sort((one, other) => other.revenue - one.revenue),
    staff: staff.all().sort((one, other) => other.total - one.total),
  }
}

/**
 * Lines without a product id are grouped by name. The prefix keeps such a name from meeting an id
 * that reads the same.
 */
const productKey = ({ id, name }: { id: string | null; name: string | null }) => id ?? `name ${name}`

/** Gives the group of a key, a new one where there is none yet. */
function groupsOf<Group extends object>(known: readonly Group[], keyOf: (group: Group) => string) {
  // Each group is copied, because add changes the objects in the map.
  const groups = new Map(known.map((group) => [keyOf(group), { ...group }]))
  const find = (key: string, fresh: Group): Group => {
    if (!groups.has(key)) groups.set(key, fresh)
    return groups.get(key)!
  }
  return Object.assign(find, { all: () => [...groups.values()] })
}

function add<Name extends string>(sums: Record<NoInfer<Name>, number>, amounts: Record<Name, number>): void {
  // Goes through the names in amounts, so an id, name or SKU in the same object isn't touched.
  for (const name of Object.keys(amounts) as Name[]) {
    // Quantities have three decimals, and none of them may get lost.
    const sum = Number(sums[name]) + Number(amounts[name])
    // Rounding at every step keeps binary remainders from piling up. 0.1 + 0.2 becomes 0.3 as a
    // quantity, and 0.125 keeps its third decimal, which rounding to cents would take away.
    sums[name] = name === 'quantity' ? Number(sum.toFixed(6)) : roundCents(sum)
  }
}
