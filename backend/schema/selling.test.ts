/*
 * Tests what the database does by itself when rows are written: numbering, cascades, filled-in
 * columns, refusals and views. One embedded database gets platform.sql and then the schema, and is
 * shared by all the tests. Rows stay from one test to the next, so tests that need a shop open a
 * new one through openBranch. Many checks insert a row and look at what comes back, because
 * triggers may have changed it on the way.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import type { Database } from '../db/database'
import { openEmbedded } from '../db/embedded'
import { loadSchema } from './load'

let db: Database

beforeAll(async () => {
  db = await openEmbedded()
  await db.exec(readFileSync(join(import.meta.dirname, '../platform/platform.sql'), 'utf8'))
  await loadSchema(db)
})
afterAll(() => db.close())

interface Stored {
  id: string
  [column: string]: unknown
}

/**
 * Answers the first row. The exclamation mark only quiets the compiler: when a query returns no
 * rows the result is undefined, and the test of removed day ends relies on that.
 */
async function row<Row = Stored>(text: string, params: unknown[] = []): Promise<Row> {
  return (await db.query<Row>(text, params)).rows[0]!
}

/** Inserts a row and answers all of it, with what defaults and triggers made of it. */
async function insert(table: string, values: Record<string, unknown>): Promise<Stored> {
  // Names, places and values all follow the key order of one object, so { a: 1, b: 2 } becomes
  // (a,b) values ($1,$2) with 1 and 2. The arrays are joined by commas when put into the text.
  // Table and column names go in unquoted and must come from the test itself; the values travel as
  // parameters.
  const names = Object.keys(values)
  const places = names.map((_, index) => `$${index + 1}`)
  return row(`insert into ${table} (${names}) values (${places}) returning *`, Object.values(values))
}

/**
 * Order counters are kept by branch code and outlive a test, so every branch needs a code of its
 * own: KD1, KD2 and so on. A reused code would go on counting where the earlier test stopped.
 */
let codes = 0
async function openBranch() {
  const tenant = await insert('customers', { name: 'Karoo Deli' })
  const branch = await insert('branches', {
    customer_id: tenant.id,
    name: 'Main',
    code: `KD${++codes}`,
  })
  // Nothing here inserts a terminal. The schema makes one when the branch is inserted, and the
  // last test in this file checks it.
  const terminal = await row('select * from terminals where branch_id = $1', [branch.id])
  return { tenant, branch, terminal }
}

