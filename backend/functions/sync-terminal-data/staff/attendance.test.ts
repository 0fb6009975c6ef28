/*
 * Checks clocking in and out through the `staff_attendance` action, against a running test
 * backend. All tests share one backend, but each gets a freshly opened shop, whose waiter the
 * helpers act for. Replies are compared with the rows that were really written. Hours pass by
 * moving the start of a shift in the database, not by waiting.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { type Backend, clientFor, startTestBackend } from '../../../testing'
import { asker, openShop, type Shop } from '../fixtures'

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
 * The default is read at each call, so it is the shop of the running test. Another shop can be
 * passed to clock in its own waiter there.
 */
const clock = (direction: 'in' | 'out', { tenant, ask } = shop) =>
  ask('staff_attendance', { clock: { code: tenant.people.waiter.waiterCode!, direction } })

/**
 * Selects by person and not by branch, so shifts written elsewhere show up too, with `here` false.
 * The cast gives hours as a plain number that can be compared with 24.25.
 */
const shifts = async () => {
  const { rows } = await backend.context.db.query<Record<string, unknown>>(
    `select status, hours_worked::float as hours, branch_id = $2 as here from staff_attendance
     where user_id = $1 order by clock_in`,
    [shop.tenant.people.waiter.id, shop.tenant.branchId],
  )
  return rows
}

/**
 * Moves every shift of the waiter, so it suits tests in which he has just one. A negative time
 * puts the start into the future.
 */
const startedAgo = (time: string) =>
  backend.context.db.query('update staff_attendance set clock_in = now() - $2::interval where user_id = $1', [
    shop.tenant.people.waiter.id,
    time,
  ])

// The three requests run at once and any of them may be the one that opens the shift, hence the
// sorting before the comparison. A start 24 hours 15 minutes ago must come out as 24.25 hours.
it('opens one shift however often somebody clocks in, and pays the hours of a night', async () => {
  const replies = await Promise.all([clock('in'), clock('in'), clock('in')])
  expect(replies.map(({ result }) => result?.outcome).sort()).toEqual([
    'already_clocked_in',
    'already_clocked_in',
    'clocked_in',
  ])
  // Long enough to pass midnight whenever the test runs.
  await startedAgo('24 hours 15 minutes')
  expect(await clock('out')).toMatchObject({
    result: { outcome: 'clocked_out', name: 'Test waiter', hours: 24.25 },
    recent: [{ full_name: 'Test waiter', status: 'clocked_out' }],
  })
  // Clocking out again finds no open shift and must leave the hours of the closed one as they
  // were.
  expect(await clock('out')).toMatchObject({ result: { outcome: 'not_clocked_in' } })
  expect(await shifts()).toEqual([{ status: 'clocked_out', hours: 24.25, here: true }])
})

// The waiter gets a drawer session at a second till, T2. While it is open, a clock-out with
// `unlessAtOtherTill` answers null and the shift runs on; once it is closed, the same request ends
// the shift.
it('keeps whoever has counted one of two tills at work until the other is counted too', async () => {
  const { tenant, ask } = shop
  const { id, waiterCode } = tenant.people.waiter
  const { rows } = await backend.context.db.query<{ id: string }>(
    `with other as (insert into terminals (branch_id, terminal_code) values ($1, 'T2') returning id)
     insert into cash_register_sessions (branch_id, terminal_id, user_id) select $1, id, $2 from other returning id`,
    [tenant.branchId, id],
  )
  const counted = () =>
    ask('staff_attendance', {
      clock: { code: waiterCode!, direction: 'out', unlessAtOtherTill: true },
    })
  await clock('in')
  expect(await counted()).toMatchObject({ result: null })
  expect(await shifts()).toMatchObject([{ status: 'clocked_in' }])
  await backend.context.db.query(`update cash_register_sessions set status = 'closed' where id = $1`, [
    rows[0]!.id,
  ])
  expect(await counted()).toMatchObject({ result: { outcome: 'clocked_out' } })
})

