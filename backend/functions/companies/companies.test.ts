/*
 * Exercises the making and deleting of whole companies as an operator, against one test backend
 * shared by all tests. There is no fresh company before each test: tests that need one make it
 * under a random id, and the large deletion uses the seeded demonstration company. Creation is
 * tried with and without the answers of a wizard, twice at the same moment and again with
 * corrections, and must end as one company each time. Deletion goes portion by portion until done,
 * and is checked as much by what stays as by what goes.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { DEMO_TENANT_ID } from '../../seed/company'
import { TRAINING_TENANT_ID } from '../../seed/demonstration/training'
import {
  type Backend,
  type Client,
  clientFor,
  messagesTo,
  newPerson,
  newTenant,
  startTestBackend,
} from '../../testing'

let backend: Backend
let operator: Client
// The operator needs the running backend, so the order matters. 'global_admin' is one of the two
// roles that create-customer lets in.
beforeAll(async () => {
  backend = await startTestBackend()
  operator = await clientFor(backend, await newPerson(backend, 'global_admin'))
})
afterAll(() => backend.close())

const rows = async <Row>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

/**
 * For replies expected to arrive as data. Tests of rejected input invoke the function themselves,
 * because this helper would throw before the words could be read.
 */
async function call(client: Client, name: string, body: object): Promise<Record<string, unknown>> {
  const { data, error } = await client.functions.invoke(name, { body })
  if (error) throw error
  return data
}