describe('numbers', () => {
  it('counts orders by branch code and trading day', async () => {
    const { branch } = await openBranch()
    const next = () => row<{ n: string }>('select generate_order_number($1) as n', [branch.code])
    // For order numbers the day turns at 05:00 South African time. At 02:30 UTC it is 04:30 there,
    // and five hours less gives 23:30, so the order still counts for the day before. The
    // trading_date of a sale turns at midnight instead, as a later test shows.
    const { today } = await row<{ today: string }>(
      `select to_char((now() at time zone 'UTC') + interval '2 hours' - interval '5 hours', 'YYYYMMDD') as today`,
    )
    expect((await next()).n).toBe(`${branch.code}-${today}-0001`)
    expect((await next()).n).toBe(`${branch.code}-${today}-0002`)

    // A given date has a count of its own: it starts at 0001 although today's already stands at 2.
    const past = await row(`select generate_order_number_for_date($1, '2026-11-30') as n`, [branch.code])
    expect(past.n).toBe(`HSD-${branch.code}-20261130-0001`)

    // A busy day must not fall back to a number it has used.
    await db.query('update internal.number_counters set last_number = 9999 where name like $1', [
      `order ${branch.code} %`,
    ])
    // The number is padded to four digits but not cut to them, so 9999 + 1 gives five.
    expect((await next()).n).toBe(`${branch.code}-${today}-10000`)
    // An unknown branch code gives null, not an error.
    expect((await row(`select generate_order_number('nobody') as n`)).n).toBeNull()
  })

  it('gives no two documents of a company the same number, whatever their branch', async () => {
    const { tenant, branch } = await openBranch()
    const next = (branchId: string | null) =>
      row(`select next_document_number($1, $2, 'quote', 'QUO') as n`, [tenant.id, branchId])
    // The count belongs to the company and the kind of document. A call without a branch therefore
    // goes on to 2 and does not start again at 1.
    expect((await next(branch.id)).n).toBe('QUO-000001')
    expect((await next(null)).n).toBe('QUO-000002')
  })

  it('counts documents for members of the company only', async () => {
    const { tenant } = await openBranch()
    const member = await insert('profiles', { full_name: 'Thandi Nkosi' })
    await insert('user_assignments', { user_id: member.id, customer_id: tenant.id })
    const stranger = await insert('profiles', { full_name: 'Piet Botha' })
    // Both the claims and the role are set for this transaction only, so the call must run inside
    // it as well. Afterwards the connection has its own rights back, which the other tests need
    // for their inserts.
    const nextFor = (userId: string) =>
      db.transaction(async (sql) => {
        await sql.query(`select set_config('request.jwt.claims', $1, true)`, [
          JSON.stringify({ role: 'authenticated', sub: userId }),
        ])
        await sql.exec('set local role authenticated')
        const answer = await sql.query(`select next_document_number($1, null, 'client', 'CL') as n`, [
          tenant.id,
        ])
        return answer.rows[0]
      })
    expect(await nextFor(member.id)).toEqual({ n: 'CL-000001' })
    // 42501 is the PostgreSQL code for insufficient privilege. The stranger is signed in just like
    // the member and lacks nothing but the assignment to this company.
    await expect(nextFor(stranger.id)).rejects.toMatchObject({ code: '42501' })
  })
})

