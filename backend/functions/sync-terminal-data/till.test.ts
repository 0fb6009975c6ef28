/*
 * Puts the functions that a till calls on the server through whole stories: charging members,
 * spending vouchers, opening and counting drawers, checking staff codes, and reading a branch's
 * data. The tests share one backend, and a new shop is opened in it before each of them, so rows
 * of earlier tests stay and queries go by the ids of the current shop. Requests go mostly through
 * the shop's `ask`, which stands for its till, and sometimes through a client signed in as a
 * person. Tests then read the tables directly, or change them to bring about what a request can't,
 * such as time that has passed. Many requests are sent twice, as the same client id must give the
 * same result and have its effect once. The last group needs a database server and sends its
 * requests at the same moment.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import type { OfflineWaiter } from '../../../src/device/staff/offlineRoster'
import { openBook } from '../../schema/openSchema'
import {
  type Backend,
  clientFor,
  enterCode,
  messagesTo,
  newTenant,
  startServerBackend,
  startTestBackend,
  takeWallets,
  trustDevice,
} from '../../testing'
import { asker, newSale, openShop, type Shop } from './fixtures'

/**
 * Both are assigned in the hooks below, so use them only inside hooks, tests and functions called
 * from there. While the tests are being collected they are still undefined.
 */
let backend: Backend
let shop: Shop

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
beforeEach(async () => {
  shop = await openShop(backend)
})

/**
 * The default for `on` is evaluated at each call, which is why it can name a variable that
 * `beforeAll` fills later. Tests against another backend must pass it, or they read the wrong
 * database.
 */
async function rows<Row = Record<string, unknown>>(text: string, params: unknown[] = [], on = backend) {
  return (await on.context.db.query<Row>(text, params)).rows
}
/**
 * Builds the statement from the keys of `values`: `{ a: 1, b: 2 }` becomes `(a,b) values ($1,$2)`,
 * as arrays in a template are joined by commas. Keys and values come in the same order, so each
 * placeholder meets its own column. Only the values are sent as parameters; table and column names
 * go into the text as they are, so they must be constants of the tests. The table needs an `id`
 * column.
 */
async function insert(table: string, values: Record<string, unknown>, on = backend): Promise<string> {
  const names = Object.keys(values)
  const places = names.map((_, at) => `$${at + 1}`)
  const text = `insert into ${table} (${names}) values (${places}) returning id`
  return (await rows<{ id: string }>(text, Object.values(values), on))[0]!.id
}

/** A member with R950 of his R1000 spent on account, and R100 in his app wallet. */
async function newMember(on = backend, { tenant } = shop) {
  const customer_id = tenant.id
  const phone_number = '+27791234567'
  const patron = await insert('patrons', { customer_id, name: 'Lerato Mokoena', phone_number }, on)
  const account = await insert(
    'patron_accounts',
    { customer_id, patron_id: patron, balance: 950, credit_limit: 1000 },
    on,
  )
  await takeWallets(on, tenant)
  const profile = await insert('patron_app_profiles', { customer_id, patron_id: patron }, on)
  // The wallet's `patron_id` takes the id of the app profile, not that of the patron, while the
  // requests to charge it name the patron.
  const wallet = await insert('patron_wallets', { customer_id, patron_id: profile }, on)
  // The wallet row is inserted without an amount. Its R100 comes from this transaction, so a test
  // that wants another balance has to add transactions.
  await insert(
    'patron_wallet_transactions',
    { wallet_id: wallet, amount: 100, transaction_type: 'topup' },
    on,
  )
  return { patron, account, wallet }
}

