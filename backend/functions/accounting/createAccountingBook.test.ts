import { randomUUID } from 'node:crypto'
import { afterAll, expect, it } from 'vitest'
import { type Client, clientFor, newPerson, newTenant, startTestBackend } from '../../testing'

const backend = await startTestBackend()
afterAll(() => backend.close())

async function create(client: Client, book: object): Promise<Record<string, unknown>> {
  const { data, error } = await client.functions.invoke('create-accounting-book', { body: book })
  if (error) throw error
  return data
}

it('opens a book once, with its accounts, and has its store sell into it', async () => {
  const tenant = await newTenant(backend)
  const owner = await clientFor(backend, tenant.people.customer_admin)
  const book = {
    id: randomUUID(),
    name: ' Airport ',
    customerId: tenant.id,
    scopeType: 'branch',
    branchId: tenant.branchId,
  }
  expect(await create(owner, book)).toEqual({ ok: true, book: { id: book.id } })
  expect(await create(owner, { ...book, name: 'Airport books' })).toMatchObject({ ok: true })
  // What was asked for first stands, and another answer would hide that.
  expect((await create(owner, { ...book, scopeType: 'customer' })).error).toContain('created already')

  const { data } = await owner
    .from('accounting_books')
    .select('name, branch_id, accounts(account_code), stores:branches!branches_book_id_fkey(id)')
    .eq('id', book.id)
    .single()
    .throwOnError()
  expect(data).toMatchObject({
    name: 'Airport books',
    branch_id: tenant.branchId,
    stores: [{ id: tenant.branchId }],
  })
  expect(data.accounts).toContainEqual({ account_code: '1010' })
})

it('is for who manages the finances of the whole company', async () => {
  const tenant = await newTenant(backend)
  const book = { name: 'Books', customerId: tenant.id, scopeType: 'customer' }
  const manager = await clientFor(backend, tenant.people.branch_manager)
  expect((await create(manager, book)).error).toContain('no right')
  const stranger = await newTenant(backend)
  const foreign = { ...book, scopeType: 'branch', branchId: stranger.branchId }
  const bookkeeper = await newPerson(backend, 'finance_manager', { tenantId: tenant.id })
  const client = await clientFor(backend, bookkeeper)
  expect((await create(client, foreign)).error).toContain('whom the book is for')
  expect(await create(client, book)).toMatchObject({ ok: true })
})