describe('a new company', () => {
  // A VAT number without registration is allowed and stored; only registration without a number is
  // refused. The complaint address may be empty, the contact address may not.
  const newCompany = (more: object = {}) => ({
    id: randomUUID(),
    name: ' Karoo Deli ',
    contactEmail: 'hello@karoo.example',
    contactPhone: '',
    complaintContactEmail: '',
    vatNumber: '4123456789',
    isVatRegistered: false,
    ...more,
  })

  it('can sell at once, and is there once however often the answer is lost', async () => {
    const company = newCompany()
    // Both requests carry one id and run side by side, so whichever comes second has to find the
    // row of the first and update it. The third then corrects the name.
    await Promise.all([1, 2].map(() => call(operator, 'create-customer', company)))
    await call(operator, 'create-customer', { ...company, name: 'Karoo Deli & Bar' })
    // The join gives a row for each branch, so a single row also proves that three requests opened
    // one branch. Its usual name appears because no wizard answers were sent.
    expect(
      await rows(
        `select c.name, c.contact_phone, c.vat_number, c.is_active, c.business_type, b.name as branch,
           (select count(*)::int from terminals where branch_id = b.id) as terminals,
           (select count(*)::int from branch_payment_methods where branch_id = b.id) as ways_to_pay,
           (select count(*)::int from accounts where book_id = b.book_id and account_code = '1010') as cash
         from customers c join branches b on b.customer_id = c.id where c.id = $1`,
        company.id,
      ),
    ).toEqual([
      {
        name: 'Karoo Deli & Bar',
        contact_phone: null,
        vat_number: '4123456789',
        is_active: true,
        business_type: 'restaurant',
        branch: 'Main Branch',
        terminals: 1,
        ways_to_pay: 6,
        cash: 1,
      },
    ])
  })

  // The administrator gets a random id and address at each call, so mail and profiles of one test
  // can't be taken for those of another. `more` replaces whole answers: a changed `admin` has to
  // be given complete.
  const setUp = (more: object = {}) => ({
    primaryColour: '25 95% 53%',
    receiptHeader: 'Welkom!',
    store: { name: 'Long Street', code: 'KAR001', address: '1 Long St', stockManagement: 'client_managed' },
    admin: { id: randomUUID(), email: `${randomUUID()}@karoo.example`, fullName: 'Naledi Khumalo' },
    currency: 'ZAR',
    ...more,
  })
  // Reads a company with its first found branch, or undefined where there is none. The book is
  // joined loosely, so a company without one is still found. Lists are null when no row exists,
  // which differs from `[null]`: one row whose text is empty.
  const companyOf = async (id: string) => {
    const [found] = await rows<Record<string, unknown>>(
      `select c.name, b.name as store, b.code, b.stock_management_type as stock, book.name as book, book.currency,
         (select count(*)::int from accounts where book_id = book.id and account_code = '1010') as cash,
         (select array_agg(primary_hsl) from tenant_themes where tenant_id = c.id) as colours,
         (select array_agg(header_text) from receipt_templates where customer_id = c.id) as headers,
         (select array_agg(email) from profiles where customer_id = c.id) as people,
         (select array_agg(terminal_code) from terminals where branch_id = b.id) as tills,
         (select count(*)::int from branch_payment_methods where branch_id = b.id) as ways_to_pay,
         (select count(*)::int from tenant_subscriptions where tenant_id = c.id) as plans,
         (select count(*)::int from integration_events where tenant_id = c.id and event_type = 'lead_sync_paid_signup') as leads
       from customers c join branches b on b.customer_id = c.id left join accounting_books book on book.id = b.book_id
       where c.id = $1`,
      id,
    )
    return found
  }

  it('gets all that its wizard asks for, once, and what was corrected after a lost answer', async () => {
    const answers = setUp()
    const company = newCompany({ isVatRegistered: true, setUp: answers })
    // Two equal requests at once must not give two tills, two receipt templates or two events for
    // the lead, which the counts and lists in `made` would show.
    await Promise.all([1, 2].map(() => call(operator, 'create-customer', company)))
    const made = {
      name: 'Karoo Deli',
      store: 'Long Street',
      code: 'KAR001',
      stock: 'client_managed',
      book: 'Karoo Deli Ledger',
      currency: 'ZAR',
      cash: 1,
      colours: ['25 95% 53%'],
      headers: ['Welkom!'],
      people: [answers.admin.email],
      tills: ['KAR001-T1'],
      ways_to_pay: 6,
      plans: 0,
      leads: 1,
    }
    expect(await companyOf(company.id)).toEqual(made)
    const invitations = await messagesTo(backend, answers.admin.email)
    // Comparing with a list of one element checks two things: that a single message was sent, and
    // that it holds the invitation.
    expect(invitations.map(({ body }) => body.includes('accept-invite'))).toEqual([true])

    // The first mail went to a stranger.
    const email = `${randomUUID()}@karoo.example`
    const store = { ...answers.store, code: 'KAR002' }
    // The administrator keeps the id and changes only the address, so this is the same person
    // corrected and not a second one.
    const corrected = { ...answers, store, admin: { ...answers.admin, email }, receiptHeader: '' }
    await call(operator, 'create-customer', { ...company, setUp: corrected })
    // What isn't listed here stays as it was made: the till is still KAR001-T1 although the
    // store's code is now KAR002, and the lead is not reported again.
    expect(await companyOf(company.id)).toEqual({ ...made, code: 'KAR002', headers: [null], people: [email] })
    // The mistaken address must not keep an account, or the stranger who got the first mail could
    // still have a way in.
    expect(await rows('select from auth.users where email = $1', answers.admin.email)).toEqual([])
  })

  it('does without a book and an administrator where the wizard was told so', async () => {
    const nobody = { id: randomUUID(), email: '', fullName: '' }
    // An empty address stands for no administrator and a null currency for no book. The ways to
    // pay don't depend on either and must still number 6.
    const company = newCompany({ setUp: setUp({ admin: nobody, currency: null, receiptHeader: '' }) })
    await call(operator, 'create-customer', company)
    expect(await companyOf(company.id)).toMatchObject({
      book: null,
      people: null,
      headers: [null],
      ways_to_pay: 6,
    })
  })

  it('is not made at all where one answer of its wizard is refused', async () => {
    // An address that a person of another company already has, which makes the first case below
    // fail.
    const elsewhere = (await newTenant(backend)).people.customer_admin
    const [{ email }] = (await rows<{ email: string }>(
      'select email from profiles where id = $1',
      elsewhere.id,
    )) as [{ email: string }]
    const cases: [string, object][] = [
      ['already exists in the system', { admin: { id: randomUUID(), email, fullName: '' } }],
      ['three capital letters', { currency: 'Rand' }],
    ]
    for (const [reason, answer] of cases) {
      const company = newCompany({ setUp: setUp(answer) })
      const { data, error } = await operator.functions.invoke('create-customer', { body: company })
      // A refusal arrives as data, while input that its schema rejects arrives as an error with
      // the reply in its context. Reading whichever is there lets one line check both.
      expect(JSON.stringify(data ?? (await error.context.json()))).toContain(reason)
      // create-customer writes the company before it turns to the wizard's answers, so a refusal
      // there has to undo that row as well.
      expect(await companyOf(company.id)).toBeUndefined()
    }
  })

  it('is refused with words that help', async () => {
    // The name of two spaces is trimmed to nothing before its length is checked, so it counts as
    // missing.
    const cases: [string, object][] = [
      ['Customer name is required', { name: '  ' }],
      ['Invalid email', { contactEmail: '' }],
      ['VAT number is required', { isVatRegistered: true, vatNumber: '' }],
    ]
    for (const [reason, more] of cases) {
      const { data, error } = await operator.functions.invoke('create-customer', { body: newCompany(more) })
      expect(JSON.stringify(data ?? (await error.context.json()))).toContain(reason)
    }
  })
})