describe('a sale', () => {
  it('takes its rows along when deleted and leaves refunds and voids behind', async () => {
    const { tenant, branch } = await openBranch()
    const sale = await insert('sales', { branch_id: branch.id, total_amount: 90 })
    const line = await insert('sale_items', { sale_id: sale.id, subtotal: 90 })
    // A modifier hangs on the sale line, not on the sale, so it can only go by way of the deleted
    // line.
    await insert('sale_modifiers', { sale_item_id: line.id, name: 'Extra cheese' })
    await insert('order_items', { sale_id: sale.id })
    await insert('order_discounts', { sale_id: sale.id, discount_value: 10 })
    await insert('pos_payments', { sale_id: sale.id, amount: 90 })
    await insert('waiter_tips', { sale_id: sale.id, branch_id: branch.id, tip_amount: 9 })
    const refund = await insert('refunds', { branch_id: branch.id, original_sale_id: sale.id })
    const kept = await insert('voids', { tenant_id: tenant.id, branch_id: branch.id, sale_id: sale.id })

    await db.query('delete from sales where id = $1', [sale.id])
    // Counts cannot be negative, so a sum of 0 proves that all six tables are empty for this sale.
    expect(
      await row(
        `select
          (select count(*) from sale_items where sale_id = $1)
          + (select count(*) from sale_modifiers where sale_item_id = $2)
          + (select count(*) from order_items where sale_id = $1)
          + (select count(*) from order_discounts where sale_id = $1)
          + (select count(*) from pos_payments where sale_id = $1)
          + (select count(*) from waiter_tips where sale_id = $1) as rest`,
        [sale.id, line.id],
      ),
    ).toEqual({ rest: 0 })
    // The refund was inserted without a tenant_id. The schema filled it in, and it must stay when
    // the link to the sale is cleared.
    expect(await row('select original_sale_id, tenant_id from refunds where id = $1', [refund.id])).toEqual({
      original_sale_id: null,
      tenant_id: tenant.id,
    })
    expect((await row('select sale_id from voids where id = $1', [kept.id])).sale_id).toBeNull()
  })

  it('made offline is accepted after its terminal, cashier and product were deleted', async () => {
    const { tenant, branch, terminal } = await openBranch()
    const cashier = await insert('profiles', { full_name: 'Sipho Dlamini' })
    const stock = (name: string) => insert('products', { customer_id: tenant.id, name, sku: name })
    const bread = await stock('Brown bread')
    const milk = await stock('Milk 2 l')
    // The three are deleted before the sale arrives, so it names ids that once existed, as a till
    // does that was offline in the meantime.
    await db.query('delete from terminals where id = $1', [terminal.id])
    await db.query('delete from profiles where id = $1', [cashier.id])
    await db.query('delete from products where id = $1', [milk.id])

    const sale = await insert('sales', {
      branch_id: branch.id,
      terminal_id: terminal.id,
      user_id: cashier.id,
      waiter_id: cashier.id,
      client_sale_id: 'pos_1_late',
    })
    // Ids that no longer exist are turned into null. Left as they were, a foreign key would refuse
    // a sale that has already taken place.
    expect(sale).toMatchObject({ terminal_id: null, user_id: null, waiter_id: null })
    const lines = await Promise.all(
      [bread, milk].map(({ id }) => insert('sale_items', { sale_id: sale.id, product_id: id })),
    )
    // The name is copied from the product if it is still there. For the deleted milk neither id
    // nor name is left, but the line itself is kept.
    expect(lines).toMatchObject([
      { product_id: bread.id, product_name: 'Brown bread' },
      { product_id: null, product_name: null },
    ])
    // The same client_sale_id a second time hits this unique index. The constraint name is checked
    // too, so that a clash on some other key does not pass for it.
    await expect(
      insert('sales', { branch_id: branch.id, client_sale_id: 'pos_1_late' }),
    ).rejects.toMatchObject({ code: '23505', constraint: 'idx_sales_client_sale_id_unique' })
  })

  // The day turns at 22:00 UTC, which is midnight at UTC+2. An effective_trading_date goes before
  // the time of creation.
  it.each([
    ['at the last moment of a day', { created_at: '2026-12-31T21:59:59Z' }, '2026-12-31'],
    ['at midnight in South Africa', { created_at: '2026-12-31T22:00:00Z' }, '2027-01-01'],
    [
      'captured later for a past day',
      { created_at: '2026-12-31T10:00:00Z', effective_trading_date: '2026-12-24' },
      '2026-12-24',
    ],
  ])('%s belongs to its trading day', async (_, values, day) => {
    const { branch } = await openBranch()
    expect(await insert('sales', { branch_id: branch.id, ...values })).toMatchObject({ trading_date: day })
  })

  it('is test data in sandbox mode, with its payments, unless it was made before', async () => {
    const { branch } = await openBranch()
    await db.query('update branches set is_sandbox = true where id = $1', [branch.id])
    // The branch decides over what the row says: false becomes true. Only the sale marked as
    // synced keeps its false, since it may have been made before the branch was switched to
    // sandbox.
    const test = await insert('sales', { branch_id: branch.id, is_sandbox: false })
    const uploaded = await insert('sales', {
      branch_id: branch.id,
      is_sandbox: false,
      offline_sync_status: 'synced',
    })
    expect([test.is_sandbox, uploaded.is_sandbox]).toEqual([true, false])
    expect(await insert('pos_payments', { sale_id: test.id, amount: 1 })).toMatchObject({ is_sandbox: true })
  })
})

