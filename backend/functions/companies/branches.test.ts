/*
 * Exercises the life of a branch against a running test backend: opening, switching off and on,
 * online ordering and deletion. One backend serves every test here, while a new company with its
 * owner is made before each test, so codes and names may recur from test to test. Requests go
 * through clients with a role, and the outcome is then read straight from the database with
 * `rows`. Much of it repeats a request on purpose, as a caller does whose answer was lost, and
 * expects the same state as after one.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { RESTAURANT } from '../../seed/company'
import {
  type Backend,
  type Client,
  clientFor,
  newPerson,
  newTenant,
  startTestBackend,
  type Tenant,
  trustDevice,
} from '../../testing'
import { asker, newSale, openShop } from '../sync-terminal-data/fixtures'

let backend: Backend
let tenant: Tenant
let owner: Client
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
// Runs before each test, so `tenant` and `owner` have to be read inside a test or in a helper
// called from one. Read while the file is being collected, they would still be undefined.
beforeEach(async () => {
  tenant = await newTenant(backend)
  owner = await clientFor(backend, tenant.people.customer_admin)
})

/**
 * Queries the database without any client, both to arrange a state and to look at the result, so
 * what it finds does not depend on the rights of the person under test.
 */
const rows = async <Row>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

/**
 * Throws only when the invocation itself fails. A refusal comes back as ordinary data with an
 * `error` text, which is why the tests below read `.error` from the reply instead of catching.
 */
async function call(client: Client, name: string, body: object): Promise<Record<string, unknown>> {
  const { data, error } = await client.functions.invoke(name, { body })
  if (error) throw error
  return data
}

/**
 * Makes another person at each call, tied to the tenant's own branch, so a test that needs the
 * same franchisee twice has to keep the client.
 */
const franchiseeOf = async ({ id, branchId }: Tenant) =>
  clientFor(backend, await newPerson(backend, 'franchisee_admin', { tenantId: id, branchId }))

describe('a new branch', () => {
  // Each call gives a new id, so calling it twice means two branches, and spreading one result
  // twice means one branch asked for again. The values cover what a dialog sends for nothing:
  // 'corporate' and the empty region become null, the empty email is stored as null and the name
  // is trimmed.
  const newBranch = (more: object = {}) => ({
    id: randomUUID(),
    customerId: tenant.id,
    name: ' Airport ',
    code: 'AIR',
    franchiseeId: 'corporate',
    regionId: '',
    contactEmail: '',
    ...more,
  })

  it('has all that a sale and its day end need, and is there once however often the answer is lost', async () => {
    const branch = newBranch()
    // Both rounds send the same id, so the second meets the existing row and corrects its name
    // instead of adding a branch.
    for (const name of ['Airport', 'Airport T2']) {
      expect(await call(owner, 'create-branch', { ...branch, name })).toMatchObject({ success: true })
    }
    // A further branch of the same company, with its own id and code. The count of books below
    // must stay at 1, so it shares the company's book.
    await call(owner, 'create-branch', newBranch({ code: 'SEA' }))
    const [made] = await rows(
      `select name, contact_email, is_vat_registered,
         (select count(*)::int from terminals where branch_id = b.id) as terminals,
         (select count(*)::int from branch_payment_methods where branch_id = b.id) as ways_to_pay,
         (select count(*)::int from accounts where book_id = b.book_id and account_code = '1010') as cash,
         (select count(*)::int from accounting_books where customer_id = b.customer_id) as books
       from branches b where id = $1`,
      branch.id,
    )
    // Two presses leave one till, and one account 1010 although three requests used the book.
    // `is_vat_registered` is null rather than false, because nothing was said about it and the
    // company's own then holds.
    expect(made).toEqual({
      name: 'Airport T2',
      contact_email: null,
      is_vat_registered: null,
      terminals: 1,
      ways_to_pay: 6,
      cash: 1,
      books: 1,
    })
  })

  it('sells with its first till, and its sale is in the books', async () => {
    const shop = await openShop(backend)
    // The shop comes with its own company, so the `owner` of the outer tenant would have no right
    // to add a branch here.
    const boss = await clientFor(backend, shop.tenant.people.customer_admin)
    const branch = newBranch({ customerId: shop.tenant.id })
    await call(boss, 'create-branch', branch)
    const [till] = await rows<{ id: string }>('select id from terminals where branch_id = $1', branch.id)
    // Keeps the shop's company but moves the place of sale to the new branch and its till. The
    // device, the request and the sale all have to name the same pair.
    const there = { ...shop.tenant, branchId: branch.id, terminalId: till!.id }
    // The client is made without a person: the till shows who it is through `terminalAuth` alone.
    const ask = asker(await clientFor(backend), { terminalAuth: await trustDevice(backend, there) })
    expect(await ask('sync_sale', { item: newSale({ ...shop, tenant: there }) })).toMatchObject({ ok: true })
    expect(await rows('select is_posted from journal_entries where branch_id = $1', branch.id)).toEqual([
      { is_posted: true },
    ])
  })

  it('is refused with words that help', async () => {
    const neighbour = await newTenant(backend)
    const [region] = await rows<{ id: string }>(
      `insert into regions (customer_id, name) values ($1, 'Cape') returning id`,
      neighbour.id,
    )
    // Takes the code AIR, without which the first case would simply succeed.
    await call(owner, 'create-branch', newBranch())
    // The order of checks in create-branch decides which words come back. The manager and the
    // franchisee also send the taken code AIR, yet hear about their rights, since those are looked
    // at first. The case with the neighbour's branch id needs a free code, OWN, to get as far as
    // the insert, where the conflicting row of another company is left alone and nothing is
    // returned.
    const cases: [string, Client, object][] = [
      ['has the code AIR already', owner, {}],
      ['VAT number required', owner, { code: 'VAT', isVatRegistered: true }],
      ['region belongs to another company', owner, { code: 'REG', regionId: region!.id }],
      ['no right to add branches', owner, { customerId: neighbour.id }],
      ['belongs to another company', owner, { code: 'OWN', id: neighbour.branchId }],
      ['no right to add branches', await clientFor(backend, tenant.people.branch_manager), {}],
      ['no right to add branches', await franchiseeOf(tenant), {}],
    ]
    for (const [reason, client, more] of cases) {
      expect((await call(client, 'create-branch', newBranch(more))).error).toContain(reason)
    }
  })
})