describe('money of a member', () => {
  it('is charged to his account once, up to his limit', async () => {
    const { account } = await newMember()
    // The suffix stands for the sale. Calls with the same suffix carry the same charge id and
    // count as one charge being repeated.
    const charge = (amount: number, sale: string) =>
      shop.ask('charge_patron_account', { accountId: account, amount, clientChargeId: `chg_${sale}` })
    // 950 + 50.01 = 1000.01, one cent over the limit. The refusal must not use up the charge id
    // either, because the next call succeeds with the same one.
    expect(await charge(50.01, 'a')).toMatchObject({
      ok: false,
      code: 'OVER_LIMIT',
      error: 'Over credit limit (R1000.00)',
      balance: 950,
      creditLimit: 1000,
    })
    // 950 + 50 lands exactly on the limit of 1000, which is still allowed. The repeat must then
    // answer with the same balance instead of failing on an account that is now full.
    expect(await charge(50, 'a')).toEqual({ ok: true, newBalance: 1000, duplicate: false })
    expect(await charge(50, 'a')).toEqual({ ok: true, newBalance: 1000, duplicate: true })
    // The same sale with other goods in it: neither "paid" nor charged twice would be true.
    expect(await charge(20, 'a')).toMatchObject({ ok: false, code: 'INVALID' })
    // The id is real but belongs to another shop's member. The account is full by now, so
    // NOT_ACTIVE instead of OVER_LIMIT also shows that the stranger learns nothing about its
    // balance.
    const stranger = await openShop(backend)
    expect(
      await stranger.ask('charge_patron_account', { accountId: account, amount: 1, clientChargeId: 'chg_b' }),
    ).toMatchObject({ ok: false, code: 'NOT_ACTIVE' })
  })

  it('leaves his wallet once, and never more than is in it', async () => {
    const { patron } = await newMember()
    const pay = (amount: number, sale: string) =>
      shop.ask('charge_patron_wallet', { patronId: patron, amount, clientChargeId: `wal_${sale}` })
    const first = await pay(60, 'a')
    expect(first).toMatchObject({ ok: true, amount: 60, newBalance: 40, duplicate: false })
    // Only 40 is left, so a repeat treated as a new payment of 60 would be refused. The charge id
    // has to be recognised before the balance is compared.
    expect(await pay(60, 'a')).toEqual({ ...first, duplicate: true })
    // One cent more than the 40 that is left, under a new charge id.
    expect(await pay(40.01, 'b')).toMatchObject({ ok: false, code: 'INSUFFICIENT_FUNDS', balance: 40 })
    expect(await shop.ask('get_patron_wallet_balance', { patronId: patron })).toMatchObject({
      wallet: { balance: 40, memberName: 'Lerato Mokoena', memberPhone: '+27791234567' },
    })
    // Uses the same client but gives only a branch id in place of the till's identity. Naming a
    // branch isn't enough to read a member's balance.
    const nobody = asker(shop.client, { branchId: shop.tenant.branchId })
    expect(await nobody('get_patron_wallet_balance', { patronId: patron })).toMatchObject({ status: 401 })
  })

  it('comes back when the sale that it was for is paid in another way after all', async () => {
    const { patron, account } = await newMember()
    // Charges wallet and account for one sale at once. `saleClientId` is the sale's own
    // `client_sale_id`, which is what lets the server connect the charges with the sale when that
    // arrives. Both charges fit: the wallet goes from 100 to 62 and the account from 950 to 988.
    const charge = (item: ReturnType<typeof newSale>, amount = 38) => {
      const { client_sale_id: saleClientId } = item
      return Promise.all([
        shop.ask('charge_patron_wallet', {
          ...{ patronId: patron, amount, saleClientId },
          clientChargeId: `wal_${saleClientId}`,
        }),
        shop.ask('charge_patron_account', {
          ...{ accountId: account, amount, saleClientId },
          clientChargeId: `chg_${saleClientId}`,
        }),
      ])
    }
    // Returns the wallet's balance as a till sees it and the account's balance as stored, so that
    // one comparison covers both.
    const left = async () => {
      const { wallet } = await shop.ask('get_patron_wallet_balance', { patronId: patron })
      return [
        wallet!.balance,
        ...(await rows('select balance from patron_accounts where id = $1', [account])),
      ]
    }
    const before = await left()
    // Nobody heard of the charges, and the customer had cash.
    const item = newSale(shop, { patron_id: patron })
    await charge(item)
    // Without this check the test would also pass if the charges had failed and there had been
    // nothing to give back.
    expect(await left()).not.toEqual(before)
    // Syncing the sale returns both charges. The second sending must not return them again, which
    // would leave 138 in the wallet and 912 on the account.
    for (const _ of ['sent', 'sent again'])
      expect(await shop.ask('sync_sale', { item })).toMatchObject({ ok: true })
    expect(await left()).toEqual(before)

    // The other order: the sale is stored first and its charges arrive afterwards. They have to be
    // refused, since no later sync of the sale can be counted on to give the money back.
    const late = newSale(shop, { patron_id: patron })
    await shop.ask('sync_sale', { item: late })
    const error = 'This sale was paid in another way'
    expect(await charge(late)).toMatchObject([{ error }, { error }])
    expect(await left()).toEqual(before)
  })

  it('on a voucher is spent once, and the rest goes to a new one', async () => {
    const voucherId = await insert('refund_vouchers', {
      tenant_id: shop.tenant.id,
      voucher_code: 'VCH-1',
      original_amount: 50,
      remaining_balance: 50,
    })
    // The code is typed with a space and in small letters, and still finds VCH-1.
    const found = await shop.ask('lookup_refund_voucher', { code: ' vch-1' })
    expect(found.voucher).toMatchObject({ id: voucherId, remaining_balance: 50 })
    // `redemptionId` is part of the request, so sending this object again is a repeat, while a
    // fresh id makes it a new redemption. Of the 50, 30 is spent and 20 moves to a new voucher
    // that names this one as its parent.
    const request = { voucherId, redemptionId: randomUUID(), amountToApply: 30, createRemainder: true }
    const spent = await shop.ask('redeem_refund_voucher', request)
    expect(spent).toMatchObject({
      amountApplied: 30,
      remainingAfter: 20,
      duplicate: false,
      remainderVoucher: { remaining_balance: 20, status: 'active', parent_voucher_id: voucherId },
    })
    expect(await shop.ask('redeem_refund_voucher', request)).toEqual({ ...spent, duplicate: true })
    // Even 1 is refused although 20 was left over, because that 20 now belongs to the new voucher.
    // Accepting it here would let the rest be spent twice.
    expect(
      await shop.ask('redeem_refund_voucher', { ...request, redemptionId: randomUUID(), amountToApply: 1 }),
    ).toMatchObject({ ok: false, code: 'VOUCHER_SPENT' })
  })
})

it('finds members by any form of their number, and registers one once', async () => {
  await insert('loyalty_settings', { customer_id: shop.tenant.id, welcome_points: 50 })
  const member = { name: 'Lerato Mokoena', phone: '+27791234567' }
  const { patron } = await shop.ask('register_patron', member)
  expect(patron).toMatchObject({ loyalty_points: 50, customer_id: shop.tenant.id })
  // 23505 is PostgreSQL's code for a unique violation. The answer also carries the member who
  // already has the number, so the till can go on with that one.
  expect(await shop.ask('register_patron', member)).toMatchObject({
    code: '23505',
    patron: { id: patron.id },
  })
  const find = async (phone: string) => (await shop.ask('lookup_patrons', { phone })).patrons.length
  // The national form finds the number stored with +27, and a name matches whatever its case. The
  // last two find nobody, although the member's number does begin with 07 when written in national
  // form.
  expect([await find('079 123 4567'), await find('lerato'), await find('100%'), await find('07')]).toEqual([
    1, 1, 0, 0,
  ])
})