describe('a refund voucher', () => {
  it('is lowered once for a redemption that arrives twice, and never below zero', async () => {
    const { tenant, branch } = await openBranch()
    const voucher = await insert('refund_vouchers', {
      tenant_id: tenant.id,
      voucher_code: 'VCH-1',
      original_amount: 100,
      remaining_balance: 100,
    })
    // The caller chooses the id, which is what makes a repeated redemption recognisable: the same
    // id is refused as a duplicate and the balance is not touched again.
    const redeem = (id: string, amount: number) =>
      insert('voucher_redemptions', {
        id,
        tenant_id: tenant.id,
        branch_id: branch.id,
        voucher_id: voucher.id,
        discount_amount: amount,
      })
    const state = () =>
      row('select remaining_balance, status from refund_vouchers where id = $1', [voucher.id])

    const first = '00000000-0000-4000-8000-000000000001'
    // The id is sent as voucher_id and stored as refund_voucher_id, because it belongs to a refund
    // voucher.
    expect(await redeem(first, 60)).toMatchObject({ voucher_id: null, refund_voucher_id: voucher.id })
    await expect(redeem(first, 60)).rejects.toMatchObject({ code: '23505' })
    expect(await state()).toEqual({ remaining_balance: 40, status: 'active' })

    // After 100 - 60 there is 40 left, so 41 is refused as a whole and 40 is still accepted.
    // Reaching exactly 0 also changes the status to redeemed.
    await expect(redeem('00000000-0000-4000-8000-000000000002', 41)).rejects.toThrow('already redeemed')
    await redeem('00000000-0000-4000-8000-000000000003', 40)
    expect(await state()).toEqual({ remaining_balance: 0, status: 'redeemed' })
    // The first redemption was booked; saying so again must not read as a refusal.
    await expect(redeem(first, 60)).rejects.toMatchObject({ code: '23505' })
  })
})

describe('a day end', () => {
  it('is closed once, and again only after it was reopened', async () => {
    const { branch } = await openBranch()
    const close = (cash: number) =>
      insert('day_end_closures', { branch_id: branch.id, trading_date: '2026-12-30', cash_counted: cash })
    const first = await close(500)
    // 23505 is a unique violation: one closure per branch and trading day, as long as it has not
    // been reopened.
    await expect(close(510)).rejects.toMatchObject({ code: '23505' })

    await db.query(`update day_end_closures set status = 'reopened' where id = $1`, [first.id])
    const second = await close(510)
    // Closing again makes a new row and does not revive the old one. What was counted the first
    // time, 500, lives on in the audit log.
    expect(second.id).not.toBe(first.id)
    const audit = await row<{ metadata: unknown }>(
      'select metadata from day_end_audit_log where branch_id = $1',
      [branch.id],
    )
    expect(audit.metadata).toMatchObject({ id: first.id, cash_counted: 500 })
  })

  it('that was removed does not come back from a device that still holds it', async () => {
    const { branch } = await openBranch()
    const closure = { branch_id: branch.id, trading_date: '2026-12-30' }
    // The removal is dated 19:00. A closure from 18:00 is older and is dropped without an error,
    // so the insert returns no row; one from 20:00 was made after the removal and is accepted.
    await insert('day_end_closure_tombstones', { ...closure, created_at: '2026-12-30T19:00:00Z' })
    expect(
      await insert('day_end_closures', { ...closure, closed_at: '2026-12-30T18:00:00Z' }),
    ).toBeUndefined()
    expect(await insert('day_end_closures', { ...closure, closed_at: '2026-12-30T20:00:00Z' })).toBeDefined()
  })

  it('sees every active terminal, closed or not', async () => {
    const { branch, terminal } = await openBranch()
    // Read as text because it is also put into a timestamp further down. Three days back lies
    // after the last activity of ten days ago set below.
    const { day } = await row<{ day: string }>('select (current_date - 3)::text as day')
    // It has been quiet since: nobody knows what it did.
    await db.query(`update terminals set last_activity = now() - interval '10 days' where id = $1`, [
      terminal.id,
    ])
    const status = () =>
      db.query('select * from v_terminal_shift_status where branch_id = $1 and trading_date = $2', [
        branch.id,
        day,
      ])
    expect((await status()).rows).toMatchObject([{ terminal_id: terminal.id, is_closed: false }])
    // One that only shows prices has no drawer, unless it was a till in the morning.
    const settings = { terminal_mode: { mode: 'lookup' } }
    await insert('terminal_settings', { terminal_id: terminal.id, settings })
    expect((await status()).rows).toEqual([])
    // An open drawer session on that day brings the terminal back into the list even though its
    // mode is still lookup.
    const shift = { branch_id: branch.id, terminal_id: terminal.id, status: 'open', trading_date: day }
    await insert('cash_register_sessions', { ...shift, opened_at: `${day}T06:00:00Z` })
    expect((await status()).rows).toMatchObject([{ is_closed: false }])
    // Puts the terminal back to an ordinary one that is not closed, so that what follows depends
    // on the closures alone.
    await db.query(`update cash_register_sessions set status = 'closed' where branch_id = $1`, [branch.id])
    await db.query('delete from terminal_settings where terminal_id = $1', [terminal.id])
    // A till of another branch may name any terminal, and this one's drawer would never be counted.
    await insert('terminal_shift_closures', {
      branch_id: (await openBranch()).branch.id,
      terminal_id: terminal.id,
      trading_date: day,
    })
    expect((await status()).rows).toMatchObject([{ is_closed: false }])
    await insert('terminal_shift_closures', {
      branch_id: branch.id,
      terminal_id: terminal.id,
      trading_date: day,
    })
    expect((await status()).rows).toMatchObject([{ is_closed: true, closure_status: 'closed' }])
  })

  it('clocks staff out with their hours and asks for a new texted code', async () => {
    const { branch } = await openBranch()
    const waiter = await insert('profiles', {
      full_name: 'Lerato Mokoena',
      phone_mfa_verified_at: new Date(),
    })
    const shift = await insert('staff_attendance', {
      branch_id: branch.id,
      user_id: waiter.id,
      clock_in: '2026-12-30T08:00:00Z',
    })
    // The shift was inserted into staff_attendance and is closed through attendance_records, so a
    // write to one name has to reach the other. From 08:00 to 15:30 makes 7.5 hours.
    await db.query(
      `update attendance_records set clock_out = '2026-12-30T15:30:00Z', notes = 'AUTO_DAYEND'
       where branch_id = $1 and clock_out is null`,
      [branch.id],
    )
    expect(await row('select status, hours_worked from staff_attendance where id = $1', [shift.id])).toEqual({
      status: 'clocked_out',
      hours_worked: 7.5,
    })
    expect(await row('select phone_mfa_verified_at as at from profiles where id = $1', [waiter.id])).toEqual({
      at: null,
    })
  })
})

