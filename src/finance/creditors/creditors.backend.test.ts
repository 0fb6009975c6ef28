import { afterAll, expect, it, vi } from 'vitest'
import { insert, openBook } from '../../../backend/schema/openSchema'
import { clientFor, newPerson, newTenant, startTestBackend } from '../../../backend/testing'
import { samePayment, saveCreditorPayment } from './creditors'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())

it('knows a payment again that somebody else has recorded from the same papers', async () => {
  const { id: tenant_id, people } = await newTenant(backend)
  const bookId = await openBook(backend.context.db, tenant_id)
  const supplier = { tenant_id, book_id: bookId, name: 'Bakery' }
  const supplier_id = await insert(backend.context.db, 'fin_suppliers', supplier)
  const paid = { supplier_id, amount: 1250.5, payment_date: '2027-01-04', method: 'EFT', reference: 'INV 7' }
  core.backendClient = await clientFor(backend, people.customer_admin)
  expect(await samePayment(bookId, paid)).toBeNull()
  const id = crypto.randomUUID()
  await saveCreditorPayment(bookId)({ id, isNew: true, changes: paid, seen: {} })

  core.backendClient = await clientFor(
    backend,
    await newPerson(backend, 'customer_admin', { tenantId: tenant_id }),
  )
  const author = { full_name: expect.any(String) }
  expect(await samePayment(bookId, paid)).toMatchObject({
    reference: 'INV 7',
    supplier: { name: 'Bakery' },
    author,
  })
  expect(await samePayment(bookId, { ...paid, payment_date: '2027-01-05' })).toBeNull()
})