describe('a drawer', () => {
  let clientSessionId: string
  // Runs after the outer `beforeEach`, so each drawer test has a new shop and a new session id.
  beforeEach(() => {
    clientSessionId = `offline_sess_${randomUUID()}`
  })
  // A function and not a constant, because `clientSessionId` has no value until the hook above has
  // run. Tests spread the result and override single fields.
  const opening = () => ({
    userId: shop.tenant.people.cashier.id,
    amount: 500,
    tradingDate: '2027-01-01',
    clientSessionId,
  })

  it('has one open session, and those of days without a network as they were', async () => {
    // A session from a day without a network arrives complete, with its opening and its closing in
    // one request. It is stored as closed and so doesn't stand in the way of the next opening.
    const closing = { closed_at: '2026-12-31T16:00:00Z', closing_balance: 900 }
    const yesterday = {
      ...opening(),
      clientSessionId: `${clientSessionId}_0`,
      openedAt: '2026-12-31T06:00:00Z',
      closing,
    }
    const past = await shop.ask('open_terminal_float', yesterday)
    const first = await shop.ask('open_terminal_float', opening())
    expect(first).toMatchObject({ ok: true, existing: false, openingBalance: 500 })
    expect(first.sessionId).not.toBe(past.sessionId)
    // Another client id and another amount while a session is open: the answer is the open session
    // with its 500, and the 0 is dropped.
    const again = { ...opening(), clientSessionId: `${clientSessionId}_2`, amount: 0 }
    expect(await shop.ask('open_terminal_float', again)).toEqual({ ...first, existing: true })
    // Sent again while another session is open, the old one must be found by its client id.
    // Answering with the open session would attach yesterday's takings to today's drawer.
    expect(await shop.ask('open_terminal_float', yesterday)).toMatchObject({ sessionId: past.sessionId })

    const manager = await clientFor(backend, shop.tenant.people.branch_manager)
    const { branchId, terminalId } = shop.tenant
    // A signed-in manager opens the same drawer through another function, for another person and
    // with another amount. Both functions must agree on which session is open.
    const { data } = await manager.functions.invoke('open-cash-session', {
      body: { branchId, terminalId, userId: shop.tenant.people.waiter.id, openingBalance: 0 },
    })
    expect(data).toEqual({ ...first, existing: true })
    // Five openings have left exactly two rows, and the closed one has kept its closing balance.
    expect(
      await rows(
        'select status, closing_balance from cash_register_sessions where branch_id = $1 order by opened_at',
        [branchId],
      ),
    ).toEqual([
      { status: 'closed', closing_balance: 900 },
      { status: 'open', closing_balance: null },
    ])
  })

  it('is counted once, and a count that broke off is completed', async () => {
    const { sessionId } = await shop.ask('open_terminal_float', opening())
    // The count names the session by the id that the till gave it, and its rows are looked up
    // below by the server's id, so the server has to translate one into the other. 3 × 200 + 2 ×
    // 50 = 700.
    const item = {
      client_recon_id: `offline_recon_${randomUUID()}`,
      user_id: shop.tenant.people.cashier.id,
      reconciliation: { session_id: clientSessionId, cash_in_drawer: 700, expected_cash: 700 },
      counts: [
        { denomination: 200, quantity: 3 },
        { denomination: 50, quantity: 2 },
      ],
    }
    const counted = await shop.ask('sync_cash_reconciliation', { item })
    expect(counted).toMatchObject({ ok: true, duplicate: false })
    // Removes one of the two count rows, as if the first request had stopped halfway. The next
    // sending has to add the missing row without adding the other a second time, and the one after
    // that finds everything in place.
    await rows('delete from cash_counts where session_id = $1 and denomination = 50', [sessionId])
    await shop.ask('sync_cash_reconciliation', { item })
    expect(await shop.ask('sync_cash_reconciliation', { item })).toEqual({ ...counted, duplicate: true })
    expect(
      await rows('select denomination, subtotal from cash_counts where session_id = $1', [sessionId]),
    ).toEqual([
      { denomination: 200, subtotal: 600 },
      { denomination: 50, subtotal: 100 },
    ])

    const { reconciliationId } = counted
    const { branch_manager: manager, customer_admin: blocked } = shop.tenant.people
    // Blocks one of the two people whose mail is looked at below. The manager must get exactly one
    // message, with the variance of -5 written as "R -5.00", and the blocked one none.
    await rows('update access.profiles set blocked_at = now() where id = $1', [blocked.id])
    await shop.ask('notify_cashup_confirmation', { reconciliationId, payload: { variance: -5 } })
    const mails = await messagesTo(backend, manager.email)
    expect(mails).toMatchObject([{ subject: expect.stringContaining('R -5.00') }])
    expect(await messagesTo(backend, blocked.email)).toEqual([])
    await rows('update access.profiles set blocked_at = null where id = $1', [blocked.id])
  })

  it('pays out once, on either road, and books what the cash was for', async () => {
    const { id, branchId, terminalId, people } = shop.tenant
    const book = await openBook(backend.context.db, id)
    // Payouts are booked in the book that the branch points to, so it has to be linked before the
    // first payout.
    await rows('update branches set book_id = $1 where id = $2', [book, branchId])
    const petty = await insert('petty_cash_accounts', { book_id: book, name: 'Petty', current_balance: 300 })
    const [milk] = await rows(`select id from accounts where book_id = $1 and account_code = '6800'`, [book])
    // The keys are the parameter names of the database function that is called directly below, so
    // one object serves both roads. Its `p_client_payout_id` stays the same on both, which makes
    // the second call a repeat.
    const payout = {
      p_terminal_id: terminalId,
      p_branch_id: branchId,
      p_trading_date: '2027-01-01',
      p_kind: 'petty',
      p_amount: 80,
      p_reason: 'Ice',
      p_reference: null,
      p_supplier_id: null,
      p_petty_cash_account_id: petty,
      p_expense_account_id: null as string | null,
      p_banking_destination: null,
      p_banking_bag_number: null,
      p_manager_approval_id: null,
      p_client_payout_id: `offline_po_${randomUUID()}`,
    }
    const first = await shop.ask('register_drawer_payout', { payout })
    const manager = await clientFor(backend, people.branch_manager)
    const { data, error } = await manager.rpc('pos_register_drawer_payout', payout as never)
    expect(error).toBeNull()
    expect(data).toMatchObject({ id: first.payout.id, amount: 80 })

    // Reads the petty cash box and the book's accounts that aren't zero, keyed by account code. An
    // account that returns to zero disappears from the result instead of showing 0.
    const held = async () => {
      const [box] = await rows('select current_balance from petty_cash_accounts where id = $1', [petty])
      const accounts = await rows(
        `select account_code, balance from accounts where book_id = $1 and balance <> 0 order by 1`,
        [book],
      )
      return [
        box!.current_balance,
        Object.fromEntries(accounts.map((row) => [row.account_code, row.balance])),
      ]
    }
    // Cash that bought nothing fills the box; what bought something never went through it.
    expect(await held()).toEqual([380, { 1010: -80, 1020: 380, 1100: -300 }])
    // A new client id for each call makes it a new payout, unlike the repeat above.
    const pay = (given: object) =>
      shop.ask('register_drawer_payout', {
        payout: { ...payout, p_client_payout_id: `offline_po_${randomUUID()}`, ...given },
      })
    const bought = await pay({ p_amount: 50, p_expense_account_id: milk!.id as string })
    await pay({ p_amount: 1000, p_kind: 'banking', p_petty_cash_account_id: null })
    // The 50 goes from 1010 straight to 6800 and leaves the box at 380. The 1000 for banking goes
    // from 1010 to 1100: -80 - 50 - 1000 = -1130, and -300 + 1000 = 700.
    expect(await held()).toEqual([380, { 1010: -1130, 1020: 380, 1100: 700, 6800: 50 }])
    // Takes back the 80 and the 50 but not the banking. That leaves -1000 on 1010 and 300 in the
    // box, and 6800 drops out because it is zero again.
    for (const { payout } of [first, bought]) await shop.ask('void_drawer_payout', { payoutId: payout.id })
    expect(await held()).toEqual([300, { 1010: -1000, 1020: 300, 1100: 700 }])

    // A manager of another company and the till's client without a signed-in person both get
    // 42501, PostgreSQL's code for insufficient privilege. The payout already exists, so repeating
    // a known id is no way round the check.
    const stranger = await clientFor(backend, (await newTenant(backend)).people.branch_manager)
    for (const client of [stranger, shop.client]) {
      expect((await client.rpc('pos_register_drawer_payout', payout as never)).error).toMatchObject({
        code: '42501',
      })
    }
  })

  it('can be counted again, and its day sold on, after a till whose clock was years ahead', async () => {
    const { branchId } = shop.tenant
    const { sessionId: cash_session_id } = await shop.ask('open_terminal_float', opening())
    // Each call has a new closure id but the same cash session, so the second is a recount and not
    // a repeat.
    const count = (closed_at: string, cash_counted: number) =>
      shop.ask('sync_terminal_shift_close', {
        item: {
          client_closure_id: randomUUID(),
          branch_id: branchId,
          trading_date: '2027-01-01',
          closed_at,
          cash_counted,
          cash_session_id,
        },
      })
    const later = '2099-01-01T00:00:00Z'
    await count(later, 100)
    // Both counts carry the same far-future time. The recount must still be accepted and replace
    // the first.
    expect(await count(later, 500)).not.toHaveProperty('suppressed')
    await shop.client.functions.invoke('close-day-end', {
      body: {
        closure: { branch_id: branchId, trading_date: '2026-12-31', closed_at: later },
        terminalAuth: shop.identity,
        allowed: { managerId: shop.tenant.people.branch_manager.id },
      },
    })
    // The join pairs the shift closure with the day end of the branch. One row with 500 means that
    // the recount replaced the 100, and `past` means that neither closing time was stored as the
    // till sent it.
    expect(
      await rows(
        `select shift.cash_counted, shift.closed_at <= now() and day.closed_at <= now() as past
         from terminal_shift_closures as shift join day_end_closures as day using (branch_id) where branch_id = $1`,
        [branchId],
      ),
    ).toEqual([{ cash_counted: 500, past: true }])
  })

  it('that was counted against less than its sales come to is shown to managers', async () => {
    const { branchId: branch_id } = shop.tenant
    const { sessionId: cash_session_id } = await shop.ask('open_terminal_float', opening())
    await shop.ask('sync_sale', { item: newSale(shop, { cash_session_id }) })
    const suspected = () =>
      rows('select action_type, amount from security_audit_log where branch_id = $1', [branch_id])
    // The drawer opened with 500 and sold 38, so 538 is right and 38 is short by 500. The check at
    // the top of the second round shows that the right count raised nothing; the check after the
    // loop sees the entry that the wrong one caused.
    for (const cash_expected of [538, 38]) {
      expect(await suspected()).toEqual([])
      const closed_at = new Date().toISOString()
      const count = { cash_session_id, trading_date: '2027-01-01', closed_at, cash_expected }
      const item = { ...count, client_closure_id: randomUUID(), branch_id, transaction_count: 1 }
      await shop.ask('sync_terminal_shift_close', { item })
    }
    expect(await suspected()).toEqual([{ action_type: 'other_cash_expected', amount: -500 }])
  })

  it('is closed, and counted again, by its own till alone', async () => {
    const { tenant } = shop
    const other = await insert('terminals', { branch_id: tenant.branchId, terminal_code: 'TILL-2' })
    // A second till of the same branch with an identity of its own. It sends valid requests about
    // a session that isn't its own.
    const terminalAuth = await trustDevice(backend, { ...tenant, terminalId: other })
    const colleague = asker(shop.client, { terminalAuth })
    const { sessionId } = await shop.ask('open_terminal_float', opening())
    // Repeats the opening under the first till's client session id and adds a closing. The session
    // must stay open, or one till could close another's drawer.
    await colleague('open_terminal_float', { ...opening(), closing: { closed_at: new Date().toISOString() } })
    expect(await rows('select status from cash_register_sessions where id = $1', [sessionId])).toEqual([
      { status: 'open' },
    ])
    const count = (cash_counted: number) => ({
      item: {
        client_closure_id: randomUUID(),
        branch_id: tenant.branchId,
        trading_date: '2027-01-01',
        closed_at: new Date().toISOString(),
        cash_counted,
        cash_session_id: sessionId,
      },
    })
    await shop.ask('sync_terminal_shift_close', count(700))
    // The request succeeds but is marked as suppressed, and the 700 counted by the drawer's own
    // till stays.
    expect(await colleague('sync_terminal_shift_close', count(200))).toMatchObject({ suppressed: true })
    expect(
      await rows('select cash_counted from terminal_shift_closures where cash_session_id = $1', [sessionId]),
    ).toEqual([{ cash_counted: 700 }])
  })

  it('keeps a Z-read that a manager has cleared out, though the till sends it again', async () => {
    // The closure id is fixed outside `send`, so each call repeats the same closure.
    const item = {
      client_closure_id: `tsc_${randomUUID()}`,
      branch_id: shop.tenant.branchId,
      trading_date: '2027-01-01',
      closed_at: '2027-01-01T16:00:00Z',
      cash_counted: 700,
    }
    const send = () => shop.ask('sync_terminal_shift_close', { item })
    expect([await send(), await send()]).toEqual([
      { ok: true, duplicate: false },
      { ok: true, duplicate: true },
    ])
    const stored = await shop.ask('fetch_tenant_table', { table: 'terminal_shift_closures' })
    expect(stored.rows).toMatchObject([{ cash_counted: 700 }])
    await rows('delete from terminal_shift_closures where client_closure_id = $1', [item.client_closure_id])
    // With the row gone, the till's repeat looks new. The server has to remember the deletion, or
    // the cleared closure would come back with the next sending.
    expect(await send()).toEqual({ ok: true, duplicate: false, suppressed: true })
  })
})

