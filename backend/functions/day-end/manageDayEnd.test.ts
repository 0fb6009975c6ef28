/*
 * Tests how a day end is corrected, reopened, removed or cleared, by calling the backend's
 * functions as a till or a signed-in person and then reading the tables by SQL. Before each test a
 * new tenant, a trusted terminal and one closed day are put into the shared variables, which the
 * helpers read when they are called. Most requests go through `fromTill`, which first obtains a
 * manager's approval and then calls `manage-day-end`. The last block replaces the shared backend
 * with a server one, so tests placed after it would run against that.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { addDays, sastDateString } from '../../../src/shared/tradingDay'
import {
  type Backend,
  type Client,
  clientFor,
  newPerson,
  newTenant,
  startServerBackend,
  startTestBackend,
  type Tenant,
  trustDevice,
} from '../../testing'

const DAY = '2026-11-20'
const CLOSED_AT = '2026-11-20T19:00:00+00:00'

let backend: Backend
let tenant: Tenant
let till: Client
let terminalAuth: Awaited<ReturnType<typeof trustDevice>>
let closureId: string

/**
 * The default parameter is evaluated at each call, so `$1` is the branch of the current test. A
 * statement without parameters has to pass an empty list.
 */
const rows = async <Row = Record<string, unknown>>(text: string, params: unknown[] = [tenant.branchId]) =>
  (await backend.context.db.query<Row>(text, params)).rows

/**
 * Brings both kinds of failure into one shape: a refusal that arrives as data has `ok: false`,
 * while an HTTP error becomes its body with the `status` added.
 */
async function call(name: string, body: object, client = till) {
  const { data, error } = await client.functions.invoke(name, { body })
  return error ? { status: error.context.status, ...(await error.context.json()) } : data
}
/**
 * `more` is spread last, so a test can replace the branch or the day.
 */
const manage = (action: string, more: object = {}, client = till) =>
  call('manage-day-end', { action, branchId: tenant.branchId, tradingDate: DAY, ...more }, client)

/** What a till gets for the PIN of its manager. */
async function word(of = tenant, auth = terminalAuth, permission: string | null = 'manage_day_end') {
  const { branchId, people } = of
  const pin = people.branch_manager.waiterCode
  const request = { pin, branchId, terminalAuth: auth, permission }
  const { userId, approvalId } = await call('verify-manager-override', request)
  return { managerId: userId, approvalId }
}
/**
 * Asks for a new approval each time, because one that has led to a change can't be used again.
 */
const fromTill = async (action: string, more: object = {}) =>
  manage(action, { terminalAuth, approval: await word(), ...more })

/**
 * Writes the row straight into the table, past `close-day-end`, so a test that needs shifts or
 * journals adds them itself. Gives undefined when the insert yields no row, which the test of a
 * reopened day relies on.
 */
async function close(closed_at = CLOSED_AT, tradingDate = DAY): Promise<string | undefined> {
  const [closure] = await rows<{ id: string }>(
    `insert into day_end_closures (branch_id, trading_date, closed_at, cash_counted) values ($1, $2, $3, 1500)
     returning id`,
    [tenant.branchId, tradingDate, closed_at],
  )
  return closure?.id
}

beforeAll(async () => {
  backend = await startTestBackend()
  till = await clientFor(backend)
})
afterAll(() => backend.close())
// The tenant has to come first: `trustDevice` is given it, and `close` takes the branch from it.
beforeEach(async () => {
  tenant = await newTenant(backend)
  terminalAuth = await trustDevice(backend, tenant)
  closureId = (await close())!
})

/**
 * Lists reopened day ends as well, so a test can tell a row that was kept from one that was
 * deleted.
 */
const closures = () => rows('select id, status from day_end_closures where branch_id = $1')