describe('shared triggers', () => {
  it('keeps two names of one column equal, whichever is written', async () => {
    // Row 4 starts with two different values, and there the first column named in the trigger
    // wins. In the other rows the filled column is copied to the empty one.
    await db.exec(`
      create table twice (id int primary key, a text, b text);
      create trigger a_equal before insert or update on twice
        for each row execute function keep_columns_equal('a', 'b');
      insert into twice values (1, 'x', null), (2, null, 'x'), (3, null, null), (4, 'x', 'y');
    `)
    const all = async () =>
      (await db.query<{ a: string; b: string }>('select a, b from twice order by id')).rows
    expect((await all()).map(({ a, b }) => [a, b])).toEqual([
      ['x', 'x'],
      ['x', 'x'],
      [null, null],
      ['x', 'x'],
    ])
    // On an update the column that changed wins, whichever it is. That holds for null too:
    // clearing a in row 4 must clear b, not be filled again from it.
    await db.exec(`
      update twice set a = 'new' where id = 1;
      update twice set b = 'new' where id = 2;
      update twice set b = 'new' where id = 3;
      update twice set a = null where id = 4;
    `)
    expect((await all()).map(({ a, b }) => [a, b])).toEqual([
      ['new', 'new'],
      ['new', 'new'],
      ['new', 'new'],
      [null, null],
    ])
  })

  it('gives a new branch a terminal whose settings know the branch', async () => {
    const { branch, terminal } = await openBranch()
    expect(terminal).toMatchObject({ terminal_code: `${branch.code}-T1`, kind: 'pos' })
    expect(terminal.customer_display_code).toMatch(/^[A-Z0-9]{10}$/)
    // Only the terminal is given; the branch is looked up from it.
    expect(await insert('terminal_settings', { terminal_id: terminal.id })).toMatchObject({
      branch_id: branch.id,
    })
  })
})