describe('codes of the staff', () => {
  // Asks as the till by default. To ask as a signed-in person, pass `null` for the identity:
  // `undefined` would bring the default back.
  const override = async (pin: string, terminalAuth = shop.identity, client = shop.client) =>
    (
      await client.functions.invoke('verify-manager-override', {
        body: { pin, terminalAuth, branchId: shop.tenant.branchId, permission: 'void_transactions' },
      })
    ).data

  it('let managers approve, and close the pad after five wrong ones', async () => {
    const { branch_manager: manager, cashier, waiter } = shop.tenant.people
    expect(await override(manager.waiterCode!)).toMatchObject({
      ok: true,
      userId: manager.id,
      level: 'Branch Manager',
    })
    await insert('user_permissions', { user_id: waiter.id, permission: 'void_transactions' })
    // A permission given to a single person is enough to approve, whatever the role, and is
    // reported with another level than a branch manager's.
    expect(await override(waiter.waiterCode!)).toMatchObject({ level: 'Manager' })
    for (let guess = 0; guess < 5; guess++) {
      // The cashier's code is a real one, but its owner may not approve, so it counts as a wrong
      // try.
      expect(await override(cashier.waiterCode!)).toMatchObject({ ok: false, code: '1003' })
    }
    // Moves the last failure into the past instead of waiting. It changes the rows of all shops in
    // this backend, which is harmless as long as the tests run one after another.
    const passed = (seconds: number) =>
      rows('update internal.failed_attempts set last_at = last_at - make_interval(secs => $1)', [seconds])
    // The wait doubles from 30 seconds and stops at 900, where doubling again would give 960. From
    // the second round on, one wrong try after the wait has passed (1003) closes the pad for the
    // next, longer wait.
    for (const wait of [30, 60, 120, 240, 480, 900]) {
      if (wait > 30) expect(await override('none')).toMatchObject({ code: '1003' })
      // Trying on doesn't keep it closed.
      for (const pin of ['none', 'none', manager.waiterCode!]) {
        // While the pad is closed, even the manager's right code gets 1004. The lower bound of
        // half the wait tells this step from the one before it.
        const { code, waitSeconds } = await override(pin)
        expect([code, waitSeconds <= wait && waitSeconds > wait / 2]).toEqual(['1004', true])
      }
      // The last wait isn't skipped, so the pad is still closed when the manager tries from a
      // session of his own.
      if (wait < 900) await passed(wait)
    }
    // Its own pad is closed, not that of the manager at his desk.
    const signedIn = await clientFor(backend, manager)
    expect(await override(manager.waiterCode!, null as never, signedIn)).toMatchObject({ ok: true })
    await rows(`update internal.failed_attempts set last_at = last_at - interval '16 minutes'`)
    expect(await override(manager.waiterCode!)).toMatchObject({ ok: true })
  })

  it('are found by nobody who tries all day, who keeps no manager waiting for longer either', async () => {
    const { branch_manager: manager } = shop.tenant.people
    const later = () => rows(`update internal.failed_attempts set last_at = last_at - interval '15 minutes'`)
    let looked = 0
    for (let quarter = 0; quarter < 40; quarter++) {
      // Counts only the tries that were really compared, which answer 1003; those against a closed
      // pad answer 1004. Of 320 tries, 20 × 5 + 20 × 1 = 120 are looked at.
      for (let guess = 0; guess < 8; guess++) if ((await override('none')).code === '1003') looked++
      await later()
    }
    // Twenty quarters of an hour with five each, and one in each of the others.
    expect(looked).toBe(120)
    // After all those failures a wait of 15 minutes is still enough for the right code.
    expect(await override(manager.waiterCode!)).toMatchObject({ ok: true })
    expect(await override(manager.waiterCode!)).toMatchObject({ ok: true })
  })

  it('are not found by a waiter who tries at home', async () => {
    const phone = await clientFor(backend, shop.tenant.people.waiter)
    let looked = 0
    for (let quarter = 0; quarter < 40; quarter++) {
      for (let guess = 0; guess < 6; guess++) {
        if ((await override('none', null as never, phone)).code === '1003') looked++
      }
      await rows(`update internal.failed_attempts set last_at = last_at - interval '15 minutes'`)
    }
    // Someone signed in without a till gets far fewer tries: 21 of 240 are looked at, against 120
    // of 320 at the pad.
    expect(looked).toBe(21)
  })

  it('are not found by trying them between the own one', async () => {
    const { ask, tenant } = await openShop(backend)
    const enter = (code: string) => ask('lookup_waiter_by_code', { code })
    let tried = 0
    // The condition itself makes the wrong try, and the body counts it unless the pad was closed.
    // After every third one a right code is entered. If that cleared the failures, the loop would
    // run to its bound of 50 instead of stopping at 15.
    while (tried < 50 && (await enter('none')).code !== '1004') {
      tried++
      if (tried % 3 === 0) await enter(tenant.people.cashier.waiterCode!)
    }
    expect(tried).toBe(15)
  })

  it('find a person for a till, and for colleagues who are signed in, but for nobody else', async () => {
    const { branchId, people } = shop.tenant
    const code = people.waiter.waiterCode!
    expect(await shop.ask('lookup_waiter_by_code', { code })).toMatchObject({
      staff: { id: people.waiter.id },
    })
    const lookup = { p_waiter_code: code, p_branch_id: branchId }
    const colleague = await clientFor(backend, people.cashier)
    expect((await colleague.rpc('lookup_waiter_by_code', lookup)).data).toMatchObject([
      { id: people.waiter.id },
    ])
    // The same database function without a signed-in person is refused, so the till has to go
    // through its own function, where it gives its identity.
    expect((await shop.client.rpc('lookup_waiter_by_code', lookup)).error).toMatchObject({ code: '42501' })
  })

  it('come to a till only as what it can check them by', async () => {
    const { waiter } = shop.tenant.people
    const roster = async () =>
      (await shop.client.functions.invoke('terminal-offline-roster', { body: shop.identity })).data
    const { waiters } = (await roster()) as { waiters: OfflineWaiter[] }
    // The code is searched for with its quotes, as a value of its own. Without them, its digits
    // could turn up by chance inside a salt or a verifier.
    expect(JSON.stringify(waiters)).not.toContain(`"${waiter.waiterCode}"`)
    const entry = waiters.find(({ id }) => id === waiter.id)!
    expect(entry).toMatchObject({ full_name: waiter.fullName, roles: ['waiter'], manager_permissions: [] })
    expect(await derived(waiter.waiterCode!, entry)).toBe(entry.waiter_code_verifier)

    await rows('update profiles set waiter_code = $2 where id = $1', [waiter.id, '9876'])
    const renewed = (await roster()).waiters as OfflineWaiter[]
    // Derives the new code with the salt of the old roster entry. That it matches the new verifier
    // shows that the salt stays the same when a code changes.
    expect(await derived('9876', entry)).toBe(
      renewed.find(({ id }) => id === waiter.id)!.waiter_code_verifier,
    )
    expect(renewed).toHaveLength(waiters.length)
  })

  /** As a browser does it. */
  async function derived(
    code: string,
    { waiter_code_salt, waiter_code_iterations: iterations }: OfflineWaiter,
  ) {
    // The code is the password for PBKDF2 and the salt arrives as hex. The 256 bits come out as 64
    // hex digits, the form in which the verifier is compared, so the settings here have to match
    // the server's.
    const key = await crypto.subtle.importKey('raw', Buffer.from(code), 'PBKDF2', false, ['deriveBits'])
    const salt = Buffer.from(waiter_code_salt, 'hex')
    const bits = await crypto.subtle.deriveBits(
      { name: 'PBKDF2', hash: 'SHA-256', salt, iterations },
      key,
      256,
    )
    return Buffer.from(bits).toString('hex')
  }
})

