/*
 * Runs the life of a stock issue against a test backend: refused without a branch, written as a
 * draft, then issued. It checks which lines are kept and that stock moves once, even when two
 * calls issue the same draft.
 */
import { afterAll, expect, it, vi } from 'vitest'
import { clientFor, newTenant, startTestBackend } from '../../../backend/testing'
import { createStockIssue, issueStock, readStockIssue } from './stockIssues'

/**
 * The mock is hoisted above the imports, so the object it hands out must be hoisted as well. Its
 * client is filled in once the test has a person to act as.
 */
const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())

it('writes the lines that name a product, at cost, and issues them once', async () => {
  const tenant = await newTenant(backend)
  const person = tenant.people.branch_manager
  core.backendClient = await clientFor(backend, person)
  const { rows } = await backend.context.db.query<{ id: string }>(
    `insert into products (customer_id, name, sku) values ($1, 'Flour', 'F1') returning id`,
    [tenant.id],
  )
  const line = { product_id: rows[0]!.id, quantity: 2, unit_cost: 12.5, reason: 'pizza' }
  // Three lines: one complete, one without a quantity, one without a product.
  const items = [line, { ...line, quantity: null }, { ...line, product_id: '' }].map((item) => ({
    ...item,
    id: crypto.randomUUID(),
  }))
  const values = { issue_type: 'staff_meal', notes: '', items }
  const change = { id: crypto.randomUUID(), isNew: true, values, changes: values, seen: {} }

  // The place has no branch here, so this fails before anything is written and the same change can
  // be used again below.
  await expect(createStockIssue({ tenantId: tenant.id }, person.id)(change)).rejects.toThrow(
    'No branch selected',
  )
  await createStockIssue({ tenantId: tenant.id, branchId: tenant.branchId }, person.id)(change)
  const written = await readStockIssue(change.id)
  expect(written).toMatchObject({ status: 'draft', issued_by: person.id })
  // The line without a product is gone, and the missing quantity became 0.
  expect(written!.items.map(({ quantity }) => quantity).sort()).toEqual([0, 2])

  // Both calls start before either has finished, and allSettled keeps the rejection from ending
  // the test.
  const outcomes = await Promise.allSettled([issueStock(change.id), issueStock(change.id)])
  expect(outcomes.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])
  const stock = await backend.context.db.query('select quantity from branch_stock where branch_id = $1', [
    tenant.branchId,
  ])
  // Issuing 2 and 0 from a branch with no stock gives -2; taking the items out twice would give
  // -4.
  expect(stock.rows).toEqual([{ quantity: -2 }])
})
