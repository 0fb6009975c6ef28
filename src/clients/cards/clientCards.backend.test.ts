/*
 * Runs the client functions against a started test backend, so that its rules on rights, sums and
 * expiry are tested together with the code that calls them. Tests open a company of their own,
 * insert rows directly, and then act as one of its people. Who is acting is shared state: the
 * mocked module holds one client, and assigning another changes the caller for what follows.
 * Expectations therefore depend on the last assignment before them.
 */
import { afterAll, expect, it, vi } from 'vitest'
import { insert as insertInto, openBook } from '../../../backend/schema/openSchema'
import { type Client, clientFor, newPerson, newTenant, startTestBackend } from '../../../backend/testing'
import { generateStatement } from '../../finance/debtors/statements'
import { expiryOf } from '../../shared/expiry'
import { addDays, sastDateString } from '../../shared/tradingDay'
import { activityOf } from '../statements/clientActivity'
import { clientCardsOf, clientCreator, clientSchema, NEW_CLIENT, readClient, saveClient } from './clientCards'

/**
 * Hoisted because vi.mock is moved above the imports, where an ordinary constant would not exist
 * yet. The imported modules read the property when they use it, so a client assigned later still
 * reaches them.
 */
const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())
/**
 * Writes through the backend's own database handle and not through the acting person's client.
 */
const insert = (table: string, row: Record<string, unknown>) => insertInto(backend.context.db, table, row)
const today = sastDateString()

/**
 * Builds what the form would hold: empty text for each schema field, then the defaults of a new
 * client, then what the test typed. The order matters, as the later spreads win and put numbers
 * and a boolean over the empty texts.
 */
const typed = (more: object) => {
  const empty = Object.fromEntries(Object.keys(clientSchema.shape).map((name) => [name, '']))
  return { ...empty, ...NEW_CLIENT, ...more } as Parameters<ReturnType<typeof clientCreator>>[0]['values']
}
/**
 * Sends all values as changes too. A fresh id stands for another client; passing the same id again
 * imitates a repeated send.
 */
const create = (save: ReturnType<typeof clientCreator>, more: object, id = crypto.randomUUID()) =>
  save({ id, isNew: true, values: typed(more), changes: typed(more), seen: {} })

/**
 * Leaves the company's admin as the acting person, so a test that needs another must assign him
 * afterwards.
 */
async function openCompany() {
  const tenant = await newTenant(backend)
  const place = { tenantId: tenant.id, branchId: tenant.branchId }
  core.backendClient = await clientFor(backend, tenant.people.customer_admin)
  return { tenant, place }
}

// Emptied amounts come back as 30 days and a limit of 0. The same creator and id are used twice,
// and the second answer still carries the first number.
it('gives a new client a number, the usual terms and, from who may not give it, no credit', async () => {
  const { tenant, place } = await openCompany()
  const id = crypto.randomUUID()
  const save = clientCreator(place)
  const school = { name: 'School', payment_terms_days: null, credit_limit: null }
  await create(save, school, id)
  // The answer to the first one was lost.
  expect(await create(save, school, id)).toMatchObject({
    client_code: 'CL-000001',
    payment_terms_days: 30,
    credit_limit: 0,
    branch_id: place.branchId,
  })
  // A typed code is kept and draws no number. The club further down proves it: it gets CL-000002,
  // so neither the repeat nor the farm used one up.
  expect(await create(clientCreator(place), { name: 'Farm', client_code: 'F7' })).toMatchObject({
    client_code: 'F7',
  })

  // On an existing client, null means none and not the usual: the terms go from 30 to 0. The name
  // was not among the changes and stays.
  const changes = { credit_limit: null, payment_terms_days: null }
  await saveClient({ id, isNew: false, values: typed({}), changes, seen: { credit_limit: 0 } })
  expect(await readClient(id)).toMatchObject({ name: 'School', credit_limit: 0, payment_terms_days: 0 })

  // A branch user may add a client with the default limit of 0, but a limit of 1 is refused.
  core.backendClient = await clientFor(backend, tenant.people.branch_user)
  expect(await create(clientCreator(place), { name: 'Club' })).toMatchObject({ client_code: 'CL-000002' })
  await expect(create(clientCreator(place), { name: 'Bar', credit_limit: 1 })).rejects.toThrow()
})