describe('a branch that is switched off', () => {
  it('comes back with what was on before, and with the orders of its guests', async () => {
    const { branchId } = tenant
    // Till D is off from the start. It must neither be counted nor be switched on later, so four
    // tills give a count of 3.
    await rows(
      `insert into terminals (branch_id, terminal_code, is_active)
       values ($1, 'B', true), ($1, 'C', true), ($1, 'D', false)`,
      branchId,
    )
    await rows(
      `insert into pos_tables (branch_id, table_number, status)
       values ($1, '1', 'available'), ($1, '2', 'ordered'), ($1, '3', 'closed'), ($1, '4', 'available')`,
      branchId,
    )
    // Both lists are sorted by code or number, so positions can be compared before and after:
    // tables 1 to 4 stand in that order.
    const state = () =>
      rows(
        `select array(select is_active from terminals where branch_id = $1 order by terminal_code) as terminals,
           array(select status from pos_tables where branch_id = $1 order by table_number) as tables`,
        branchId,
      )
    // Remembered rather than written out, because the tenant's first till has a code chosen
    // elsewhere and its place in the sorted list is not known here.
    const wasActive = ((await state()) as { terminals: boolean[] }[])[0]!.terminals
    const { data: off } = await owner.rpc('deactivate_branch', { p_branch_id: branchId })
    expect(off).toMatchObject({ terminals_deactivated: 3, products_hidden: 0 })
    // The answer was lost.
    expect((await owner.rpc('deactivate_branch', { p_branch_id: branchId })).data).toEqual(off)
    // Only available tables are closed. Table 2 keeps its order, and table 3 was closed already,
    // which reactivation has to tell apart from tables 1 and 4.
    expect(await state()).toEqual([
      { terminals: [false, false, false, false], tables: ['closed', 'ordered', 'closed', 'closed'] },
    ])
    // A till that had no line brings what was ordered there before.
    const order = `insert into sales (branch_id, table_id, payment_status, payment_method, order_number)
      select branch_id, id, 'pending', 'pending', 'late' from pos_tables where branch_id = $1 and table_number = '4'`
    await rows(order, branchId)
    await rows(
      `update pos_tables set status = 'ordered' where branch_id = $1 and table_number = '4'`,
      branchId,
    )
    // Table 1 becomes available again and table 3 stays closed as it was. Table 4 was available
    // before, but keeps the 'ordered' it got in the meantime: bringing back the old status blindly
    // would hide the guests' late order.
    const { data: on } = await owner.rpc('reactivate_branch', { p_branch_id: branchId })
    expect(on).toMatchObject({ terminals_reactivated: 3 })
    expect(await state()).toEqual([
      { terminals: wasActive, tables: ['available', 'ordered', 'closed', 'ordered'] },
    ])
  })

  it('is so by its franchisee too, under a menu that head office has locked, and by nobody below', async () => {
    await rows(`update customers set menu_control_level = 'franchisor' where id = $1`, tenant.id)
    await rows(
      `with product as (insert into products (customer_id, name, sku) values ($1, 'Pie', 'PIE') returning id)
       insert into branch_products (branch_id, product_id) select $2, id from product`,
      tenant.id,
      tenant.branchId,
    )
    const switchOff = async (client: Client) =>
      client.rpc('deactivate_branch', { p_branch_id: tenant.branchId })
    const manager = await clientFor(backend, tenant.people.branch_manager)
    // The refusal has to leave the product as it is, or the franchisee's count of 1 at the end
    // would not come out.
    expect((await switchOff(manager)).error?.message).toContain('no right to deactivate')
    const franchisee = await franchiseeOf(tenant)
    // Shows that the lock really binds this person when writing directly. Only then does the
    // hidden product below prove that switching off gets past it.
    const { error } = await franchisee
      .from('branch_products')
      .update({ is_available: false })
      .eq('branch_id', tenant.branchId)
    expect(error?.message).toContain('Menu locked')
    expect((await switchOff(franchisee)).data).toMatchObject({ products_hidden: 1 })
  })
})

