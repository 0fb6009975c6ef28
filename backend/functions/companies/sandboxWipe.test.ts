/*
 * Plays through a wipe of test sales on a running test backend: one sale before the branch becomes
 * a sandbox, one after it, then the wipe by two different people. Stock is the measure, going from
 * 10 to 5 and back to 9.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Backend, clientFor, newPerson, newTenant, startTestBackend } from '../../testing'

let backend: Backend
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

const query = async <Row>(text: string, params: unknown[] = []) =>
  (await backend.context.db.query<Row>(text, params)).rows

it('wipes test sales, gives their stock back once, and leaves real ones alone', async () => {
  const { id: tenantId, branchId, people } = await newTenant(backend)
  const [product] = await query<{ id: string }>(
    `insert into products (customer_id, name, sku) values ($1, 'Rusks', 'RUSK') returning id`,
    [tenantId],
  )
  await query('insert into branch_stock (branch_id, product_id, quantity) values ($1, $2, 10)', [
    branchId,
    product!.id,
  ])
  // Nothing here writes to branch_stock after the first insert. The database itself takes the
  // quantity off while a sale is entered and completed.
  const sell = async (quantity: number) => {
    const [sale] = await query<{ id: string }>(
      `insert into sales (branch_id, order_status) values ($1, 'pending') returning id`,
      [branchId],
    )
    await query('insert into sale_items (sale_id, product_id, quantity) values ($1, $2, $3)', [
      sale!.id,
      product!.id,
      quantity,
    ])
    await query('insert into pos_payments (sale_id, amount) values ($1, 10)', [sale!.id])
    await query(`update sales set order_status = 'completed' where id = $1`, [sale!.id])
    return sale!.id
  }
  // Has to come before is_sandbox is set, because that is what makes this sale a real one.
  const real = await sell(1)
  await query('update branches set is_sandbox = true where id = $1', [branchId])
  await sell(4)
  const onHand = () => query('select quantity::float from branch_stock where branch_id = $1', [branchId])
  // 10 - 1 - 4 = 5: a sandbox sale takes stock like any other.
  expect(await onHand()).toEqual([{ quantity: 5 }])

  const wipe = async (person: { id: string }) => {
    const client = await clientFor(backend, person)
    return client.functions.invoke('branch-sandbox-wipe', { body: { branch_id: branchId } })
  }
  // The company's own administrator is refused, and the counts below show that his attempt deleted
  // nothing.
  expect((await wipe(people.customer_admin)).error.context.status).toBe(403)
  const { data } = await wipe(await newPerson(backend, 'super_admin'))
  expect(data).toMatchObject({
    results: { sales: { deleted: 1 }, pos_payments: { deleted: 1 } },
    restored_movements: 1,
  })
  // 5 + 4 = 9: the real sale of 1 stays taken off.
  expect(await onHand()).toEqual([{ quantity: 9 }])
  expect(await query('select id from sales where branch_id = $1', [branchId])).toEqual([{ id: real }])
})
