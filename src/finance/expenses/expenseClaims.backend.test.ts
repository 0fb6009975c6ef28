import { afterAll, expect, it, vi } from 'vitest'
import { insert } from '../../../backend/schema/openSchema'
import { clientFor, newTenant, startTestBackend } from '../../../backend/testing'
import { expenseClaimsOf, submitExpenseClaim } from './expenseClaims'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())

it('submits a claim once, as pending and in the name of who claims', async () => {
  const tenant = await newTenant(backend)
  const client = await clientFor(backend, tenant.people.customer_admin)
  core.backendClient = client
  const bookId = await insert(backend.context.db, 'accounting_books', {
    customer_id: tenant.id,
    name: 'Books',
  })
  const values = {
    description: 'Taxi',
    expense_date: '2026-05-01',
    amount: 115,
    vat_amount: null,
    tax_code: 'STD',
    account_id: '',
    supplier_id: '',
    receipt_url: '',
  }
  const changes = { description: 'Taxi', expense_date: '2026-05-01' }
  const claim = { id: crypto.randomUUID(), isNew: true, values, changes, seen: {} }
  const submit = submitExpenseClaim(bookId)
  await submit(claim)
  // Its answer was lost. Nobody may change a claim, so what stands must be known again.
  await submit(claim)
  await client
    .from('expense_claims')
    .insert({ book_id: bookId, amount: 1, expense_date: '2026-04-01', status: 'approved' })
    .throwOnError()
  const { data } = await expenseClaimsOf(bookId)().order('expense_date')
  const created_by = tenant.people.customer_admin.id
  expect(data).toMatchObject([
    { amount: 1, status: 'pending', created_by },
    { amount: 115, vat_amount: 0, status: 'pending', created_by },
  ])
})
