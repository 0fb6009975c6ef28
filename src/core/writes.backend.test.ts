import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { type Backend, clientFor, newTenant, startTestBackend, type Tenant } from '../../backend/testing'
import { onRefusal } from './refusals'
import { deleteRow, insertWithLines, readRow, saveRow, type TableName, updateExpected } from './writes'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('./backendClient', () => core)

let backend: Backend
let tenant: Tenant
beforeAll(async () => {
  backend = await startTestBackend()
  tenant = await newTenant(backend)
})
afterAll(() => backend.close())

const signIn = async (role: keyof Tenant['people']) => {
  core.backendClient = await clientFor(backend, tenant.people[role])
}

it('never takes for done what the row rules have refused without an error', async () => {
  const { terminalId } = tenant
  const refused = vi.fn()
  const stopListening = onRefusal(refused)
  await signIn('cashier')
  await expect(updateExpected('terminals', terminalId, {}, { is_active: false })).rejects.toThrow(
    /you may not/,
  )
  await expect(deleteRow('terminals', terminalId)).rejects.toThrow(/you may not/)
  expect(refused).toHaveBeenCalledTimes(2)

  await signIn('customer_admin')
  const change = () => updateExpected('terminals', terminalId, { is_active: true }, { is_active: false })
  expect(await change()).toMatchObject({ id: terminalId, is_active: false })
  await expect(change()).rejects.toThrow(/in the meantime/)
  await deleteRow('terminals', terminalId)
  await expect(deleteRow('terminals', terminalId)).rejects.toThrow(/no longer exists/)
  stopListening()
})

it('knows again what a form has saved, and tells it from what somebody else has changed', async () => {
  await signIn('customer_admin')
  const id = crypto.randomUUID()
  const save = saveRow('products', { customer_id: tenant.id })
  const made = { id, isNew: true, changes: { name: 'Rusks', sku: 'R1', retail_incl: 20 }, seen: {} }
  await save(made)
  // The answer was lost, and the name corrected before the second try.
  const corrected = { ...made, changes: { ...made.changes, name: 'Rusks 500 g' } }
  expect(await save(corrected)).toMatchObject({ id, name: 'Rusks 500 g' })
  await expect(save({ ...made, id: crypto.randomUUID() })).rejects.toMatchObject({ code: 'P0SKU' })

  const change = (seen: number, retail_incl: number) =>
    save({ id, isNew: false, changes: { retail_incl }, seen: { retail_incl: seen } })
  await change(20, 25)
  expect(await change(20, 25)).toMatchObject({ retail_incl: 25 })
  await expect(change(20, 30)).rejects.toThrow(/Somebody else/)
  await signIn('cashier')
  await expect(change(25, 30)).rejects.toThrow(/you may not/)
})

it('never writes a list, an object or a long text over what somebody else has saved since it was read', async () => {
  const own = await newTenant(backend)
  core.backendClient = await clientFor(backend, own.people.customer_admin)
  const ofTenant = { tenant_id: own.id, name: 'Cashier' }
  const text = (words: string) => `${words} `.repeat(30).trim()
  const cases: [TableName, object, string, [unknown, unknown, unknown]][] = [
    [
      'permission_templates',
      ofTenant,
      'permissions',
      [['sell', 'void'], ['sell'], ['sell', 'void', 'refund']],
    ],
    [
      'permission_templates',
      ofTenant,
      'description',
      [text('Sells.'), text('Sells, no voids.'), text('Pays.')],
    ],
    [
      'terminal_settings',
      { terminal_id: own.terminalId },
      'settings',
      [
        { scan: false, copies: 1 },
        { copies: 1, scan: true },
        { scan: false, copies: 2 },
      ],
    ],
  ]
  for (const [table, row, column, [read, first, second]] of cases) {
    const id = crypto.randomUUID()
    const save = saveRow(table)
    await save({ id, isNew: true, changes: { ...row, [column]: read }, seen: {} })
    const change = (seen: unknown, value: unknown) =>
      save({ id, isNew: false, changes: { [column]: value }, seen: { [column]: seen } })
    await change(read, first)
    await expect(change(read, second), column).rejects.toThrow(/Somebody else/)
    expect(await readRow(table, id)).toMatchObject({ [column]: first })
    expect(await change(first, second)).toMatchObject({ [column]: second })

    // A backend of an earlier release can't compare them.
    const client = core.backendClient as { rpc: unknown }
    const { rpc } = client
    client.rpc = async () => ({ data: null, error: { code: 'PGRST202' } })
    expect(await change(second, first)).toMatchObject({ [column]: first })
    client.rpc = rpc
  }
})

it('writes a document whole or not at all, once, and leaves alone what somebody has gone on with', async () => {
  await signIn('customer_admin')
  const id = crypto.randomUUID()
  const place = { tenant_id: tenant.id, branch_id: tenant.branchId }
  const product = { id: crypto.randomUUID(), isNew: true, changes: { name: 'Flour', sku: 'F1' }, seen: {} }
  await saveRow('products', { customer_id: tenant.id })(product)
  const write = (...quantities: number[]) =>
    insertWithLines(
      { table: 'stock_issues', row: { id, ...place, notes: `${quantities}` } },
      {
        table: 'stock_issue_items',
        rows: quantities.map((quantity) => ({ stock_issue_id: id, product_id: product.id, quantity })),
      },
    )
  const stored = async () => {
    const client = core.backendClient as Awaited<ReturnType<typeof clientFor>>
    const issues = client.from('stock_issues').select('status, notes, items:stock_issue_items(quantity)')
    return (await issues.eq('id', id).throwOnError()).data
  }
  await expect(write(1, Number.MAX_VALUE)).rejects.toMatchObject({ code: '23514' })
  expect(await stored()).toEqual([])

  expect(await write(1, 2)).toMatchObject({ id, status: 'draft' })
  // The answer was lost, and a line corrected before the second try.
  await write(5)
  expect(await stored()).toEqual([{ status: 'draft', notes: '5', items: [{ quantity: 5 }] }])

  await updateExpected('stock_issues', id, {}, { status: 'issued' })
  await expect(write(7)).rejects.toThrow(/issued already/)
  expect(await stored()).toMatchObject([{ status: 'issued', items: [{ quantity: 5 }] }])
})