describe('what a till reads', () => {
  it('is of its own branch', async () => {
    const other = await openShop(backend)
    // Both shops sell the same amount, so a reading that mixed them would show two sales instead
    // of one.
    for (const { ask } of [shop, other])
      await ask('sync_sale', { item: newSale(ask === shop.ask ? shop : other) })
    const since = '2026-12-01T00:00:00Z'
    const delta = await shop.ask('pull_sales_delta', { sinceISO: since })
    expect(delta).toMatchObject({
      sales: [{ branch_id: shop.tenant.branchId, total_amount: 38 }],
      paymentLegs: [{ payment_method: 'cash', amount: 38 }],
      nextSinceISO: null,
    })
    expect(delta.saleItems).toHaveLength(2)
    const day = { tradingDate: delta.sales[0]!.trading_date! }
    expect((await shop.ask('pull_trading_day', day)).sales).toEqual(delta.sales)
    // The other shop's product is left out of the answer without an error.
    const ids = [shop.cola, other.cola]
    expect((await shop.ask('fetch_rows_by_ids', { table: 'products', ids })).rows).toMatchObject([
      { id: shop.cola },
    ])
    await insert('branch_products', { branch_id: shop.tenant.branchId, product_id: shop.cola, price: 12 })
    // Another store's station makes it, and this one has its own of that name.
    const airport = await insert('branches', { customer_id: shop.tenant.id, name: 'Airport', code: 'AIR' })
    const foreign = await insert('kitchen_stations', { branch_id: airport, name: 'Bar' })
    const own = await insert('kitchen_stations', { branch_id: shop.tenant.branchId, name: 'Bar' })
    await rows('update products set kitchen_station_id = $1 where id = $2', [foreign, shop.cola])
    expect(await shop.ask('fetch_pos_catalog', {})).toMatchObject({
      branchProducts: [{ price: 12 }],
      products: [{ id: shop.cola, kitchen_station_id: own }],
    })
  })

  it('tells the other tills of a day end and a cash-up that arrive long after they were made', async () => {
    const { branchId } = shop.tenant
    const made = '2026-12-20T18:00:00Z'
    await insert('day_end_closures', { branch_id: branchId, trading_date: '2026-12-20', closed_at: made })
    const session = { branch_id: branchId, status: 'closed', created_at: made, updated_at: made }
    const session_id = await insert('cash_register_sessions', session)
    await insert('cash_reconciliations', { session_id, reconciled_at: made })
    // The till last asked a minute ago, while the rows carry times from long before. They are new
    // to it all the same, so the delta can't go by `closed_at`, `reconciled_at` or `updated_at`.
    const sinceISO = new Date(Date.now() - 60_000).toISOString()
    expect(await shop.ask('pull_sales_delta', { sinceISO })).toMatchObject({
      closures: [{ trading_date: '2026-12-20' }],
      reconciliations: [{ session_id }],
    })
  })

  // Vitest spreads each inner array into arguments, which the rest parameter gathers again. The
  // title prints the first four, so a group needs at least four names.
  it.each([
    ['accounting_books', 'branch_payment_methods', 'branch_printers', 'branch_trading_schedules', 'branches'],
    ['combo_group_items', 'combo_groups', 'combos', 'day_end_closure_tombstones', 'day_end_closures'],
    [
      'department_groups',
      'discount_rules',
      'floor_fixtures',
      'floor_plans',
      'floor_sections',
      'kitchen_stations',
    ],
    ['loyalty_settings', 'meal_types', 'patrons', 'pos_tables', 'price_levels', 'print_document_templates'],
    [
      'product_categories',
      'product_price_level_prices',
      'product_units',
      'promotions',
      'receipt_templates',
      'set_menu_items',
    ],
    [
      'set_menus',
      'stock_units',
      'tax_codes',
      'tenant_themes',
      'terminal_settings',
      'terminal_shift_closures',
    ],
    ['trading_day_overrides', 'units_of_measure', 'voucher_redemptions', 'vouchers'],
  ])('holds %s, %s, %s, %s and more', async (...tables) => {
    for (const table of tables) {
      // The name is compared along with the result, so that a failure says which table it was.
      expect([table, (await shop.ask('fetch_tenant_table', { table })).ok]).toEqual([table, true])
    }
  })

  it('holds nothing that its staff may not see', async () => {
    const secret = 'kitchen-token'
    const { branchId } = shop.tenant
    await insert('kitchen_stations', { branch_id: branchId, name: 'Grill', kds_access_token: secret })
    const stations = await shop.ask('fetch_tenant_table', { table: 'kitchen_stations' })
    expect(stations.rows).toMatchObject([{ name: 'Grill' }])
    // Searches the whole answer as text, so the token would be noticed under any key.
    expect(JSON.stringify(stations)).not.toContain(secret)
    // `constructor` is a property that plain objects inherit. A list of tables kept in an object
    // and read without an own-property check would take it for a known name.
    for (const table of ['profiles', 'sales', 'user_roles', 'constructor']) {
      expect(await shop.ask('fetch_tenant_table', { table })).toMatchObject({ ok: false, code: 'INVALID' })
    }
  })
})