it('closes no day before it begins, and names nobody who does not work there', async () => {
  const [branch] = await rows<{ id: string }>(
    `insert into branches (customer_id, name, code) values ($1, 'Second', 'SECOND') returning id`,
    [tenant.id],
  )
  // Same tenant but another branch, so belonging to the tenant is not enough to be named as the
  // one who closed.
  const elsewhere = await newPerson(backend, 'branch_manager', { tenantId: tenant.id, branchId: branch!.id })
  const closing = (trading_date: string, closed_by: string) => {
    const closure = {
      branch_id: tenant.branchId,
      trading_date,
      closed_by,
      closed_at: `${trading_date}T18:00:00Z`,
    }
    const allowed = { managerId: tenant.people.branch_manager.id }
    return call('close-day-end', { closure, terminalAuth, allowed })
  }
  expect(await closing('2099-01-01', tenant.people.cashier.id)).toMatchObject({ ok: false, code: 'INVALID' })
  // Sent again without an id of its own, it is still known as the same.
  for (const reply of [{ ok: true }, { ok: true, own: true }])
    expect(await closing('2026-11-18', elsewhere.id)).toMatchObject(reply)
  await closing('2026-11-19', tenant.people.cashier.id)
  // Leaves out the day end made before each test. In order of date, the 18th has lost its name and
  // the 19th keeps the cashier.
  expect(
    await rows(
      'select closed_by from day_end_closures where branch_id = $1 and id <> $2 order by trading_date',
      [tenant.branchId, closureId],
    ),
  ).toEqual([{ closed_by: null }, { closed_by: tenant.people.cashier.id }])
})

describe('who may take back a day end', () => {
  it('is nobody by a terminal alone, nor by the word of a manager that was not given there', async () => {
    expect(await manage('delete', { terminalAuth })).toMatchObject({ ok: false, code: 'APPROVAL_NEEDED' })
    const neighbour = await newTenant(backend)
    const theirs = await word(neighbour, await trustDevice(backend, neighbour))
    const own = await word()
    // Each is wrong in one respect: another tenant's approval, an unknown id, a real id under
    // another manager's name, and below them one for another permission and one for none.
    const forged = [
      theirs,
      { ...own, approvalId: randomUUID() },
      { ...own, managerId: theirs.managerId },
      // Given for something else.
      await word(tenant, terminalAuth, 'exit_pos'),
      await word(tenant, terminalAuth, null),
    ]
    for (const approval of forged) {
      expect(await manage('delete', { terminalAuth, approval })).toMatchObject({ code: 'APPROVAL_NEEDED' })
    }
    // Here terminal and approval belong together, but the branch is a neighbour's. The place is
    // checked before the approval is redeemed, hence a 403 and not `APPROVAL_NEEDED`.
    const elsewhere = { branchId: neighbour.branchId, terminalAuth, approval: own }
    expect(await manage('delete', elsewhere)).toMatchObject({ status: 403 })
    // Ages every approval. `own` has changed nothing so far, so its expiry is what it is refused
    // for next.
    await rows(`update internal.manager_approvals set expires_at = now() - interval '1 second'`, [])
    expect(await manage('delete', { terminalAuth, approval: own })).toMatchObject({ code: 'APPROVAL_NEEDED' })
    expect(await closures()).toEqual([{ id: closureId, status: 'closed' }])
  })

  it('is a manager of the branch in the back office, and nobody else there', async () => {
    const stranger = (await newTenant(backend)).people.branch_manager
    for (const person of [stranger, tenant.people.cashier]) {
      expect(await manage('delete', {}, await clientFor(backend, person))).toMatchObject({ status: 403 })
      // A terminal's credentials don't help a signed-in person: without an approval, their own
      // rights decide.
      expect(await manage('delete', { terminalAuth }, await clientFor(backend, person))).toMatchObject({
        status: 403,
      })
    }
    // The till's client is not signed in, and here it sends no terminal credentials either.
    expect(await manage('delete')).toMatchObject({ status: 401 })
    const manager = await clientFor(backend, tenant.people.branch_manager)
    expect(await manage('delete', {}, manager)).toEqual({ ok: true, closureId, clientClosureId: null })
  })

  it('is a manager whose word counts once, unless it led to nothing', async () => {
    const approval = await word()
    const ask = (tradingDate: string) => manage('delete', { terminalAuth, approval, tradingDate })
    // This second day end exists, so the last refusal below can't be for want of one, only for the
    // spent approval.
    await close('2026-11-21T19:00:00Z', '2026-11-21')
    expect(await ask('2020-02-02')).toMatchObject({ ok: false, code: 'NOT_CLOSED' })
    expect(await ask(DAY)).toMatchObject({ ok: true, closureId })
    expect(await ask('2026-11-21')).toMatchObject({ ok: false, code: 'APPROVAL_NEEDED' })
  })
})

