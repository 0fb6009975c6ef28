import { afterAll, expect, it, vi } from 'vitest'
import { clientFor, newPerson, newTenant, startTestBackend } from '../../../backend/testing'
import { saveVoucher, EMPTY_LINE as VOUCHER_LINE, type VoucherValues } from '../grv/vouchers'
import {
  closeShort,
  createPurchaseOrder,
  EMPTY_LINE,
  inPacksOf,
  lineInUnits,
  outstandingOf,
  readPurchaseOrder,
  setOrderStatus,
} from './purchaseOrders'
import { runEngine, suggestionsOf } from './suggestions'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())
const query = async <Found>(text: string, values: unknown[] = []) =>
  (await backend.context.db.query<Found & object>(text, values)).rows as Found[]

const tenant = await newTenant(backend)
const place = { tenantId: tenant.id, branchId: tenant.branchId }
const buyer = await newPerson(backend, 'branch_user', place)
await query(`insert into user_permissions (user_id, permission) values ($1, 'edit_goods_received')`, [
  buyer.id,
])
core.backendClient = await clientFor(backend, buyer)

async function newProduct(name: string) {
  const [product] = await query<{ id: string }>(
    'insert into products (customer_id, name, sku, cost_excl) values ($1, $2, $2, 10) returning id',
    [tenant.id, name],
  )
  return product!.id
}

async function order(lines: Partial<typeof EMPTY_LINE>[], person = buyer) {
  const items = lines.map((line) => ({ ...EMPTY_LINE, ...line, id: crypto.randomUUID() }))
  const values = { supplier_id: '', expected_delivery_date: '', notes: '', items }
  const id = crypto.randomUUID()
  await createPurchaseOrder(place, person.id)({ id, isNew: true, values, changes: values, seen: {} })
  return id
}

async function receive(orderId: string, productId: string, quantity: number) {
  const line = { ...VOUCHER_LINE, id: crypto.randomUUID(), product_id: productId, product_name: 'Cola' }
  const values: VoucherValues = {
    ...{
      branch_id: tenant.branchId,
      supplier_id: crypto.randomUUID(),
      supplier_invoice_number: '',
      received_date: '',
    },
    ...{ purchase_order_id: orderId, freight_amount: null, notes: '' },
    lines: [{ ...line, quantity_received: quantity, unit_cost: 10 }],
  }
  const id = crypto.randomUUID()
  await saveVoucher(null)({ id, isNew: true, values, changes: values, seen: {} })
  await query('select internal.receive_goods($1, $2, $3)', [id, '[]', buyer.id])
}

const outstanding = async (isAll = false) => (await outstandingOf(place, isAll)().throwOnError()).data

it('counts cases as what is in them: one of ten has come, and 216 are still to come', async () => {
  const cola = await newProduct('Cola')
  const id = await order([
    { product_id: cola, description: 'Cola', pack_size: 24, packs: 10, pack_cost: 180 },
  ])
  expect(await readPurchaseOrder(id)).toMatchObject({
    status: 'draft',
    total_amount: 1800,
    total_vat: 270,
    lines: [{ quantity: 240, unit_cost: 7.5 }],
  })
  await setOrderStatus(id, 'draft', 'sent', buyer.id)
  await expect(setOrderStatus(id, 'draft', 'cancelled', buyer.id)).rejects.toThrow('changed in the meantime')

  await receive(id, cola, 24)
  const [stock] = await query('select quantity from branch_stock where product_id = $1', [cola])
  expect(stock).toEqual({ quantity: 24 })
  expect((await readPurchaseOrder(id))!.status).toBe('partially_received')
  const [line] = await outstanding()
  expect(line).toMatchObject({ quantity: 240, quantity_received: 24, outstanding: 216, value: 1620 })

  await closeShort(line!.id, 'Supplier is out of it')
  await expect(closeShort(line!.id, 'Again')).rejects.toThrow('changed in the meantime')
  expect(await outstanding()).toEqual([])
  expect(await outstanding(true)).toMatchObject([{ backorder_close_reason: 'Supplier is out of it' }])
  expect(
    await query('select user_id, new_data from audit_logs where record_id = $1', [line!.id]),
  ).toMatchObject([{ user_id: buyer.id, new_data: { ordered: 240, received: 24, outstanding_closed: 216 } }])
})

it('converts packs and their price, and keeps the price by the unit when the pack changes', () => {
  const line = { ...EMPTY_LINE, packs: 2, pack_size: 3, pack_cost: 100 }
  expect(lineInUnits(line)).toEqual({ quantity: 6, unit_cost: 33.3333, subtotal: 200, vat_amount: 30 })
  expect(inPacksOf(24, { pack_size: 1, pack_cost: 7.5 })).toEqual({ pack_size: 24, pack_cost: 180 })
})

it('suggests what runs out, and not what is on order or on its way', async () => {
  const sold = async (name: string, onHand: number, quantity = 30) => {
    const id = await newProduct(name)
    await query(
      `insert into branch_stock (branch_id, product_id, quantity, min_quantity) values ($1, $2, $3, 5)`,
      [tenant.branchId, id, onHand],
    )
    await query(
      `insert into stock_movements (branch_id, product_id, movement_type, quantity, balance_after, reference_type)
       values ($1, $2, 'sale', $3, 0, 'sale')`,
      [tenant.branchId, id, -quantity],
    )
    return id
  }
  const milk = await sold('Milk', 4)
  const bread = await sold('Bread', -3)
  await sold('Rice', 500)
  const sugar = await sold('Sugar', 4)
  const [other] = await query<{ id: string }>(
    `insert into branches (customer_id, name, code) values ($1, 'Depot', 'DEP') returning id`,
    [tenant.id],
  )
  const [transfer] = await query<{ id: string }>(
    `insert into transfer_headers (tenant_id, from_branch_id, to_branch_id) values ($1, $2, $3) returning id`,
    [tenant.id, other!.id, tenant.branchId],
  )
  await query('insert into transfer_lines (transfer_id, product_id, quantity_sent) values ($1, $2, 15)', [
    transfer!.id,
    sugar,
  ])
  await query(`update transfer_headers set status = 'in_transit' where id = $1`, [transfer!.id])

  core.backendClient = await clientFor(backend, tenant.people.branch_manager)
  const run = async () => {
    await runEngine(tenant.id, tenant.branchId)
    const { data } = await suggestionsOf(tenant.branchId)().throwOnError()
    return Object.fromEntries(data!.map(({ products, suggested_qty }) => [products.name, suggested_qty]))
  }
  // One a day for 14 days, and the minimum of 5 left. Bread that is sold below nothing is an empty shelf.
  expect(await run()).toEqual({ Milk: 15, Bread: 19 })
  await order([{ product_id: milk, description: 'Milk', packs: 15 }], tenant.people.branch_manager)
  const { data: left } = await suggestionsOf(tenant.branchId)().throwOnError()
  expect(left).toMatchObject([{ product_id: bread }])
  expect(await run()).toEqual({ Bread: 19 })

  core.backendClient = await clientFor(backend, tenant.people.branch_user)
  await expect(run()).rejects.toThrow('no right')
})