it('records captured days and opened ones, the latter only for a manager', async () => {
  const { branchId, people } = shop.tenant
  const session = {
    client_session_id: randomUUID(),
    branch_id: branchId,
    effective_trading_date: '2026-12-24',
    activated_by: people.branch_manager.id,
    activated_at_iso: '2027-01-01T08:00:00Z',
    expires_at_iso: '2027-01-01T09:00:00Z',
  }
  const ended = { ...session, sales_count: 3, sales_total: 90, ended_at_iso: '2027-01-01T08:30:00Z' }
  // A queue may send them in the wrong order.
  await shop.ask('sync_hdc_session_end', { session: ended })
  await shop.ask('sync_hdc_session_start', { session })
  expect(
    await rows('select sales_count, ended_at is not null as ended from hdc_sessions where branch_id = $1', [
      branchId,
    ]),
  ).toEqual([{ sales_count: 3, ended: true }])

  // It opens the day for all tills of the branch: a manager's name proves nothing.
  const { id: managerId, waiterCode: pin } = people.branch_manager
  const open = (approvalId?: string) =>
    shop.ask('record_trading_day_override', {
      override: { branch_id: branchId, trading_date: '2027-01-01', manager_user_id: managerId },
      approval: approvalId ? { managerId, approvalId } : null,
    })
  // Has the manager's code checked for one permission and returns the id of that approval. Without
  // a permission the key drops out of the JSON body.
  const word = async (permission?: string) => {
    const body = { pin, branchId, permission, terminalAuth: shop.identity }
    return (await shop.client.functions.invoke('verify-manager-override', { body })).data.approvalId
  }
  // No approval, an invented one, one given for no permission and one given for another
  // permission. Each is refused although the manager's id is right, and the single row found below
  // shows that none of them left anything behind.
  for (const approvalId of [undefined, randomUUID(), await word(), await word('manage_day_end')]) {
    expect(await open(approvalId)).toMatchObject({ ok: false })
  }
  expect(await open(await word('open_closed_day'))).toMatchObject({ ok: true })
  const days = 'select manager_user_id from trading_day_overrides where branch_id = $1'
  expect(await rows(days, [branchId])).toEqual([{ manager_user_id: managerId }])
})

