/*
 * Plays random trading from a seed against a backend and, in step with it, against a model in
 * memory, then checks that the two agree. play opens a stockroom, draws one act after another and
 * lets the tills sell in between. An act changes the database through the application's own calls
 * or plain queries, and the same quantities in Place.holds and Place.phones. Lists inside play
 * remember sales, receipts, transfers and orders, so that later acts can undo or continue them.
 * Before anything is compared, the tills must have sent their sales and the transfers must have
 * arrived, because until then model and database may rightly differ.
 */
import { randomUUID } from 'node:crypto'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import type { Row } from '@/core/writes'
import { nameUnit } from '@/inventory/lines/stockUnits'
import { createLocationTransfer, receiveLocationTransfer } from '@/inventory/locations/locations'
import {
  addToTransfer,
  cancelTransfer,
  createTransfer,
  dispatchTransfer,
  receiveTransfer,
  transferLinesQuery,
} from '@/inventory/transfers/transfers'
import { recordStockAdjustment } from '@/inventory/waste/adjustments'
import { timeDocumentNumber } from '@/shared/ids'
import { type Backend, type Client, startServerBackend, startTestBackend } from '../backend/testing'
import { openGunSafe } from './gunSafe'
import { type Random, randomFrom } from './random'
import { isLong, MOST_MS, seedsToPlay } from './settings'
import {
  type Amounts,
  type GoodsName,
  goodsNames,
  isOf,
  openStockroom,
  type Place,
  put,
  roundGrams,
  type Sold,
  sell,
  send,
  some,
} from './stockroom'

/*
 * Two branches, three tills, one of them often without a line, and an office that orders, receives, voids, sends on, writes
 * off, makes and counts while everybody goes on selling. Beside it stands what really lies on the shelves. In the end stock,
 * movements, places, serial units, batches, books and the firearms registers all say the same.
 */
const core = vi.hoisted(() => ({ backendClient: null as unknown as Client }))
// Vitest lifts this call above the imports, which is why core has to come from vi.hoisted. The
// client in it is null until play puts the office's client there.
vi.mock('@/core/backendClient', () => core)

const SEEDS = seedsToPlay(2)
/**
 * Acts played per seed, not counting the delivery that opens the game.
 */
const STEPS = isLong ? 150 : 40
/** Cartridges in a box. */
const BOX = 50

let backend: Backend
// One backend serves all seeds. They stay apart because play opens a stockroom with a new tenant
// each time, so queries here have to filter by tenant or by an id.
beforeAll(async () => {
  backend = await (process.env.DATABASE_URL ? startServerBackend() : startTestBackend())
})
afterAll(() => backend.close())

const rows = async <Found = Record<string, unknown>>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Found>(text, params)).rows

/**
 * A receipt that hasn't been voided. goods includes the free units, since they lie on the shelf,
 * while owed leaves them out and adds the freight.
 */
interface Voucher {
  id: string
  place: Place
  goods: Amounts
  phones: string[]
  owed: number
}

/**
 * Goods on the road. They have left the shelf of from and are not yet on that of to, so until
 * arrive runs they are in no place's holds.
 */
interface Transfer {
  id: string
  from: Place
  to: Place
  goods: Amounts
  phones: string[]
}

/**
 * Wraps values as a new record. The id is drawn once, here, so a caller can refer to the record
 * afterwards, as carry does, or send the very same one again, as waste does.
 */
const change = <Values extends object>(values: Values) => ({
  id: randomUUID(),
  isNew: true,
  values,
  changes: values,
  seen: {},
})

const entriesOf = (goods: Amounts) => Object.entries(goods) as [GoodsName, number][]

/**
 * Plays one seed and returns the model with the story of its acts, which the checks print when
 * they fail. Apart from each till's own luck, the draws come from this one random in sequence, so
 * an added or removed draw changes everything a seed plays after it.
 */
