import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { type Backend, clientFor, newTenant, startTestBackend, type Tenant } from '../../backend/testing'
import { type DocumentLine, newDocumentLine } from './lines/documentLines'
import { loadDocumentLineUnits, saveDocumentLineUnits } from './lines/documentLineUnits'
import { chargesVatQuery, searchGoods } from './lines/goods'
import { computeLineTotals } from './lines/lineTotals'
import { createSalesOrder, readSalesOrder, salesOrdersOf } from './orders/salesOrders'
import { convertQuoteToSalesOrder, createQuote, markQuote } from './quotes/quotes'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

let backend: Backend
let shop: Tenant
let place: { tenantId: string; branchId: string }
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
beforeEach(async () => {
  shop = await newTenant(backend)
  place = { tenantId: shop.id, branchId: shop.branchId }
  core.backendClient = await clientFor(backend, shop.people.customer_admin)
})

const rows = async <Row = Record<string, unknown>>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows
const insert = async (text: string, ...params: unknown[]) =>
  (await rows<{ id: string }>(`insert into ${text} returning id`, ...params))[0]!.id

const newId = () => crypto.randomUUID()
const priced = (description: string, quantity: number, unit_price_excl: number) =>
  newDocumentLine({ description, quantity, unit_price_excl })

const written = {
  client_id: '',
  valid_until: '',
  customer_name: 'Jabu',
  customer_email: 'jabu@example.test',
  customer_phone: '',
  notes: '',
}

/** Head office offers goods too. */
const quote = (id: string, lines: DocumentLine[]) =>
  createQuote({ id, values: { ...written, lines } }, { tenantId: shop.id }, undefined, undefined)

const order = (id: string, clientId: string, lines: DocumentLine[]) =>
  createSalesOrder(place)({ id, values: { client_id: clientId, required_date: '', notes: '', lines } })

it('asks what the till asks of the same client, to the cent', async () => {
  const product = (name: string, price: number, vat = 'standard') =>
    insert(
      'products (customer_id, name, sku, retail_incl, vat_type) values ($1, $2, $2, $3, $4)',
      shop.id,
      name,
      price,
      vat,
    )
  await product('Honey', 45.5)
  await product('Honey bread', 20, 'zero')
  const jar = await product('Honey jar', 30)
  const soap = await product('Honey soap', 60)
  const wholesale = await insert(
    `price_levels (tenant_id, name, default_discount_percent) values ($1, 'Wholesale', 10)`,
    shop.id,
  )
  await rows(
    'insert into branch_products (branch_id, product_id, price) values ($1, $2, 35)',
    shop.branchId,
    jar,
  )
  await rows(
    'insert into product_price_level_prices (price_level_id, product_id, price) values ($1, $2, 50)',
    wholesale,
    soap,
  )

  const asked = async (priceLevelId: string | null) => {
    const chargesVat = await chargesVatQuery(shop.id, shop.branchId).queryFn()
    const goods = await searchGoods({ ...place, priceLevelId }, chargesVat, 'honey')
    return goods.map(({ line }) => computeLineTotals(newDocumentLine(line)).incl)
  }
  expect(await asked(null)).toEqual([45.5, 20, 35, 60])
  // What the level asks by name has its discount in it.
  expect(await asked(wholesale)).toEqual([40.95, 18, 31.5, 50])

  await rows('update customers set is_vat_registered = false where id = $1', shop.id)
  const [honey] = await searchGoods({ ...place, priceLevelId: null }, false, 'honey')
  expect(await chargesVatQuery(shop.id, shop.branchId).queryFn()).toBe(false)
  expect(honey!.line).toMatchObject({ unit_price_excl: 45.5, vat_rate: 0 })
})