it('may refund only with the right to', async () => {
  const userId = shop.tenant.people.cashier.id
  await enterCode(backend, shop.tenant, userId)
  expect(await shop.ask('check_refund_permission', { userId })).toMatchObject({ ok: true, allowed: false })
  await insert('user_permissions', { user_id: userId, permission: 'return_item' })
  expect(await shop.ask('check_refund_permission', { userId })).toMatchObject({ ok: true, allowed: true })
  const stranger = (await newTenant(backend)).people.customer_admin.id
  expect(await shop.ask('check_refund_permission', { userId: stranger })).toMatchObject({ allowed: false })
})

it('learns what its own staff may do, and asks about nobody else', async () => {
  const mayVoid = async (userId: string) =>
    (await shop.ask('check_staff_permission', { userId, permission: 'void_transactions' })).allowed
  const { people, id } = shop.tenant
  // Whoever stands there, and nobody whom the till only names.
  expect([await mayVoid(people.branch_manager.id), await mayVoid(people.customer_admin.id)]).toEqual([
    true,
    false,
  ])
  const holds = async (userId: string) => {
    await enterCode(backend, shop.tenant, userId)
    return mayVoid(userId)
  }
  expect([await holds(people.customer_admin.id), await holds(people.waiter.id)]).toEqual([true, false])
  await insert('user_permissions', { user_id: people.waiter.id, permission: 'void_transactions' })
  expect(await holds(people.waiter.id)).toBe(true)
  // A branch's manager says nothing about the company's other branches.
  const branch = await insert('branches', { customer_id: id, name: 'Other', code: randomUUID().slice(0, 8) })
  // The waiter keeps the permission, but his assignment moves to another branch, and that alone
  // ends what he may do at this till.
  await rows('update user_assignments set branch_id = $2 where user_id = $1', [people.waiter.id, branch])
  expect(await holds(people.waiter.id)).toBe(false)
  // Entering the code doesn't help somebody from another company, even an admin there.
  expect(await holds((await newTenant(backend)).people.customer_admin.id)).toBe(false)
  const { data, error } = await shop.client.rpc('has_permission', {
    _user_id: people.customer_admin.id,
    _permission: 'void_transactions',
  })
  expect([data, error?.code]).toEqual([null, '42501'])
})

