import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import {
  type Backend,
  type Client,
  clientFor,
  messagesTo,
  newTenant,
  startTestBackend,
  type Tenant,
} from '../../../backend/testing'
import {
  addToCount,
  type Count,
  type CountLine,
  findScanned,
  linesQuery,
  type SecondCount,
  saveCount,
} from './countLines'
import { createCountLink } from './countLinks'
import { createStocktake, type NewStocktakeRequest, readStocktake } from './stocktakes'

const office = vi.hoisted(() => ({ client: null as unknown as Client }))
vi.mock('@/core/backendClient', () => ({
  get backendClient() {
    return office.client
  },
}))
vi.stubGlobal('location', { origin: 'https://shop.test', hostname: 'shop.test' })

let backend: Backend
let tenant: Tenant
beforeAll(async () => {
  backend = await startTestBackend()
  tenant = await newTenant(backend)
  const { rows } = await backend.context.db.query<{ id: string }>(
    `insert into products (customer_id, name, sku, barcode, sold_unit, base_unit)
     values ($1, 'Cola', 'C1', '6001', 'each', 'each'), ($1, 'Mince', 'M1', null, 'kg', 'g') returning id`,
    [tenant.id],
  )
  await backend.context.db.query(
    'insert into branch_stock (branch_id, product_id, quantity) select $1, unnest($2::uuid[]), 20',
    [tenant.branchId, rows.map(({ id }) => id)],
  )
  await backend.context.db.query(
    `insert into product_barcodes (product_id, barcode, pack_qty) values ($1, '16001', 24)`,
    [rows[0]!.id],
  )
})
afterAll(() => backend.close())

const signIn = async (role: 'branch_manager' | 'branch_user') => {
  office.client = await clientFor(backend, tenant.people[role])
  return tenant.people[role].id
}
const request = (changes: Partial<NewStocktakeRequest> = {}): NewStocktakeRequest => ({
  branchId: tenant.branchId,
  scopeType: 'complete',
  categories: [],
  productId: null,
  sampleSize: 25,
  blindOverride: false,
  showSellPrice: false,
  instructions: '',
  notes: '',
  ...changes,
})
const linesOf = (id: string) => linesQuery(id).queryFn()
const stored = async (line: CountLine) => (await linesOf(stocktakeId)).find(({ id }) => id === line.id)!

let stocktakeId: string

it('begins one count at a branch, also when an answer was lost, and none of nothing', async () => {
  const userId = await signIn('branch_manager')
  const begin = (id: string, changes = {}) => createStocktake(id, tenant.id, userId, request(changes))
  await expect(
    begin(crypto.randomUUID(), { scopeType: 'by_category', categories: ['Toys'] }),
  ).rejects.toThrow('nothing to count')
  stocktakeId = crypto.randomUUID()
  const begun = await begin(stocktakeId)
  expect(begun.lines).toBe(2)
  expect(await begin(stocktakeId)).toEqual(begun)
  await expect(begin(crypto.randomUUID())).rejects.toThrow(`Stocktake ${begun.number} is still in progress`)
})

it('asks the second of two counters, and adds nothing twice', async () => {
  const first = await signIn('branch_manager')
  const [cola] = await linesOf(stocktakeId)
  const never = () => Promise.reject(new Error('There was nothing to ask'))
  await saveCount(cola!, { quantity: 4 }, first, never)
  const corrected = await saveCount(await stored(cola!), { quantity: 5 }, first, never)
  expect(corrected).toMatchObject({ counted_qty: 5, counted_by: first })

  const second = await signIn('branch_user')
  // One is sold from the front after its count, before the back room is counted.
  await backend.context.db.query(
    `select internal.move_stock(branch_id, product_id, -1, 'sale', 'sale', gen_random_uuid())
     from stocktake_items where id = $1`,
    [cola!.id],
  )
  const asked: number[][] = []
  const answer = (total: number | null) => async (second: SecondCount) => {
    asked.push([second.others, second.mine, second.moved])
    return total
  }
  // His page was read before anybody had counted. The back room holds as many.
  expect(await saveCount(cola!, { quantity: 5 }, second, answer(null))).toBeNull()
  const count: Count = { quantity: 5 }
  expect(await saveCount(cola!, count, second, answer(9))).toMatchObject({ counted_qty: 9, system_qty: 19 })
  // The answer was lost, and he tries again.
  expect(await saveCount(cola!, count, second, answer(14))).toMatchObject({ counted_qty: 9 })
  expect(asked).toEqual([
    [5, 5, -1],
    [5, 5, -1],
  ])

  const found = (await findScanned([cola!], '16001 ', tenant.id))!
  const scans = await Promise.all([1, 2, 3].map(() => addToCount(found.line, found.amount, second)))
  expect(Math.max(...scans.map(({ counted_qty }) => counted_qty!))).toBe(9 + 3 * 24)
})

it('lets a helper count by a link, who sees no quantity and can’t guess the PIN', async () => {
  const userId = await signIn('branch_manager')
  const stocktake = (await readStocktake(stocktakeId))!
  const invited = { recipient: ' Lerato ', contact: '', withPin: true }
  const { id, url, pin } = await createCountLink(stocktake, userId, invited)
  const token = url.split('/').at(-1)!
  const ask = async (body: object, entered = pin) => {
    const response = await fetch(`${backend.url}/functions/v1/stocktake-remote-count`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ token, pin: entered, ...body }),
    })
    return { status: response.status, reply: await response.json() }
  }
  const { reply } = await ask({ action: 'info' })
  expect(reply).toMatchObject({ recipient_name: 'Lerato', stocktake: { number: stocktake.stocktake_number } })
  expect(reply.items).toEqual([
    expect.objectContaining({ product_name: 'Cola', unit: 'each', counted: true }),
    { id: expect.any(String), line_no: 2, product_name: 'Mince', sku: 'M1', unit: 'kg', counted: false },
  ])
  const mince = reply.items[1].id
  const save = (counted_qty: number, more: object = {}) =>
    ask({ action: 'save', item_id: mince, counted_qty, save_id: crypto.randomUUID(), ...more })
  const counted = async () => (await linesOf(stocktakeId))[1]!.counted_qty
  expect((await save(1.5)).status).toBe(200)
  expect(await save(2)).toMatchObject({ status: 409, reply: { is_counted: true } })
  await backend.context.db.query(
    `select internal.move_stock(branch_id, product_id, -0.5, 'sale', 'sale', gen_random_uuid())
     from stocktake_items where id = $1`,
    [mince],
  )
  const save_id = crypto.randomUUID()
  for (const _ of ['sent', 'sent again']) await save(2, { place: 'another', moved_elsewhere: true, save_id })
  expect(await counted()).toBe(3)

  const text = { link_id: id, phone: '082 123 4567', url }
  const sms = (body: object) => office.client.functions.invoke('stocktake-send-count-sms', { body })
  expect((await sms({ ...text, url: 'https://elsewhere.test/prize' })).error).toBeTruthy()
  const sent = await Promise.all([1, 2, 3, 4].map(() => sms(text)))
  expect(sent.filter(({ error }) => !error)).toHaveLength(3)
  const messages = await messagesTo(backend, '+27821234567')
  expect(messages.filter(({ body }) => body.includes(token) && body.includes(pin!))).toEqual([])
  expect(messages).toHaveLength(6)

  const wrong = pin === '1000' ? '1001' : '1000'
  const guesses = await Promise.all(Array.from({ length: 11 }, () => ask({ action: 'info' }, wrong)))
  expect(guesses.filter(({ status }) => status === 401)).toHaveLength(10)
  expect((await ask({ action: 'info' })).status).toBe(429)
})
