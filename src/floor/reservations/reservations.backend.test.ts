/*
 * Runs the reservation functions against a test backend, signed in as a waiter of a fresh tenant.
 * The tests share that tenant and its bookings. They cover clashing tables, steps taken from an
 * outdated list, days that have passed and a trading day that runs past midnight.
 */
import { afterAll, expect, it, vi } from 'vitest'
import { clientFor, newTenant, startTestBackend } from '../../../backend/testing'
import { addDays, sastDateString } from '../../shared/tradingDay'
import {
  clashesOf,
  createReservation,
  moveOn,
  NEW_RESERVATION,
  partiesText,
  readClashes,
  reservationSchema,
  upcomingOf,
} from './reservations'

/**
 * vi.mock is moved above the imports, so the object it returns has to exist by then. The client is
 * put into it later, before the first test calls anything.
 */
const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())

const tenant = await newTenant(backend)
const place = { tenantId: tenant.id, branchId: tenant.branchId }
const host = await clientFor(backend, tenant.people.waiter)
core.backendClient = host

/**
 * Three days ahead, whichever weekday that is.
 */
const saturday = addDays(sastDateString(), 3)
const book = (customer_name: string, reservation_time: string, table_number: string) => {
  const values = { customer_name, reservation_time, table_number, reservation_date: saturday, party_size: 2 }
  return createReservation(place)({ id: crypto.randomUUID(), isNew: true, changes: values, seen: {} })
}
/**
 * Calls the query function directly, so each call reads afresh with no cache between.
 */
const upcoming = () => upcomingOf(place.branchId, saturday).queryFn()

it('tells each of two hosts that his table is also promised to the other', async () => {
  // "T 7" and "t7" count as the same table, and 19:00 clashes with 20:30.
  const [naidoo, botha] = await Promise.all([book('Naidoo', '19:00', 'T 7'), book('Botha', '20:30', 't7')])
  // None of these may clash: Khan comes two hours after Botha, and the other two share a time but
  // have no table.
  await Promise.all([book('Khan', '22:30', 'T7'), book('Dlamini', '19:00', ''), book('Smit', '19:00', '')])
  expect(partiesText(await readClashes(place.branchId, botha))).toBe('Naidoo at 19:00')

  const clashes = clashesOf(await upcoming())
  const marked = [...clashes.values()].flat().map(({ customer_name }) => customer_name)
  expect(marked.sort()).toEqual(['Botha', 'Naidoo'])

  // The booking as it was before the cancellation. Using it a second time plays the host with the
  // old list.
  const seen = (await upcoming()).find(({ id }) => id === naidoo.id)!
  await moveOn({ booking: seen, status: 'cancelled' })
  // Another host has the list of before on his screen.
  await expect(moveOn({ booking: seen, status: 'seated' })).rejects.toThrow('changed in the meantime')
  expect((await upcoming()).map(({ customer_name }) => customer_name)).not.toContain('Naidoo')
  expect(await readClashes(place.branchId, botha)).toEqual([])
})

it('takes no booking for a day that has passed: no list would show it', () => {
  // Only the date varies; the remaining values are valid, so a refusal can only come from the
  // date.
  const on = (reservation_date: string) =>
    reservationSchema.safeParse({
      ...NEW_RESERVATION(),
      ...{ customer_name: 'Naidoo', customer_phone: '', table_number: '', notes: '' },
      reservation_date,
    }).success
  const today = sastDateString()
  expect([addDays(today, -1), '', today].map(on)).toEqual([false, false, true])
})

it('knows that a branch still trades on the day before', async () => {
  const yesterday = addDays(sastDateString(), -1)
  // A till opened five hours ago under yesterday's date and still open keeps that day running.
  await backend.context.db.query(
    `insert into cash_register_sessions (branch_id, terminal_id, opened_at, trading_date, status)
     values ($1, $2, now() - interval '5 hours', $3, 'open')`,
    [place.branchId, tenant.terminalId, yesterday],
  )
  const { data } = await host.rpc('running_day', { _branch_id: place.branchId })
  expect(data).toBe(yesterday)
})