describe('online ordering', () => {
  const settings = {
    is_enabled: true,
    prep_time_minutes: 20,
    cutoff_minutes: 15,
    slot_interval_minutes: 15,
    default_max_orders_per_slot: 5,
  }
  const day = {
    day_of_week: 1,
    is_closed: false,
    opens_at: '08:00',
    closes_at: '17:00',
    first_online: '09:00',
    last_online: '16:00',
    online_enabled: true,
    max_orders: null,
  }
  const block = { day_of_week: 1, starts_at: '13:00', ends_at: '14:00', label: null }
  // Sends one open and one closed day, the closed one with an empty opening time. `more` alters
  // the settings only, so hours and blocks are the same in each call.
  const save = (client: Client, more: object = {}) =>
    client.rpc('save_branch_online_ordering', {
      p_branch_id: tenant.branchId,
      p_settings: { ...settings, ...more },
      p_hours: [day, { ...day, day_of_week: 0, is_closed: true, opens_at: '' }],
      p_blocks: [block],
    })

  it('is saved whole or not at all, by whoever may manage the branch', async () => {
    expect((await save(owner)).error).toBeNull()
    expect((await save(owner, { prep_time_minutes: 30 })).error).toBeNull()
    // The interval of 4 is refused, and the 40 minutes sent with it must not stick: the row still
    // says 30 from the save before.
    expect((await save(owner, { prep_time_minutes: 40, slot_interval_minutes: 4 })).error).not.toBeNull()
    const manager = await clientFor(backend, tenant.people.branch_manager)
    expect((await save(manager)).error?.message).toContain('do not have permission')
    const [stored] = await rows(
      `select prep_time_minutes,
         array(select opens_at::text from branch_trading_hours where branch_id = $1 order by day_of_week) as opens,
         (select count(*)::int from branch_collection_time_slots where branch_id = $1) as windows,
         (select count(*)::int from branch_collection_blocked_ranges where branch_id = $1) as blocks
       from branch_online_order_settings where branch_id = $1`,
      tenant.branchId,
    )
    // Day 0 sorts first and its empty time is stored as null. Ordering from 09:00 to 16:00 without
    // the block from 13:00 to 14:00 leaves two windows, 09:00 to 13:00 and 14:00 to 16:00. Two
    // saves went through, so the counts also show that the second replaced the first.
    expect(stored).toEqual({ prep_time_minutes: 30, opens: [null, '08:00:00'], windows: 2, blocks: 1 })
  })
})

