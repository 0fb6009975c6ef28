/*
 * Makes sales on a test backend, deletes them through `delete-sale-cascade` and compares what
 * remains. `sell` and `remove` bring about the changes, and `left` reads stock, turnover, sales
 * and invoice counter in one go. Tenant, shelf and counter are set up once and shared, so the
 * tests depend on their order: the first leaves the counter at 1 and the branch out of sandbox
 * mode, and the second compares with a snapshot of its own.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openBook } from '../../schema/openSchema'
import {
  type Backend,
  type Client,
  clientFor,
  newPerson,
  newTenant,
  startTestBackend,
  type Tenant,
} from '../../testing'

let backend: Backend
let tenant: Tenant
let operator: Client
let product: string
// `query` is declared further down, which works because the hook runs only after the whole module
// has been evaluated.
beforeAll(async () => {
  backend = await startTestBackend()
  tenant = await newTenant(backend)
  operator = await clientFor(backend, await newPerson(backend, 'super_admin'))
  product = randomUUID()
  await openBook(backend.context.db, tenant.id, tenant.branchId)
  await query(
    `insert into products (id, customer_id, name, sku, cost_excl) values ($1, $2, 'Tea', 'TEA', 6)`,
    [product, tenant.id],
  )
  await query('insert into branch_stock (branch_id, product_id, quantity) values ($1, $2, 10)', [
    tenant.branchId,
    product,
  ])
})
afterAll(() => backend.close())

const query = async <Row>(text: string, params: unknown[] = []) =>
  (await backend.context.db.query<Row>(text, params)).rows

/**
 * The sale starts as pending and is completed once its line exists, so whatever the completion
 * sets off finds the goods. The amounts agree: 2 × 11.5 = 23, of which 20 is net and 3 is tax.
 */
async function sell(day = '2026-03-06') {
  const id = randomUUID()
  await query(
    `insert into sales (id, branch_id, total_amount, subtotal, tax_amount, payment_method, trading_date, payment_status, invoice_number)
     values ($1, $2, 23, 20, 3, 'cash', $3, 'pending',
       'INV-A-' || internal.padded(internal.next_number('invoice ' || $2::uuid), 6))`,
    [id, tenant.branchId, day],
  )
  await query(
    'insert into sale_items (sale_id, product_id, quantity, unit_price, subtotal) values ($1, $2, 2, 11.5, 23)',
    [id, product],
  )
  await query(`update sales set order_status = 'completed', payment_status = 'completed' where id = $1`, [id])
  return id
}

/**
 * Refusals by the function arrive in `data` with `success: false`, while a caller without the role
 * gets an `error` with status 403.
 */
const remove = async (sale_id: string, client = operator) =>
  client.functions.invoke('delete-sale-cascade', { body: { sale_id } })

/**
 * Turnover is debit less credit, so a sale shows as a negative figure. Ids are compared as text
 * because the same parameter is also joined into the counter's name.
 */
const left = async () => {
  const [row] = await query(
    `select
       (select quantity::float from branch_stock where product_id = $1) as stock,
       (select coalesce(sum(debit - credit), 0)::float from journal_lines join accounts on accounts.id = account_id
        where account_code = '4100' and book_id = (select book_id from branches where id::text = $2)) as turnover,
       (select count(*)::int from sales where branch_id::text = $2) as sales,
       (select last_number::int from internal.number_counters where name = 'invoice ' || $2) as number`,
    [product, tenant.branchId],
  )
  return row
}

it('takes goods and books back once, and frees the number of a test sale alone', async () => {
  const sale = await sell()
  // Stock is 10 - 2 = 8, and turnover is the net 20 without the tax.
  expect(await left()).toEqual({ stock: 8, turnover: -20, sales: 1, number: 1 })
  const owner = await clientFor(backend, tenant.people.customer_admin)
  expect((await remove(sale, owner)).error.context.status).toBe(403)
  expect((await remove(sale)).data).toMatchObject({
    success: true,
    stock_restored: [{ product_id: product, quantity: 2 }],
    invoice_reset: { reset: false },
  })
  // Everything is back except the number: the sale was a real one, so the counter stays at 1.
  expect(await left()).toEqual({ stock: 10, turnover: 0, sales: 0, number: 1 })
  expect((await remove(sale)).data).toMatchObject({ success: false })

  // `sell` doesn't mark its sales as tests, so the branch is switched before the next one is made.
  await query('update branches set is_sandbox = true where id = $1', [tenant.branchId])
  const practice = await sell()
  expect((await remove(practice)).data).toMatchObject({
    invoice_reset: { reset: true, from: 'INV-A-000002' },
  })
  // The test sale had taken number 2, and the counter is back at 1, which still belongs to the
  // real sale.
  expect(await left()).toEqual({ stock: 10, turnover: 0, sales: 0, number: 1 })
  // The next test uses the same branch.
  await query('update branches set is_sandbox = false where id = $1', [tenant.branchId])
})

it('leaves alone what a closed day or a refund counts on', async () => {
  // The two sales lie on different days, so the closure below touches only the first and the
  // refund only the second.
  const [closed, refunded] = [await sell('2026-03-05'), await sell()]
  await query(
    `insert into day_end_closures (branch_id, trading_date, closed_at) values ($1, '2026-03-05', '2026-03-05T20:00:00Z')`,
    [tenant.branchId],
  )
  await query('insert into refunds (branch_id, original_sale_id, total_amount) values ($1, $2, 5)', [
    tenant.branchId,
    refunded,
  ])
  // Taken after the closure and the refund are in, so any difference afterwards would come from
  // the refused deletions.
  const before = await left()
  expect((await remove(closed)).data.error).toContain('is closed')
  expect((await remove(refunded)).data.error).toContain('refund')
  expect(await left()).toEqual(before)
})
