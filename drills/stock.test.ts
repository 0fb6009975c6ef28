import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { issueStock } from '@/inventory/issues/stockIssues'
import {
  createLocationTransfer,
  receiveLocationTransfer,
  saveLocation,
  stockLocationsQuery,
} from '@/inventory/locations/locations'
import {
  addToTransfer,
  cancelTransfer,
  createTransfer,
  dispatchTransfer,
  receiveTransfer,
  transferLinesQuery,
} from '@/inventory/transfers/transfers'
import { recordStockAdjustment } from '@/inventory/waste/adjustments'
import { newId } from '@/shared/ids'
import { newSale, openShop } from '../backend/functions/sync-terminal-data/fixtures'
import {
  type Backend,
  type Client,
  clientFor,
  startServerBackend,
  startTestBackend,
} from '../backend/testing'
import { randomFrom } from './random'
import { isLong, seedsToPlay } from './settings'

/*
 * Two branches order, sell, count, waste and send each other goods, while a till without a line keeps its sales to itself. Beside
 * it stands a list of what really lies on the shelves. Once that till has uploaded, the system must say the same.
 */

const core = vi.hoisted(() => ({ backendClient: null as unknown as Client }))
vi.mock('@/core/backendClient', () => core)

const SEEDS = seedsToPlay(2)
const STEPS = isLong ? 250 : 60

let backend: Backend
beforeAll(async () => {
  backend = await (process.env.DATABASE_URL ? startServerBackend() : startTestBackend())
})
afterAll(() => backend.close())

const rows = async <Row>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows
const idOf = async (text: string, ...params: unknown[]) =>
  (await rows<{ id: string }>(`${text} returning id`, ...params))[0]!.id

const change = <Values extends object>(values: Values) => ({
  id: newId(),
  isNew: true,
  values,
  changes: values,
  seen: {},
})

/** Tills tell milliseconds: what is sold in the one in which somebody counts is before or after it by chance. */
async function nextMoment(): Promise<void> {
  for (const now = Date.now(); Date.now() <= now + 1; ) await new Promise((resolve) => setTimeout(resolve, 1))
}

async function openCompany() {
  const shop = await openShop(backend)
  const { id: tenantId, branchId, people } = shop.tenant
  const other = await idOf(
    `insert into branches (customer_id, name, code) values ($1, 'Other', 'OTHER')`,
    tenantId,
  )
  const book = await idOf(`insert into accounting_books (customer_id, name) values ($1, 'Books')`, tenantId)
  await rows('update branches set book_id = $1 where customer_id = $2', book, tenantId)
  await rows('select seed_default_coa($1)', book)
  await rows('delete from branch_stock where branch_id = $1', branchId)
  core.backendClient = await clientFor(backend, people.customer_admin)
  for (const at of [branchId, other]) {
    const save = saveLocation({ tenantId, branchId: at })
    const place = { code: '', kind: 'other', is_active: true }
    await save(change({ ...place, name: 'Store', is_default_grv: true, is_default_sales: false }))
    await save(change({ ...place, name: 'Front', is_default_grv: false, is_default_sales: true }))
  }
  return { shop, tenantId, book, branches: [branchId, other] as const, owner: people.customer_admin.id }
}