// The start lies two hours ahead of the backend's time, which would make minus 2 hours; the reply
// must say 0.
it('takes nobody for less than no time when a fast till has opened the shift', async () => {
  await clock('in')
  await startedAgo('-2 hours')
  expect(await clock('out')).toMatchObject({ result: { hours: 0 } })
})

it('knows only the staff and the shifts of its own company', async () => {
  const neighbour = await openShop(backend)
  await clock('in')
  // Codes repeat between companies: the same code is another person there.
  expect(await clock('in', neighbour)).toMatchObject({ result: { outcome: 'clocked_in' } })
  // Asked without `clock`, the action only lists, and the neighbour must see its own single shift.
  const { recent } = await neighbour.ask('staff_attendance', {})
  expect(recent).toHaveLength(1)
  expect(await shifts()).toHaveLength(1)
})

it('keeps the hours of whoever trains apart from his real ones', async () => {
  const training = await openShop(backend)
  // Links the two companies to each other in one statement. It returns a row only if both ids were
  // found, which the next check relies on.
  const { rows } = await backend.context.db.query(
    `with home as (update customers set demo_tenant_id = $2 where id = $1 returning id)
     update customers set is_demo = true, demo_tenant_id = home.id from home where customers.id = $2 returning is_demo`,
    [shop.tenant.id, training.tenant.id],
  )
  expect(rows).toHaveLength(1)
  // A demonstration has no people of its own, who could have the same code.
  await backend.context.db.query('update profiles set waiter_code = null where customer_id = $1', [
    training.tenant.id,
  ])
  await clock('in')
  const { code } = { code: shop.tenant.people.waiter.waiterCode! }
  const train = (direction: 'in' | 'out') => training.ask('staff_attendance', { clock: { code, direction } })
  expect(await train('in')).toMatchObject({ result: { outcome: 'clocked_in' } })
  expect(await train('out')).toMatchObject({ result: { outcome: 'clocked_out' } })
  // The real shift began first and is still open, though the training shift in the other branch
  // was closed meanwhile.
  expect(await shifts()).toMatchObject([{ status: 'clocked_in', here: true }, { here: false }])
  // Now the other way round: with a training shift left open, the real one can still be ended and
  // a new one begun.
  await train('in')
  expect(await clock('out')).toMatchObject({ result: { outcome: 'clocked_out' } })
  expect(await clock('in')).toMatchObject({ result: { outcome: 'clocked_in' } })
})

// The waiter sends the cashier's code, yet the reply names the waiter: for somebody signed in, the
// account counts and not the code. The till then finds that same shift open, and one row remains
// at the end.
it('lets whoever is signed in clock himself alone, in one shift with the till', async () => {
  const { tenant } = shop
  const waiter = asker(await clientFor(backend, tenant.people.waiter), { branchId: tenant.branchId })
  const colleague = tenant.people.cashier.waiterCode!
  expect(await waiter('staff_attendance', { clock: { code: colleague, direction: 'in' } })).toMatchObject({
    result: { outcome: 'clocked_in', name: 'Test waiter' },
    openShift: { id: expect.any(String) },
  })
  expect(await clock('in')).toMatchObject({ result: { outcome: 'already_clocked_in' } })
  expect(await waiter('staff_attendance', { clock: { direction: 'out' } })).toMatchObject({
    result: { outcome: 'clocked_out' },
    openShift: null,
  })
  expect(await shifts()).toHaveLength(1)
})

it('stays shut for devices that are no terminal, and for whoever tries codes', async () => {
  const stranger = { ...shop.identity, deviceId: 'unknown' }
  const visitor = asker(shop.client, { terminalAuth: stranger })
  expect(await visitor('staff_attendance', {})).toMatchObject({ status: 403 })
  // Five wrong codes are each answered as unknown. After them even the right code is refused, so a
  // run of guesses can't end in a hit.
  for (let attempt = 0; attempt < 5; attempt++) {
    const guess = await shop.ask('staff_attendance', { clock: { code: '9999', direction: 'in' } })
    expect(guess).toMatchObject({ result: { outcome: 'unknown_code' } })
  }
  expect(await clock('in')).toMatchObject({ ok: false, code: '1004' })
})