describe('a day end that is taken back', () => {
  // The lock on the branch puts the two requests in a row. The second finds no closure but the
  // record of its removal, and answers with the same ids, whether or not it named the day end.
  it('goes once, however many ask, and its figures stay in the audit log', async () => {
    const { branchId, people } = tenant
    // Rung on the 19th but filed under the 20th. Deleting must leave it there, whereas reopening
    // would release it.
    await rows(
      `insert into sales (branch_id, order_number, created_at, trading_date)
       values ($1, 'counted with the next day', '2026-11-19T10:00:00Z', '${DAY}')`,
    )
    const done = { ok: true, closureId, clientClosureId: null }
    expect(await Promise.all([fromTill('delete'), fromTill('delete', { closureId })])).toEqual([done, done])
    expect(await closures()).toEqual([])
    expect(
      await rows('select closure_id, actor_label from day_end_closure_tombstones where branch_id = $1'),
    ).toEqual([{ closure_id: closureId, actor_label: people.branch_manager.fullName }])
    const log = `select action, performed_by, terminal_id, (metadata->>'cash_counted')::float as counted
      from day_end_audit_log where branch_id = $1`
    const performed = { performed_by: people.branch_manager.id, terminal_id: tenant.terminalId }
    // One entry for two requests, as the second returns before anything is logged. The count is
    // read from the row saved in `metadata`, since the closure itself is gone.
    expect(await rows(log)).toEqual([{ action: 'deleted', ...performed, counted: 1500 }])
    expect(await rows('select trading_date::text from sales where branch_id = $1', [branchId])).toEqual([
      { trading_date: DAY },
    ])
  })

  it.each([
    ['today', 0],
    ['yesterday, after midnight', 1],
  ])('gives each till the shift back that it closed, while that day lasts: %s', async (_, daysAgo) => {
    const { branchId, terminalId } = tenant
    const now = new Date()
    // In the second case the day end belongs to yesterday but was closed just now. The shifts
    // still come back, because the time of closing decides and not the trading date.
    const tradingDate = addDays(sastDateString(now), -daysAgo)
    const [other] = await rows<{ id: string }>(
      `insert into terminals (branch_id, terminal_code) values ($1, 'second') returning id`,
    )
    // Of the four shifts only the one with 500 may reopen. The one with 300 closed at the same
    // moment, but its till already has the 200 open, and the one with 100 was closed on another
    // day.
    await rows(
      `insert into cash_register_sessions (branch_id, terminal_id, opening_balance, status, opened_at, closed_at)
       values
         ($1, $2, 500, 'closed', $4::timestamptz - interval '1 hour', $4),
         ($1, $3, 300, 'closed', $4::timestamptz - interval '1 hour', $4),
         ($1, $3, 200, 'open', now(), null),
         ($1, $2, 100, 'closed', '${DAY}T06:00:00Z', '${CLOSED_AT}')`,
      [branchId, terminalId, other!.id, now.toISOString()],
    )
    // Must be the very timestamp of the shifts above, since they are found by an equal
    // `closed_at`.
    await close(now.toISOString(), tradingDate)
    await fromTill('delete', { tradingDate })
    // Takes back the day end made before the test. Its `closed_at` equals that of the shift with
    // 100, which stays closed all the same.
    await fromTill('delete')
    expect(
      await rows(
        `select opening_balance::int as float from cash_register_sessions
         where branch_id = $1 and status = 'open' order by 1`,
      ),
    ).toEqual([{ float: 200 }, { float: 500 }])
  })

  it('frees its sales when it is reopened, and the new one is safe from who still sees the old one', async () => {
    // The first sale goes back to the day it was rung, the 19th. The third was created on the 25th
    // but has an effective trading date, and that keeps it on the 20th.
    await rows(
      `insert into sales (branch_id, order_number, created_at, trading_date, effective_trading_date) values
         ($1, 'rung the day before', '2026-11-19T10:00:00Z', '${DAY}', null),
         ($1, 'rung on the day', '2026-11-20T10:00:00Z', '${DAY}', null),
         ($1, 'captured later', '2026-11-25T10:00:00Z', '${DAY}', '${DAY}')`,
    )
    expect(await fromTill('redo', { reason: 'Wrong count' })).toMatchObject({ ok: true, closureId })
    expect(await closures()).toEqual([{ id: closureId, status: 'reopened' }])
    expect(
      await rows('select trading_date::text as day from sales where branch_id = $1 order by created_at'),
    ).toEqual([{ day: '2026-11-19' }, { day: DAY }, { day: DAY }])

    // Its copy on a till that was offline is kept out; a closure of now replaces it.
    expect(await close()).toBeUndefined()
    const anew = await close(new Date().toISOString())
    // Names the old day end, which is on record as taken back, while another one is in force.
    // Without this refusal the new one would be deleted in its place.
    expect(await fromTill('delete', { closureId })).toMatchObject({
      ok: false,
      error: expect.stringContaining('closed anew'),
    })
    expect(await closures()).toEqual([{ id: anew, status: 'closed' }])
  })

  it('stays away when it still waited on a till', async () => {
    const tradingDate = '2026-11-21'
    // Its closing time lies long after the removal, so time alone would not show it to be the one
    // taken back; its own id has to.
    const waiting = {
      branch_id: tenant.branchId,
      trading_date: tradingDate,
      closed_at: '2099-01-01T00:00:00Z',
    }
    const closure = { ...waiting, client_closure_id: `offline_close_${tenant.id}` }
    // The backend has no such day end, so there is no `closureId` to return. The removal is
    // recorded under the device's id, ahead of the arrival.
    expect(await fromTill('delete', { tradingDate, closureId: closure.client_closure_id })).toEqual({
      ok: true,
      closureId: null,
      clientClosureId: closure.client_closure_id,
    })
    expect(await call('close-day-end', { closure, terminalAuth })).toEqual({ ok: true, suppressed: true })
  })

  it.each([false, true])('takes its banking back, its period closed since: %s', async (isPeriodClosed) => {
    const [book] = await rows<{ id: string }>(
      `insert into accounting_books (customer_id, name) values ($1, 'Books') returning id`,
      [tenant.id],
    )
    // Puts the book's id in as `$1`, so further parameters begin at `$2`.
    const inBook = (text: string, ...more: unknown[]) => rows(text, [book!.id, ...more])
    await inBook('select seed_default_coa($1)')
    // Debits 1000 to account 1100 and credits 1000 to 1010: the comparison cast to int is 1 for
    // the matching code and 0 for the other. The `source_id` has to be the one by which
    // `manage-day-end` looks for the journal to reverse.
    const bank = () =>
      inBook(
        `with entry as (
           insert into journal_entries (book_id, entry_date, source_module, source_id)
           values ($1, '${DAY}', 'cash_banking', $2) returning id
         )
         insert into journal_lines (journal_entry_id, account_id, debit, credit)
         select entry.id, account.id, 1000 * (account_code = '1100')::int, 1000 * (account_code = '1010')::int
         from entry, accounts as account where book_id = $1 and account_code in ('1010', '1100')`,
        `DAYEND-${tenant.branchId}-${DAY}`,
      )
    const balances = async () =>
      (
        await inBook(
          `select balance::float from accounts
           where book_id = $1 and account_code in ('1010', '1100') order by account_code`,
        )
      ).map(({ balance }) => balance)

    await bank()
    // The period is closed only after the banking was posted in it, so the reversal meets a closed
    // November.
    if (isPeriodClosed) {
      await inBook(
        `insert into fiscal_periods (book_id, name, start_date, end_date, is_closed)
         values ($1, 'November', '2026-11-01', '2026-11-30', true)`,
      )
    }
    expect(await fromTill('delete')).toMatchObject({ ok: true })
    expect(await balances()).toEqual([0, 0])
    // The day is closed anew, with another count.
    await inBook('delete from fiscal_periods where book_id = $1')
    await bank()
    // Only the new banking counts. Had the old one remained, this would be -2000 and 2000.
    expect(await balances()).toEqual([-1000, 1000])
  })
})