async function play(random: Random) {
  const room = await openStockroom(backend, random)
  const { tenant, products, places, tills, office, manager, atDesk } = room
  const { id: tenantId } = tenant
  core.backendClient = office
  const nameOf = (productId: string) => goodsNames.find((name) => products[name] === productId)!
  const told: string[] = []
  const sold: Sold[] = []
  const vouchers: Voucher[] = []
  const onTheWay: Transfer[] = []
  // What arrived for each order, by order id and without free goods. An order starts with an empty
  // entry, so goods that never came count as 0 in the final check.
  const ordered = new Map<string, Amounts>()
  let sentBack = 0
  // The latest order. Delivering doesn't clear it, so several deliveries can answer the same one,
  // with other goods or amounts than were ordered.
  let orderOpen: { id: string; place: Place } | null = null

  // Starts one send per till and returns the promises unawaited, so that callers can let them race
  // with a request of the office.
  const upload = () => tills.map(send)
  // Changes the shelves and the tills' queues only; the backend hears of these sales at a later
  // upload. sell gives null when no line came about.
  const trade = (times = 1 + random.upTo(4)) => {
    for (let sale = 0; sale < times; sale++) {
      const made = sell(room, random.pick(tills), random)
      if (made) sold.push(made)
    }
  }
  // The client reports a failure in its result instead of rejecting, so without this check a
  // refused insert would go unnoticed. The story so far is added to tell how it came to that.
  const write = async (request: PromiseLike<{ error: { message: string } | null }>) => {
    const { error } = await request
    if (error) throw new Error(`${error.message} after ${told.join(', ')}`)
  }
  /** A basket of what the place has, or of anything. */
  const basket = (most: number, from?: Place): Amounts => {
    const goods: Amounts = {}
    for (const name of goodsNames) {
      const quantity = some(name, random, most)
      // Without from, the amount needn't exist anywhere, which suits goods that come in. With it,
      // a quantity above what the shelf holds is left out.
      if (random.chance(0.5) && (!from || from.holds[name] >= quantity)) goods[name] = quantity
    }
    return goods
  }

  async function order() {
    const place = random.pick(places)
    const id = randomUUID()
    const goods = basket(30)
    if (entriesOf(goods).length === 0) return
    told.push('order')
    const header = { id, tenant_id: tenantId, branch_id: place.branchId, po_number: id }
    await write(office.from('purchase_orders').insert(header))
    const lines = entriesOf(goods).map(([name, quantity]) => ({
      purchase_order_id: id,
      product_id: products[name],
      description: name,
      quantity,
      unit_cost: 10,
    }))
    await write(office.from('purchase_order_items').insert(lines))
    // The status changes last, when the order already has its lines.
    await write(office.from('purchase_orders').update({ status: 'sent' }).eq('id', id))
    ordered.set(id, {})
    orderOpen = { id, place }
  }

  /** Part of an order or not, by two people at once or one who hears no answer. */
  async function deliver() {
    const answers = orderOpen && random.chance(0.5) ? orderOpen : null
    const place = answers?.place ?? random.pick(places)
    const goods = basket(20)
    if (entriesOf(goods).length === 0) return
    const id = randomUUID()
    const freight = random.pick([0, 0, 35.5])
    // Costs are drawn in whole cents: a draw of 250 makes 7.50. Only untracked goods come with
    // free units, so the serials captured below number exactly the phones that arrive.
    const lines = entriesOf(goods).map(([name, quantity]) => ({
      id: randomUUID(),
      productId: products[name],
      name,
      quantity,
      unitCost: (500 + random.upTo(1500)) / 100,
      freeQty: isOf(name, 'none') ? random.pick([0, 0, 2]) : 0,
      discountPercent: random.pick([0, 0, 12.5]),
    }))
    told.push(`deliver ${id.slice(0, 4)}`)
    const captured = lines.map(({ id: lineId, name, quantity }) => ({
      lineId,
      ...(isOf(name, 'batch') && { batchNumber: randomUUID(), expiry: `2030-01-${10 + random.upTo(20)}` }),
      ...(isOf(name, 'serial') && { serials: Array.from({ length: quantity }, () => randomUUID()) }),
    }))
    const ask = atDesk(office, place)
    const draft = {
      id,
      number: timeDocumentNumber('GRV'),
      reference: id,
      purchaseOrderId: answers?.id,
      freightAmount: freight,
      lines,
    }
    // Runs once for certain and then again with a chance of 0.2. The draft keeps its id, so saving
    // it a second time has to be accepted too.
    for (let heard = false; !heard; heard = random.chance(0.8)) {
      expect(await ask('save_goods_in', draft)).toMatchObject({ ok: true })
    }
    // The manager belongs to the first branch. At the other one the office asks twice itself.
    const other = place === places[0] ? atDesk(manager, place) : ask
    const receipt = { grvId: id, captured }
    const [receipts] = await Promise.all([
      Promise.all([ask('receive_goods', receipt), other('receive_goods', receipt)]),
      ...upload(),
    ])
    // Both requests carry the same receipt, and exactly one may book it. Which of them wins is
    // left open.
    expect(receipts.filter(({ received }) => received)).toHaveLength(1)
    // The units come into being with the receipt, so their ids can only be read afterwards.
    const phones = await rows<{ id: string }>(
      'select stock_units.id from stock_units join grv_lines on grv_lines.id = grv_line_id where grv_id = $1',
      id,
    )
    const voucher: Voucher = { id, place, goods: {}, phones: phones.map((unit) => unit.id), owed: freight }
    for (const { name, quantity, freeQty, unitCost, discountPercent } of lines) {
      put(place, name, quantity + freeQty)
      voucher.goods[name] = quantity + freeQty
      // For example, 4 at 7.50 less 12.5 percent add 26.25, and with a freight of 35.50 the
      // voucher stands at 61.75.
      voucher.owed += quantity * unitCost * (1 - discountPercent / 100)
      if (answers) {
        const sum = ordered.get(answers.id)!
        sum[name] = roundGrams((sum[name] ?? 0) + quantity)
      }
    }
    place.phones.push(...voucher.phones)
    vouchers.push(voucher)
  }

  /** It was the wrong delivery, and the driver takes all of it back. */
  async function voidDelivery() {
    const voucher = random.pick(vouchers)
    if (!voucher) return
    const { id, place, goods, phones } = voucher
    // The model decides whether the whole delivery can go back: enough of every good, and these
    // very phones rather than others of the same kind. Otherwise nothing is asked of the backend.
    const isThere =
      entriesOf(goods).every(([name, quantity]) => place.holds[name] >= quantity) &&
      phones.every((phone) => place.phones.includes(phone))
    if (!isThere) return
    const { error } = await office.from('grv_headers').update({ status: 'cancelled' }).eq('id', id)
    told.push(`void ${id.slice(0, 4)}${error ? ' refused' : ''}`)
    if (error) {
      // Part of its milk was sold, and what is there now came with another.
      expect(error.message).toContain('Part of batch')
      // A refused void changes neither the shelf nor the vouchers, so the receipt goes on counting
      // in what is owed.
      return
    }
    for (const [name, quantity] of entriesOf(goods)) put(place, name, -quantity)
    place.phones = place.phones.filter((phone) => !phones.includes(phone))
    // Dropping the voucher also takes its amount out of the sum owed at the end.
    vouchers.splice(vouchers.indexOf(voucher), 1)
    const [answered] = await rows<{ order: string | null }>(
      'select purchase_order_id as order from grv_headers where id = $1',
      id,
    )
    const sum = ordered.get(answered!.order ?? '')
    if (!sum) return
    // The order's sum was raised without free units, while voucher.goods includes them, so the
    // amounts to subtract are read from the receipt's lines.
    const lines = await rows<{ name: GoodsName; quantity: number }>(
      'select product_name as name, quantity_received::float as quantity from grv_lines where grv_id = $1',
      id,
    )
    for (const { name, quantity } of lines) sum[name] = roundGrams(sum[name]! - quantity)
  }

  /** Some of it is bad, and the supplier takes it on a voucher below zero. */
  async function sendBack() {
    const place = random.pick(places)
    const goods = basket(3, place)
    delete goods.Bread
    if (entriesOf(goods).length === 0) return
    told.push('send back')
    const id = randomUUID()
    // Phones leave the list together with the quantity in holds: throughout play the length of
    // phones equals holds.Phone whenever an act is done. Taking ids without a matching put would
    // break later acts that rely on it.
    const phones = place.phones.splice(0, goods.Phone ?? 0)
    const serials = await rows<{ serial: string }>(
      'select serial_number as serial from stock_units where id = any ($1)',
      phones,
    )
    // The quantity is negative and the cost a flat 10 without freight or discount, so returning 3
    // lowers what is owed by 30.
    const lines = entriesOf(goods).map(([name, quantity]) => ({
      id: randomUUID(),
      productId: products[name],
      name,
      quantity: -quantity,
      unitCost: 10,
    }))
    const ask = atDesk(office, place)
    expect(await ask('save_goods_in', { id, number: timeDocumentNumber('GRV'), lines })).toMatchObject({
      ok: true,
    })
    const captured = lines.map(({ id: lineId, name }) => ({
      lineId,
      serials: name === 'Phone' ? serials.map(({ serial }) => serial) : [],
    }))
    expect(await ask('receive_goods', { grvId: id, captured })).toMatchObject({ received: true })
    for (const [name, quantity] of entriesOf(goods)) {
      put(place, name, -quantity)
      sentBack += quantity * 10
    }
  }

  /** From the store room to the shop, and back. */
  async function carry() {
    // Only the first place has stock locations. Both ends lie in it, so holds stays as it is, and
    // the final check compares it with the sum over the locations.
    const [{ branchId, holds }] = places
    const name = random.pick(goodsNames)
    const quantity = some(name, random, 5)
    if (holds[name] < quantity) return
    told.push(`carry ${quantity} ${name}`)
    // toReversed makes a copy, so room.locations keeps its order for the next call.
    const [from, to] = random.chance(0.7) ? room.locations : room.locations.toReversed()
    const lines = [{ id: randomUUID(), product_id: products[name], qty_sent: quantity }]
    const transfer = change({ from_location_id: from!, to_location_id: to!, lines })
    await createLocationTransfer({ tenantId, branchId }, () => true)(transfer)
    await receiveLocationTransfer(transfer.id)
  }

  async function dispatch() {
    const [from, to] = random.chance(0.5) ? places : [places[1], places[0]]
    const goods = basket(6, from)
    delete goods.Bread
    if (entriesOf(goods).length === 0) return
    const ends = { from_branch_id: from.branchId, to_branch_id: to.branchId, notes: '' }
    const { id } = await createTransfer(tenantId)(change(ends))
    told.push(`send ${id.slice(0, 4)}`)
    for (const [name, quantity] of entriesOf(goods)) {
      await addToTransfer(id, [], { productId: products[name], quantity, onHand: quantity })
      put(from, name, -quantity)
    }
    const phones = from.phones.splice(0, goods.Phone ?? 0)
    const lines = await transferLinesQuery(id).queryFn()
    const line = lines.find(({ product_id }) => product_id === products.Phone)
    for (const phone of phones) {
      // Each phone is named on the transfer's phone line before dispatch. The line surely exists
      // when this loop runs, as phones are only taken if the basket has some.
      await nameUnit({ type: 'transfer', tenantId, documentId: id, lineId: line!.id }, phone)
    }
    await dispatchTransfer(id)
    onTheWay.push({ id, from, to, goods, phones })
  }

  /** What doesn't arrive has never left, and some turn back on the way. */
  async function arrive() {
    // Transfers arrive in the order they were sent. An empty list gives undefined, and the act
    // does nothing.
    const transfer = onTheWay.shift()
    if (!transfer) return
    const { id, from, to, goods, phones } = transfer
    if (random.chance(0.15)) {
      told.push(`turn back ${id.slice(0, 4)}`)
      await cancelTransfer({ id, status: 'in_transit' })
      for (const [name, sent] of entriesOf(goods)) put(from, name, sent)
      from.phones.push(...phones)
      return
    }
    told.push(`arrive ${id.slice(0, 4)}`)
    const missingUnits: string[] = []
    const lines = (await transferLinesQuery(id).queryFn()).map((line) => {
      const name = nameOf(line.product_id)
      const sent = goods[name]!
      // Nothing is missing, or one, or all of it. Of 6 sent with 1 missing, 5 reach the other
      // branch and 1 is back where it came from. Of 0.4 kg the middle case is all 0.4.
      const missing = random.pick([0, 0, Math.min(sent, 1), sent])
      // splice also shortens phones, so after the loop that list holds just the ones that arrived,
      // and they go to the receiving place.
      if (name === 'Phone') missingUnits.push(...phones.splice(0, missing))
      put(from, name, missing)
      put(to, name, sent - missing)
      return { id: line.id, quantity: roundGrams(sent - missing) }
    })
    from.phones.push(...missingUnits)
    to.phones.push(...phones)
    await receiveTransfer({ transferId: id, lines, missingUnits })
  }

  async function waste() {
    const place = random.pick(places)
    const name = random.pick(goodsNames)
    const quantity = some(name, random, 2)
    if (place.holds[name] < quantity) return
    told.push(`waste ${quantity} ${name}`)
    put(place, name, -quantity)
    const units = name === 'Phone' ? place.phones.splice(0, quantity).map((id) => ({ id, label: id })) : []
    const fields = { product_id: products[name], adjustment_type: 'waste', reason_code: '', notes: '' }
    // The amount is sent as a positive number although the shelf loses it. Repeating the call
    // below passes this same record with its id, and stock may still fall only once.
    const adjustment = change({ ...fields, quantity_change: quantity, units })
    const record = recordStockAdjustment(place.branchId, tenant.people.customer_admin.id)
    for (let heard = false; !heard; heard = random.chance(0.8)) await record(adjustment)
  }

  async function lose() {
    const place = random.pick(places)
    const [p_unit_id] = place.phones.splice(0, 1)
    if (!p_unit_id) return
    const isFound = random.chance(0.5)
    told.push(isFound ? 'lose and find' : 'lose')
    let p_seen = 'in_stock'
    // Each step names the status it expects to find and the one it sets. A found phone goes from
    // in_stock to lost_stolen, picked and in_stock again, so p_seen has to move along after every
    // step.
    for (const p_status of isFound ? ['lost_stolen', 'picked', 'in_stock'] : ['lost_stolen']) {
      const step = { p_unit_id, p_seen, p_status, p_client_id: null, p_note: null }
      await write(office.rpc('change_unit_status', step as never))
      // Writing up the register between the steps lets it meet the phone in its passing states,
      // not just at the end.
      if (random.chance(0.5)) await safe.keep(storeOf(place))
      p_seen = p_status
    }
    if (isFound) place.phones.push(p_unit_id)
    else put(place, 'Phone', -1)
  }

  async function make() {
    const place = random.pick(places)
    const flour = some('Flour', random, 5)
    if (place.holds.Flour < flour) return
    // 2.5 kg of flour make 4 kg of dough. The ingredient is written in grams, here 2500, while the
    // product is kept in kg, so the backend has to take off 2.5.
    const made = roundGrams(flour * 1.6)
    told.push(`make ${made} kg`)
    const id = randomUUID()
    const batch = {
      id,
      tenant_id: tenantId,
      branch_id: place.branchId,
      product_id: products.Dough,
      unit: 'kg',
    }
    await write(office.from('production_batches').insert({ ...batch, quantity_produced: made }))
    const ingredient = { batch_id: id, product_id: products.Flour, unit: 'g' }
    const grams = Math.round(flour * 1000)
    await write(
      office
        .from('production_batch_ingredients')
        .insert({ ...ingredient, expected_qty: grams, actual_qty: grams }),
    )
    await write(
      office.from('production_batches').update({ status: 'completed', cost_per_unit: 7 }).eq('id', id),
    )
    put(place, 'Flour', -flour)
    put(place, 'Dough', made)
  }

  /** Line by line, while the tills sell. Some goods were stolen before. */
  async function count() {
    const place = random.pick(places)
    const { branchId: branch_id } = place
    told.push('count')
    const id = randomUUID()
    const counted_by = tenant.people.customer_admin.id
    const header = { id, tenant_id: tenantId, branch_id, scope_type: 'full', counted_by }
    await write(office.from('stocktakes').insert(header))
    // The lines aren't inserted here. They are read back once the header is in, and each is then
    // counted by its id.
    const { data } = await office.from('stocktake_items').select('id, product_id').eq('stocktake_id', id)
    for (const line of data as Pick<Row<'stocktake_items'>, 'id' | 'product_id'>[]) {
      const name = nameOf(line.product_id)
      // Nobody counts fewer than none.
      if (place.holds[name] < 0) continue
      // Theft touches the model alone and leaves no record, so only the count can bring the books
      // back in line. Phones are spared, as one would have to leave the list of units too.
      if (name !== 'Phone' && place.holds[name] >= 1 && random.chance(0.3)) put(place, name, -1)
      // Sales know their time to the millisecond.
      await sleep(2)
      // The shelf already lacks goods whose sale still waits in a till. If 7 are counted while a
      // sale of 3 is unsent, stock must still be 7 when that sale comes in late, whereas sales
      // made after the count must lower it.
      const counted = { counted_qty: place.holds[name], counted_by }
      await write(office.from('stocktake_items').update(counted).eq('id', line.id))
      // The second pause keeps the next sale's time apart from the count's, as the first does for
      // the sales before it.
      await sleep(2)
      trade(1)
      if (random.chance(0.5)) await Promise.all(upload())
    }
    const end = { p_stocktake_id: id, p_uncounted_decision: 'exclude' }
    // Sales may arrive while the count is being posted, and the result must not depend on which
    // comes first.
    const [{ data: posted, error }] = await Promise.all([office.rpc('post_stocktake', end), ...upload()])
    expect([error, posted]).toMatchObject([null, { already_posted: false }])
  }

  async function takeBack() {
    const sale = random.pick(sold)
    // The backend may not know a sale that still waits. One whose answer was lost waits as well
    // and is passed over too.
    if (!sale || sale.till.waiting.includes(sale.item)) return
    const line = random.pick(sale.lines)
    if (line.left === 0) return
    // Phones come back one at a time. Of other goods it is everything left or a single one, and of
    // 0.4 kg both choices mean 0.4.
    const quantity = line.phones.length > 0 ? 1 : random.pick([line.left, Math.min(line.left, 1)])
    const phones = line.phones.splice(0, line.name === 'Phone' ? 1 : 0)
    told.push(`take back ${quantity} ${line.name}`)
    const { place } = sale
    const [known] = await rows<{ id: string }>(
      'select id from sales where client_sale_id = $1',
      sale.item.client_sale_id,
    )
    const body = {
      refundId: randomUUID(),
      branchId: place.branchId,
      originalSaleId: known!.id,
      reason: 'Quality issue',
      tender: 'voucher',
      lines: [{ saleItemId: line.id, quantity }],
      stockUnitIds: phones,
    }
    // The refund keeps its id when it is sent again, so the goods may return to stock only once.
    for (let heard = false; !heard; heard = random.chance(0.8)) {
      expect((await office.functions.invoke('process-pos-refund', { body })).data).toMatchObject({ ok: true })
    }
    sale.isRefunded = true
    line.left = roundGrams(line.left - quantity)
    put(place, line.name, quantity)
    place.phones.push(...phones)
  }

  async function voidSale() {
    // Sales with a refund are left out, so left is still the full quantity sold and all of it goes
    // back on the shelf.
    const sale = random.pick(sold.filter(({ isRefunded }) => !isRefunded))
    if (!sale || sale.till.waiting.includes(sale.item)) return
    told.push('void sale')
    const { place, lines, item } = sale
    const [known] = await rows<{ id: string }>(
      'select id from sales where client_sale_id = $1',
      item.client_sale_id,
    )
    const request = { saleId: known!.id, reason: 'Brought back', allowed: {} }
    expect(await atDesk(office, place)('void_sale', request)).toMatchObject({ ok: true })
    for (const { name, left, phones } of lines) {
      put(place, name, left)
      place.phones.push(...phones)
    }
    sold.splice(sold.indexOf(sale), 1)
  }

  // What is said of a phone with a serial number holds for a pistol, and of a cola for a box of cartridges.
  await rows(`update products set firearms_register = 'firearm' where id = $1`, products.Phone)
  // A Cola counts as 50 cartridges from before the first delivery on, the same factor the final
  // check uses.
  await rows(
    `update products set firearms_register = 'ammunition', pack_qty_base = $2 where id = $1`,
    products.Cola,
    BOX,
  )
  // lose uses safe and storeOf although they are declared below it, which works because no act is
  // called before this point.
  const safe = openGunSafe(rows, random)
  const storeOf = ({ branchId }: Place) => ({ tenantId, branchId })
  async function keepRegister() {
    told.push('register')
    await safe.keep(storeOf(random.pick(places)))
  }
  async function returnDay() {
    told.push('return the day')
    await safe.returnDay(storeOf(random.pick(places)))
  }

  // Acts listed more than once are drawn more often: deliver is 3 of the 20 entries.
  const acts = [
    keepRegister,
    keepRegister,
    returnDay,
    order,
    deliver,
    deliver,
    deliver,
    voidDelivery,
    sendBack,
    carry,
    dispatch,
    dispatch,
    arrive,
    arrive,
    waste,
    lose,
    make,
    count,
    takeBack,
    voidSale,
  ]
  // All shelves start at zero, and apart from Bread nothing can be sold before goods have come in.
  await deliver()
  for (let step = 0; step < STEPS; step++) {
    // The first till is offline in most steps and its queue grows meanwhile. The other two stay
    // online.
    tills[0]!.isOnline = random.chance(0.3)
    await random.pick(acts)()
    trade()
    if (random.chance(0.7)) await Promise.all(upload())
  }
  // The closing order matters: with every till online, send runs until its queue is empty, and
  // then the remaining transfers land. Goods still on the road would be missing from both
  // branches.
  for (const till of tills) till.isOnline = true
  await Promise.all(upload())
  while (onTheWay.length > 0) await arrive()
  const owed = vouchers.reduce((sum, voucher) => sum + voucher.owed, -sentBack)
  const registered = []
  for (const place of places) registered.push(await safe.close(storeOf(place)))
  return { room, owed, ordered, registered, story: told.join(', ') }
}