it('makes one order of a quote, for its client, from the status that was seen', async () => {
  const client = await insert(
    `fin_customers (tenant_id, name, email) values ($1, 'Jabu', 'jabu@example.test')`,
    shop.id,
  )
  const id = newId()
  const lines = [priced('Catering', 3, 100), priced('', 1, 5000), priced('Nothing', 0, 70)]
  await quote(id, lines)
  // The answer was lost.
  await quote(id, lines)
  expect(await rows('select total_amount::float as total from quotes where tenant_id = $1', shop.id)).toEqual(
    [{ total: 345 }],
  )

  const orderId = newId()
  const convert = (status: string, as = orderId) =>
    convertQuoteToSalesOrder({ quoteId: id, status, orderId: as })
  await expect(convert('draft')).rejects.toThrow('This quote is draft already')
  await markQuote(id, 'draft', 'sent')
  await expect(markQuote(id, 'draft', 'sent')).rejects.toThrow('changed in the meantime')
  const { order_number } = await convert('sent')
  expect(await convert('sent')).toEqual({ order_id: orderId, order_number })
  await expect(convert('sent', newId())).rejects.toThrow('This quote is converted already')

  expect(await readSalesOrder(orderId)).toMatchObject({
    client_id: client,
    quote_id: id,
    total_incl: 345,
    lines: [{ description: 'Catering', quantity_ordered: 3, line_total_excl: 300, vat_amount: 45 }],
  })
  const { data } = await salesOrdersOf({ tenantId: shop.id })()
  expect(data).toMatchObject([{ order_number, client_name: 'Jabu', status: 'draft' }])
})

it('takes goods that head office has quoted from the shelf of the branch that delivers', async () => {
  const product = await insert(`products (customer_id, name, sku) values ($1, 'Honey', 'HON')`, shop.id)
  const id = newId()
  await quote(id, [newDocumentLine({ product_id: product, description: 'Honey', quantity: 3 })])
  await markQuote(id, 'draft', 'sent')
  const orderId = newId()
  const convert = (branchId?: string) =>
    convertQuoteToSalesOrder({ quoteId: id, status: 'sent', orderId, branchId })
  await expect(convert()).rejects.toThrow('Open the branch that delivers')
  await convert(shop.branchId)
  // Whose name was only typed is a client from now on, or he could never pay an invoice.
  const [order] = await rows(
    `select o.branch_id, name, client_code from sales_orders o join fin_customers c on c.id = client_id where o.id = $1`,
    orderId,
  )
  expect(order).toEqual({ branch_id: shop.branchId, name: 'Jabu', client_code: 'CL-000001' })
})

it('keeps what a document has picked until the new picks stand', async () => {
  const client = await insert(`fin_customers (tenant_id, name) values ($1, 'School')`, shop.id)
  const phone = await insert(
    `products (customer_id, name, sku, tracking_mode) values ($1, 'Phone', 'P', 'serial')`,
    shop.id,
  )
  const unit = (serial: string) =>
    insert(
      'stock_units (tenant_id, branch_id, product_id, serial_number) values ($1, $2, $3, $4)',
      shop.id,
      shop.branchId,
      phone,
      serial,
    )
  const [one, two, three] = [await unit('1'), await unit('2'), await unit('3')]
  const phones = (...unit_ids: string[]) => [
    newDocumentLine({ product_id: phone, description: 'Phone', quantity: unit_ids.length, unit_ids }),
  ]
  const first = phones(one, two)
  const firstId = newId()
  await order(firstId, client, first)
  const picked = async () => {
    const units = await loadDocumentLineUnits({ docType: 'sales_order', docLineIds: [first[0]!.id] })
    return units.get(first[0]!.id)?.unit_ids.toSorted()
  }
  expect(await picked()).toEqual([one, two].sort())

  await order(newId(), client, phones(three))
  const again = (lines: DocumentLine[]) =>
    saveDocumentLineUnits({
      tenantId: shop.id,
      docType: 'sales_order',
      docId: firstId,
      docLineIds: [first[0]!.id],
      lines,
    })
  await expect(again(phones(one, three))).rejects.toThrow('already on another open document')
  expect(await picked()).toEqual([one, two].sort())
  await again(phones(two))
  expect(await picked()).toEqual([two])
})