it.each(SEEDS)('what lies on the shelves is what the system says (seed %i)', async (seed) => {
  const random = randomFrom(seed)
  const { shop, tenantId, book, branches, owner } = await openCompany()
  const [selling] = branches
  const products = [shop.cola, shop.bread]
  const shelf = new Map<string, number>()
  const keyOf = (branch: string, product: string) => `${branch} ${product}`
  const onShelf = (branch: string, product: string) => shelf.get(keyOf(branch, product)) ?? 0
  const put = (branch: string, product: string, quantity: number) =>
    shelf.set(keyOf(branch, product), onShelf(branch, product) + quantity)

  const waiting: (() => Promise<unknown>)[] = []
  const deliveries: { id: string; branch: string; product: string; quantity: number }[] = []
  const onTheWay: { id: string; line: string; from: string; to: string; product: string; sent: number }[] = []
  const take = <Item>(items: Item[]) => items.splice(random.upTo(items.length), 1)[0]

  async function deliver(branch: string, product: string, quantity: number) {
    const id = await idOf('insert into grv_headers (tenant_id, branch_id) values ($1, $2)', tenantId, branch)
    await rows(
      'insert into grv_lines (grv_id, product_id, quantity_received, unit_cost) values ($1, $2, $3, $4)',
      id,
      product,
      quantity,
      5 + random.upTo(10),
    )
    await rows(`select internal.receive_goods($1, '[]', $2, true)`, id, owner)
    deliveries.push({ id, branch, product, quantity })
    put(branch, product, quantity)
  }

  const steps = {
    async sell() {
      await nextMoment()
      const item = newSale(shop, { created_at: new Date().toISOString() })
      put(selling, shop.cola, -2)
      put(selling, shop.bread, -1)
      const upload = () => shop.ask('sync_sale', { item })
      await nextMoment()
      if (random.chance(0.4)) waiting.push(upload)
      else await upload()
    },
    async hearFromTill() {
      await take(waiting)?.()
    },
    deliver: (branch: string, product: string) => deliver(branch, product, 10 + random.upTo(30)),
    async takeBack() {
      const delivery = take(deliveries)
      if (!delivery) return
      await rows(`update grv_headers set status = 'cancelled' where id = $1`, delivery.id)
      put(delivery.branch, delivery.product, -delivery.quantity)
    },
    async waste(branch: string, product: string) {
      const quantity = (1 + random.upTo(8)) / 4
      const fields = { product_id: product, quantity_change: quantity, reason_code: '', notes: '', units: [] }
      await recordStockAdjustment(branch, owner)(change({ ...fields, adjustment_type: 'waste' }))
      put(branch, product, -quantity)
    },
    async issue(branch: string, product: string) {
      const id = await idOf(
        'insert into stock_issues (tenant_id, branch_id) values ($1, $2)',
        tenantId,
        branch,
      )
      await rows(
        'insert into stock_issue_items (stock_issue_id, product_id, quantity) values ($1, $2, 1)',
        id,
        product,
      )
      await issueStock(id)
      put(branch, product, -1)
    },
    async send(from: string, product: string) {
      const to = branches.find((branch) => branch !== from)!
      const ends = { from_branch_id: from, to_branch_id: to, notes: '' }
      const { id } = await createTransfer(tenantId)(change(ends))
      const sent = 1 + random.upTo(12)
      await addToTransfer(id, [], { productId: product, quantity: sent, onHand: sent })
      const [line] = await transferLinesQuery(id).queryFn()
      await dispatchTransfer(id)
      onTheWay.push({ id, line: line!.id, from, to, product, sent })
      put(from, product, -sent)
    },
    async arrive() {
      const goods = take(onTheWay)
      if (!goods) return
      const { id, line, from, to, product, sent } = goods
      const arrived = random.chance(0.2) ? 0 : sent - random.upTo(Math.min(3, sent))
      if (random.chance(0.15)) {
        await cancelTransfer({ id, status: 'in_transit' })
        return void put(from, product, sent)
      }
      await receiveTransfer({ transferId: id, lines: [{ id: line, quantity: arrived }], missingUnits: [] })
      put(to, product, arrived)
      put(from, product, sent - arrived)
    },
    async carry(branchId: string, product: string) {
      const [front, store] = await stockLocationsQuery(branchId).queryFn()
      const lines = [{ id: newId(), product_id: product, qty_sent: 1 + random.upTo(5) }]
      const transfer = change({ from_location_id: store!.id, to_location_id: front!.id, lines })
      await createLocationTransfer({ tenantId, branchId }, () => true)(transfer)
      await receiveLocationTransfer(transfer.id)
    },
    async count(branch: string) {
      const { data: count } = await core.backendClient
        .from('stocktakes')
        .insert({ tenant_id: tenantId, branch_id: branch, scope_type: 'complete' })
        .select('id')
        .single()
        .throwOnError()
      const { data: lines } = await core.backendClient
        .from('stocktake_items')
        .select('id, product_id')
        .eq('stocktake_id', count.id)
        .throwOnError()
      for (const { id, product_id } of lines) {
        // Nobody counts less than nothing, and the shop goes on selling between two shelves.
        const counted_qty = onShelf(branch, product_id)
        if (counted_qty < 0) continue
        await core.backendClient.from('stocktake_items').update({ counted_qty }).eq('id', id).throwOnError()
        if (random.chance(0.5)) await steps.sell()
      }
      const { data } = await core.backendClient
        .rpc('post_stocktake', { p_stocktake_id: count.id, p_uncounted_decision: 'exclude' })
        .throwOnError()
      expect(data).not.toHaveProperty('error')
    },
  }

  for (const branch of branches) for (const product of products) await deliver(branch, product, 100)
  const played: string[] = []
  for (let at = 0; at < STEPS; at += 1) {
    const name = random.pick(Object.keys(steps) as (keyof typeof steps)[])
    played.push(name)
    await steps[name](random.pick(branches), random.pick(products))
  }
  for (const upload of waiting) await upload()

  const found = await rows<Record<string, number> & { key: string }>(
    `select
       branch_id || ' ' || product_id as key, quantity::float,
       (select sum(quantity)::float from stock_movements as moved
        where moved.branch_id = stock.branch_id and moved.product_id = stock.product_id) as moved,
       (select sum(qty_on_hand)::float from stock_location_inventory as held
        where held.branch_id = stock.branch_id and held.product_id = stock.product_id) as held
     from branch_stock as stock where branch_id = any ($1)`,
    branches,
  )
  const told = played.join(' ')
  expect(
    Object.fromEntries(found.map(({ key, quantity, moved, held }) => [key, [quantity, moved, held]])),
    told,
  ).toEqual(Object.fromEntries([...shelf].map(([key, quantity]) => [key, [quantity, quantity, quantity]])))
  const [worth] = await rows<{ stock: number; booked: number }>(
    `select
       (select sum(quantity * average_cost)::float from branch_stock where branch_id = any ($1)) as stock,
       (select balance::float from accounts where book_id = $2 and account_code = '1310') as booked`,
    branches,
    book,
  )
  // Each journal rounds to the cent.
  expect(Math.abs(worth!.stock - worth!.booked), told).toBeLessThan(STEPS / 100)
})