describe('a branch that is deleted', () => {
  /** As the page does it. */
  async function deleteWhole(client: Client, branch_id: string) {
    // The limit turns a deletion that makes no progress into a failed test with a message, instead
    // of a loop without end. A refusal ends it at once and is handed back for the test to read.
    for (let portion = 0; portion < 1000; portion++) {
      const reply = await call(client, 'delete-branch', { branch_id })
      if (reply.done || reply.error) return reply
    }
    throw new Error('It never ends')
  }
  // Removes the assignments, not the people. That is enough for delete-branch, which refuses while
  // somebody has no assignment but to this branch.
  const dismissAllOf = (branchId: string) =>
    rows('delete from user_assignments where branch_id = $1', branchId)

  it('takes years of trade with it, and leaves journals, invoices and the other branches', async () => {
    // Picks an administrator whose assignment names no branch, so that `dismissAllOf` doesn't take
    // away the right needed for the deletion itself.
    const [{ id: admin } = { id: '' }] = await rows<{ id: string }>(
      `select a.user_id as id from user_assignments a join user_roles using (user_id)
       where role = 'customer_admin' and a.customer_id = $1 and branch_id is null`,
      RESTAURANT.tenantId,
    )
    const client = await clientFor(backend, { id: admin })
    // Gives the branch an invoice of its own, so that the count of invoices would drop if deletion
    // took them along.
    await rows(
      'insert into sales_invoices (book_id, branch_id) values ($1, $2)',
      RESTAURANT.bookId,
      RESTAURANT.id,
    )
    const kept = () =>
      rows(
        `select (select count(*) from journal_entries) as journals, (select count(*) from sales_invoices) as invoices,
           (select count(*) from sales where branch_id <> $1) as others`,
        RESTAURANT.id,
      )
    const before = await kept()
    expect((await deleteWhole(client, RESTAURANT.id)).error).toContain('only here')
    // People are checked before anything is written, so a refused deletion leaves the branch open
    // for trade.
    expect(await rows('select is_active from branches where id = $1', RESTAURANT.id)).toEqual([
      { is_active: true },
    ])
    await dismissAllOf(RESTAURANT.id)
    expect(await deleteWhole(client, RESTAURANT.id)).toMatchObject({ ok: true, salesLeft: 0 })
    expect(await rows('select from branches where id = $1', RESTAURANT.id)).toEqual([])
    expect(await kept()).toEqual(before)
    // The last answer was lost.
    expect(await deleteWhole(client, RESTAURANT.id)).toMatchObject({ ok: true, done: true })
  })

  it('can’t come back half', async () => {
    // The same state that the first portion of delete-branch leaves behind. Neither the function
    // nor a plain update of the row may lead out of it.
    await rows(`update branches set is_active = false, deleting_since = now() where id = $1`, tenant.branchId)
    const { error } = await owner.rpc('reactivate_branch', { p_branch_id: tenant.branchId })
    expect(error?.message).toContain('being deleted')
    expect(
      (await owner.from('branches').update({ is_active: true }).eq('id', tenant.branchId)).error,
    ).not.toBeNull()
  })

  it('is no franchisee’s to delete, and stays where it has a firearms register', async () => {
    await dismissAllOf(tenant.branchId)
    const { error } = await call(await franchiseeOf(tenant), 'delete-branch', { branch_id: tenant.branchId })
    expect(error).toContain('no right to delete')
    await dismissAllOf(tenant.branchId)
    await rows(
      `insert into fc_cfr_returns (branch_id, tenant_id, return_type, period_start, period_end)
       values ($1, $2, 'saps_350a', '2026-01-05', '2026-01-11')`,
      tenant.branchId,
      tenant.id,
    )
    // Registers are looked for before people, so this answer comes whether or not somebody still
    // works there.
    expect((await deleteWhole(owner, tenant.branchId)).error).toContain('firearms register')
  })
})