it.each(SEEDS)(
  'has on the shelf what stock, movements, places, units, batches and books say (seed %i)',
  async (seed) => {
    const { room, owed, ordered, registered, story } = await play(randomFrom(seed))
    const { tenant, products, places } = room
    const found = await rows(
      `select
         stock.branch_id, stock.product_id, quantity::float as stock,
         (select coalesce(sum(quantity), 0)::float from stock_movements as moved
          where moved.branch_id = stock.branch_id and moved.product_id = stock.product_id and balance_after is not null) as moved,
         (select sum(qty_on_hand)::float from stock_location_inventory as held
          where held.branch_id = stock.branch_id and held.product_id = stock.product_id) as placed,
         (select count(*)::float from stock_units as unit
          where unit.branch_id = stock.branch_id and unit.product_id = stock.product_id and status = 'in_stock') as units,
         (select coalesce(sum(quantity_remaining), 0)::float from stock_batches as batch
          where batch.branch_id = stock.branch_id and batch.product_id = stock.product_id and status = 'active') as batches
       from branch_stock as stock join branches on branches.id = branch_id where customer_id = $1`,
      tenant.id,
    )
    const shelves = places.flatMap(({ branchId, holds }, at) =>
      goodsNames.map((name) => ({ shelf: `${name} ${at}`, branchId, name, holds: holds[name] })),
    )
    const agreed = shelves.map(({ shelf, branchId, name, holds }) => {
      const row = found.find((each) => each.branch_id === branchId && each.product_id === products[name])
      // The defaults apply only when stock has no row at all. placed gets none because a sum over
      // no rows is null, which is how a branch without locations looks.
      const { stock = 0, moved = 0, placed, units, batches } = row ?? {}
      // A measure that doesn't apply to a good is filled with holds and so agrees of itself: units
      // count for phones alone, and batches for milk.
      return {
        shelf,
        holds,
        stock,
        moved,
        placed: placed ?? holds,
        units: isOf(name, 'serial') ? (units ?? 0) : holds,
        batches: isOf(name, 'batch') ? (batches ?? 0) : holds,
      }
    })
    expect(agreed, story).toEqual(
      agreed.map(({ shelf, holds }) => ({
        shelf,
        holds,
        stock: holds,
        moved: holds,
        placed: holds,
        units: holds,
        batches: holds,
      })),
    )

    // A place with 3 phones and 4 colas must have 3 firearms and 200 cartridges in its registers.
    expect(registered, story).toEqual(
      places.map(({ holds }) => ({ firearms: holds.Phone, cartridges: holds.Cola * BOX })),
    )

    const orders = await rows<{ order: string; name: GoodsName; received: number }>(
      `select purchase_order_id as order, description as name, quantity_received::float as received
       from purchase_order_items join purchase_orders on purchase_orders.id = purchase_order_id
       where tenant_id = $1 and quantity_received is not null`,
      tenant.id,
    )
    // Keeps only the lines that disagree, so a failure shows just those. The lookup finds an entry
    // for every order, since order() is what creates them for this tenant.
    expect(
      orders.filter(({ order, name, received }) => received !== (ordered.get(order)![name] ?? 0)),
      story,
    ).toEqual([])

    const [books] = await rows<Record<'worth' | 'stock' | 'owed' | 'journals' | 'sent', number>>(
      `select
         (select sum(quantity * average_cost)::float from branch_stock join branches on branches.id = branch_id
          where customer_id = $1) as worth,
         (select sum(balance)::float from accounts where book_id = book.id and account_code = '1310') as stock,
         (select sum(balance)::float from accounts where book_id = book.id and account_code = '2400') as owed,
         (select coalesce(sum(debit - credit), 0)::float from journal_lines
          join journal_entries as entry on entry.id = journal_entry_id
          join accounts on accounts.id = account_id
          where entry.book_id = book.id and source_type = 'transfer' and account_code = '1310') as sent,
         (select count(*)::float from journal_entries where book_id = book.id) as journals
       from accounting_books as book where customer_id = $1`,
      tenant.id,
    )
    // Each posting rounds to a cent.
    const rounding = 0.005 * books!.journals + 0.01
    // The allowance grows with the number of entries: 200 of them permit a difference just under
    // 1.01.
    expect(Math.abs(books!.stock - books!.worth), story).toBeLessThan(rounding)
    expect(Math.abs(books!.owed - owed), story).toBeLessThan(rounding)
    // Goods are worth the same in the other branch.
    expect(Math.abs(books!.sent), story).toBeLessThan(rounding)
    // This query isn't limited to the tenant, so a source that an earlier seed left unposted would
    // show up here as well.
    expect(await rows('select reason from internal.unposted_sources')).toEqual([])
  },
  MOST_MS,
)