describe('a company that is deleted', () => {
  /** As the page does it. */
  async function deleteWhole(customer_id: string) {
    // Bounded, so that a deletion that never reports `done` fails with a message. An `error` also
    // ends the loop, since asking again would give the same refusal.
    for (let portion = 0; portion < 1000; portion++) {
      const reply = await call(operator, 'delete-customer', { customer_id })
      if (reply.done || reply.error) return reply
    }
    throw new Error('It never ends')
  }

  it('takes all that it had with it, and nothing of anybody else', async () => {
    // Sales and products are counted without the demonstration and the training company, people
    // and accounts without the demonstration company alone. `is distinct from` also counts
    // profiles that belong to no company, which a plain comparison would drop.
    const others = () =>
      rows(
        `select (select count(*) from sales join branches on branches.id = branch_id where customer_id <> all ($2)) as sales,
           (select count(*) from products where customer_id <> all ($2)) as products,
           (select count(*) from profiles where customer_id is distinct from $1) as people,
           (select count(*) from auth.users) - (
             select count(*) from auth.users join profiles using (id) where customer_id = $1) as accounts`,
        DEMO_TENANT_ID,
        [DEMO_TENANT_ID, TRAINING_TENANT_ID],
      )
    // The last administrator who has signed in can't leave before the company.
    await rows('update auth.users set last_sign_in_at = now()')
    // Counted right before the deletion, so that any difference afterwards comes from it.
    const before = await others()
    expect(await deleteWhole(DEMO_TENANT_ID)).toMatchObject({
      done: true,
      verification: { is_clean: true, remaining_records: {} },
    })
    expect(await others()).toEqual(before)
    expect(await rows('select from customers where id = $1', DEMO_TENANT_ID)).toEqual([])
    // Who did it is still known, and nobody's name beside it.
    expect(
      await rows(
        `select action_type from audit_logs where customer_id is null and action_type like 'admin_%'`,
      ),
    ).toEqual([{ action_type: 'admin_customer_deleted' }])
    // The last answer was lost.
    expect(await deleteWhole(DEMO_TENANT_ID)).toMatchObject({ done: true })
  })

  it('leaves those who also work elsewhere, and is not begun where a firearms register has to be kept', async () => {
    const [company, dealer] = [await newTenant(backend), await newTenant(backend)]
    const { id: helper } = company.people.customer_admin
    // Only the operator may have somebody work for two companies.
    await rows('alter table user_assignments disable trigger keep_to_one_company')
    // Gives the first company's administrator a second place of work at the dealer. The trigger is
    // off for this one insert only and comes back at once, so the deletions below run under the
    // usual rules.
    await rows('insert into user_assignments (user_id, customer_id) values ($1, $2)', helper, dealer.id)
    await rows('alter table user_assignments enable trigger keep_to_one_company')
    expect(await deleteWhole(company.id)).toMatchObject({ done: true })
    // Of all the people of the deleted company only the helper still has a profile, because of the
    // assignment at the dealer.
    expect(
      await rows(
        'select id from profiles where id = any ($1::uuid[])',
        Object.values(company.people).map(({ id }) => id),
      ),
    ).toEqual([{ id: helper }])

    await rows(
      `insert into fc_cfr_returns (branch_id, tenant_id, return_type, period_start, period_end)
       values ($1, $2, 'saps_350a', '2026-01-05', '2026-01-11')`,
      dealer.branchId,
      dealer.id,
    )
    expect((await deleteWhole(dealer.id)).error).toContain('firearms register')
    // The refusal comes before anything is switched off, so the dealer can go on trading.
    expect(await rows('select is_active from customers where id = $1', dealer.id)).toEqual([
      { is_active: true },
    ])
  })
})