// One client belongs to no store, one to the store at hand and one to another. With the store
// given, the last is left out; with the company alone, all three are listed.
it('lists the clients of a store with those of the whole company, and finds them by any of their numbers', async () => {
  const { tenant, place } = await openCompany()
  const other = await insert('branches', { customer_id: tenant.id, name: 'Other', code: 'O' })
  const client = (name: string, more: object) =>
    insert('fin_customers', { tenant_id: tenant.id, name, ...more })
  await client('Everywhere', { email: 'accounts@everywhere.test' })
  await client('Here', { branch_id: place.branchId, vat_number: '4123456789' })
  await client('There', { branch_id: other })
  const names = async (query: ReturnType<ReturnType<typeof clientCardsOf>>) =>
    (await query.order('name').throwOnError()).data.map(({ name }) => name)
  expect(await names(clientCardsOf(place)())).toEqual(['Everywhere', 'Here'])
  expect(await names(clientCardsOf({ tenantId: tenant.id })())).toEqual(['Everywhere', 'Here', 'There'])
  // Searching ignores case, so ACCOUNTS@ finds the lower-case address, and a part is enough: 2345
  // lies within 4123456789.
  expect(await names(clientCardsOf(place)().ilike('words', '%ACCOUNTS@%'))).toEqual(['Everywhere'])
  expect(await names(clientCardsOf(place)().ilike('words', '%2345%'))).toEqual(['Here'])
})

// The sum to be found everywhere is 800 invoiced less 300 paid less 100 credited, so 400. The
// cancelled invoice of 50 counts nowhere. Turnover leaves the payment out: 800 - 100 = 700.
it('says one sum wherever a client’s debt stands, and none to who may not see it', async () => {
  const { tenant, place } = await openCompany()
  const book_id = await openBook(backend.context.db, tenant.id)
  const customer_id = await insert('fin_customers', { tenant_id: tenant.id, name: 'School' })
  const invoice = (invoice_number: string, total_amount: number, more = {}) =>
    insert('sales_invoices', {
      book_id,
      customer_id,
      invoice_number,
      total_amount,
      invoice_date: today,
      ...more,
    })
  // He paid on the day on which he bought, and the payment was written first.
  await insert('payments_received', { book_id, customer_id, amount: 300, payment_date: today, method: 'EFT' })
  await invoice('INV-1', 800)
  await invoice('INV-2', 50, { status: 'cancelled', voided_at: new Date() })
  const credit = {
    credit_date: addDays(today, -1),
    amount: 100,
    status: 'posted',
    credit_note_number: 'CRN-1',
  }
  await insert('credit_notes', { book_id, customer_id, ...credit })

  // The activity is listed newest first, while its balance runs from the oldest: -100 after the
  // credit note, 700 after the invoice, 400 after the payment. Invoice and payment share a day,
  // and the invoice counts first although the payment was inserted before it.
  const { data: rows } = await clientCardsOf(place)().throwOnError()
  expect(rows).toMatchObject([{ balance: 400 }])
  expect(await readClient(customer_id)).toMatchObject({ balance: 400, turnover: 700 })
  const activity = await activityOf(customer_id).queryFn()
  expect(activity.map(({ reference, amount, balance }) => [reference, amount, balance])).toEqual([
    ['EFT', -300, 400],
    ['INV-1', 800, 700],
    ['CRN-1', -100, -100],
  ])
  const admin = core.backendClient as Client
  const statement = await generateStatement(tenant.id, customer_id, today)
  const { data } = await admin.from('client_statements').select().eq('id', statement).single()
  expect(data).toMatchObject({ closing_balance: 400 })

  // A branch user still reads the card, with null in place of the sums, but the activity fails as
  // a whole.
  core.backendClient = await clientFor(backend, tenant.people.branch_user)
  expect(await readClient(customer_id)).toMatchObject({ name: 'School', balance: null, turnover: null })
  await expect(activityOf(customer_id).queryFn()).rejects.toThrow('no right')
})