it('adds a note to a day end, and keeps what stood there before', async () => {
  // The first note stands without a line break before it, as an empty field is skipped when the
  // notes are joined.
  await fromTill('edit', { closureId, patch: { notes: 'Counted twice' } })
  await fromTill('edit', { closureId, patch: { notes: 'R20 found' } })
  expect(await rows('select notes from day_end_closures where branch_id = $1')).toEqual([
    { notes: 'Counted twice\nR20 found' },
  ])
  // An id that is neither the backend's nor the device's for this day end is refused, so a note
  // can't land on another closure than the one the caller saw.
  expect(await fromTill('edit', { closureId: randomUUID(), patch: { notes: 'x' } })).toMatchObject({
    ok: false,
  })
  expect(await fromTill('edit')).toMatchObject({ ok: false, error: 'Please enter a note.' })
})

it('clears the shifts of a day that is not closed yet, for good', async () => {
  const item = {
    client_closure_id: `tsc_${randomUUID()}`,
    branch_id: tenant.branchId,
    trading_date: '2026-11-21',
    closed_at: '2026-11-21T16:00:00Z',
  }
  // Sends the same `client_closure_id` each time, as a till does that repeats itself.
  const send = () => call('sync-terminal-data', { action: 'sync_terminal_shift_close', terminalAuth, item })
  await send()
  const stop = (tradingDate: string) => fromTill('stop_in_progress', { tradingDate })
  expect(await stop(DAY)).toMatchObject({ ok: false, error: expect.stringContaining('Reopen') })
  expect(await stop('2026-11-21')).toEqual({ ok: true })
  // The repeated shift is acknowledged but not stored, which is why the next attempt to clear the
  // day finds nothing and is refused.
  expect(await send()).toMatchObject({ ok: true, suppressed: true })
  expect(await stop('2026-11-21')).toMatchObject({ ok: false })
})

// A till that hears no answer asks again while the backend is still at work.
describe.runIf(process.env.DATABASE_URL)('a day end that arrives twice at once', () => {
  beforeAll(async () => {
    // The setup before each test reads the `backend` variable, so it makes its tenant on the new
    // server. `till` has to be renewed too, being bound to the old one.
    await backend.close()
    backend = await startServerBackend()
    till = await clientFor(backend)
  })

  it('is written by the first, and known to the second', async () => {
    for (let round = 0; round < 5; round++) {
      const closure = {
        branch_id: tenant.branchId,
        trading_date: addDays(DAY, round + 1),
        closed_at: CLOSED_AT,
        client_closure_id: `closure-${round}`,
      }
      const allowed = { managerId: tenant.people.branch_manager.id }
      const send = () => call('close-day-end', { closure, terminalAuth, allowed })
      const replies = await Promise.all([send(), send(), send()])
      // Any of the three may be the first to write. Sorted as text, `true,false` comes before
      // `true,true`, so the writer leads whatever the order of the replies.
      expect(replies.map(({ ok, own = false }) => [ok, own]).toSorted()).toEqual([
        [true, false],
        [true, true],
        [true, true],
      ])
    }
  })
})