// Skipped unless DATABASE_URL is set. These tests use a backend of their own, so `server` has to
// be passed on to the helpers that would otherwise use `backend`.
describe.runIf(process.env.DATABASE_URL)('at the same moment', () => {
  let server: Backend
  beforeAll(async () => {
    server = await startServerBackend()
  })
  afterAll(() => server.close())

  it('no two tills spend the same money, and a charge sent twice counts once', async () => {
    const busy = await openShop(server)
    const { patron, account } = await newMember(server, busy)
    // Starts eight requests without waiting in between. `at` tells them apart where each needs a
    // client id of its own.
    const each = <Reply>(send: (at: number) => Promise<Reply>) =>
      Promise.all(Array.from({ length: 8 }, (_, at) => send(at)))
    const paid = await each((at) =>
      busy.ask('charge_patron_wallet', { patronId: patron, amount: 30, clientChargeId: `wal_${at}` }),
    )
    // Eight payments of 30 from a wallet of 100: three fit and leave 10. If balances were read
    // before other payments had been written, more would pass.
    expect(paid.filter(({ ok }) => ok)).toHaveLength(3)
    const charged = await each(() =>
      busy.ask('charge_patron_account', { accountId: account, amount: 30, clientChargeId: 'chg_1' }),
    )
    // All eight share one charge id, so the account rises once, from 950 to 980. The seven repeats
    // report that same balance.
    expect(charged.map(({ newBalance }) => newBalance)).toEqual(Array(8).fill(980))
    expect(charged.filter(({ duplicate }) => !duplicate)).toHaveLength(1)
    const voucherId = randomUUID()
    await server.context.db.query(
      `insert into refund_vouchers (id, tenant_id, voucher_code, original_amount, remaining_balance)
       values ($1, $2, 'VCH-1', 100, 100)`,
      [voucherId, busy.tenant.id],
    )
    await busy.ask('lookup_refund_voucher', { code: 'VCH-1' })
    const redeemed = await each(() =>
      busy.ask('redeem_refund_voucher', { voucherId, redemptionId: randomUUID(), amountToApply: 60 }),
    )
    // After 60 of the 100 only 40 is left, so no second redemption of 60 can succeed, although
    // each has an id of its own.
    expect(redeemed.filter(({ ok }) => ok)).toHaveLength(1)
    const guesses = await each(() => busy.ask('lookup_waiter_by_code', { code: 'wrong' }))
    // Five tries are compared and the other three find the pad closed, so sending them together
    // gains nothing over sending them one by one.
    expect(guesses.filter(({ code }) => code === '1004')).toHaveLength(3)
  })
})