// The client has an expired ID number that does not print and a VAT number that does, so a count
// of 2 means full sight and 1 means the printing one alone.
it('shows papers to who has the right itself, and to others only what prints', async () => {
  const { tenant } = await openCompany()
  const { id: tenant_id, branchId: branch_id, people } = tenant
  const client = await insert('fin_customers', { tenant_id, name: 'Hunter' })
  const paper = (identifier_type: string, more: object) =>
    insert('party_identifiers', {
      ...{ tenant_id, party_type: 'client', party_id: client, identifier_value: '1' },
      ...{ identifier_type, ...more },
    })
  await paper('sa_id_number', { expires_at: addDays(today, -1) })
  await paper('vat_number', { print_on_documents: true })
  // Reads papers and card as the given person. A null means that the card is seen without its
  // licences; undefined means that no card came back. With one client in the company, maybeSingle
  // has at most one row to return.
  const seenBy = async (person: { id: string }) => {
    const caller = await clientFor(backend, person)
    const { data } = await caller.from('party_identifiers').select('identifier_type').throwOnError()
    const { data: card } = await caller.from('client_cards').select('licences').maybeSingle().throwOnError()
    return [data.length, card?.licences]
  }
  const hr = await newPerson(backend, 'hr_manager', { tenantId: tenant_id })
  expect(await seenBy(people.customer_admin)).toEqual([2, 'expired'])
  expect(await seenBy(hr)).toEqual([1, null])
  expect(await seenBy(people.branch_manager)).toEqual([1, null])
  const user_id = people.branch_manager.id
  // The same manager goes from one paper to two by this row alone, which ties the sight of papers
  // to the permission and not to his role.
  await insert('user_permissions', {
    user_id,
    permission: 'manage_customers',
    customer_id: tenant_id,
    branch_id,
  })
  expect(await seenBy(people.branch_manager)).toEqual([2, 'expired'])
  expect(await seenBy((await newTenant(backend)).people.customer_admin)).toEqual([0, undefined])

  // An empty list, and not null, shows that the delete raised no error and yet removed no row.
  const admin = await clientFor(backend, people.customer_admin)
  const { data: deleted } = await admin.from('fin_customers').delete().eq('id', client).select()
  expect(deleted).toEqual([])
})

// Tries both edges: yesterday is expired, today and day 90 are expiring, day 91 is valid. The
// second paper, good for 400 days, must not hide the one that runs out sooner.
it('finds whose papers run out, on the days on which their page says so', async () => {
  const { tenant, place } = await openCompany()
  for (const days of [-1, 0, 90, 91]) {
    const expires_at = addDays(today, days)
    // The client is named after the expiry date, so sorting by name sorts by date, and the last
    // check can feed the name to expiryOf to compare the frontend's verdict with the backend's.
    const party_id = await insert('fin_customers', { tenant_id: tenant.id, name: expires_at })
    const paper = { tenant_id: tenant.id, party_type: 'client', party_id, identifier_type: 'passport' }
    await insert('party_identifiers', { ...paper, identifier_value: '1', expires_at })
    await insert('party_identifiers', { ...paper, identifier_value: '2', expires_at: addDays(today, 400) })
  }
  const { data } = await clientCardsOf(place)().order('name').throwOnError()
  expect(data.map(({ licences }) => licences)).toEqual(['expired', 'expiring', 'expiring', 'valid'])
  expect(data.map(({ name }) => expiryOf(name))).toEqual(data.map(({ licences }) => licences))
})
