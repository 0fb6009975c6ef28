/*
 * Sends error reports to the log-error function on a test backend, then reads error_logs straight
 * from the database to see what became of them. One backend and one table serve the whole file:
 * the first test expects the table to be empty, and the later ones empty it before they start. The
 * tests settle which reports fall together into one row, which open a new one and which are
 * refused.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Backend, clientFor, newTenant, startTestBackend } from '../../testing'

let backend: Backend
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

const query = async (text: string) => (await backend.context.db.query(text)).rows

const CRASH = { error_type: 'REACT_CRASH', severity: 'high', context: {} }

// The context is built to be cut in mid-character: its JSON takes 21 + 19,974 = 19,995 characters
// before the first burger, and a burger takes two, so the limit of 20,000 falls after two and a
// half of them. A severity that isn't on the list becomes medium instead of failing the report.
it('stores the report of a device whose session has run out, and cuts what is too long', async () => {
  const response = await fetch(`${backend.url}/functions/v1/log-error`, {
    method: 'POST',
    headers: { authorization: `Bearer ${await backend.context.signToken({ role: 'authenticated' }, -1)}` },
    body: JSON.stringify({
      error_type: 'SERVER_ERROR',
      error_message: 'x'.repeat(5_000),
      // Half a character, here and where it is cut.
      stack_trace: '\ud800',
      context: { url: '/pos', log: `${'y'.repeat(19_974)}${'🍔'.repeat(20_000)}` },
      severity: 'unheard of',
    }),
  })
  expect(await response.json()).toEqual({ ok: true })
  expect(
    await query(`select error_type, length(error_message) as length, severity, is_resolved from error_logs`),
  ).toEqual([{ error_type: 'SERVER_ERROR', length: 4_000, severity: 'medium', is_resolved: false }])
})

it('keeps one row for a cause and day, whichever order, person or shop met it', async () => {
  await query('delete from error_logs')
  const [one, other] = [await newTenant(backend), await newTenant(backend)]
  const owner = await clientFor(backend, one.people.customer_admin)
  const neighbour = await clientFor(backend, other.people.customer_admin)
  const till = await clientFor(backend)
  const report = (client: typeof till, body: object) =>
    client.functions.invoke('log-error', { body: { ...CRASH, ...body } })
  // causeOf strips the host, so both copies of x.js give the place /assets/x.js:12:34. The
  // messages agree as well: CPT-T1-0042 and 17 each become #, which leaves "Order # is gone".
  const at = (file: string) => `TypeError: no\n    at pay (https://${file}:12:34)`

  await report(owner, { error_message: 'Order CPT-T1-0042 is gone', stack_trace: at('a.test/assets/x.js') })
  // Lifts the row from high to critical. The address claimed here is ignored, because the session
  // has a profile with its own.
  await report(owner, {
    error_message: 'Order 17 is gone',
    stack_trace: at('b.test/assets/x.js'),
    severity: 'critical',
    user_email: 'somebody@else.test',
  })
  const rows = `select error_message, occurrences, severity, user_email, tenant_id from error_logs order by created_at`
  const first = {
    error_message: 'Order CPT-T1-0042 is gone',
    severity: 'critical',
    user_email: one.people.customer_admin.email,
  }
  expect(await query(rows)).toEqual([{ ...first, occurrences: 2, tenant_id: one.id }])

  await report(neighbour, { error_message: 'Order 18 is gone', stack_trace: at('a.test/assets/x.js') })
  // Another file is another cause. Nobody is signed in here, so the claimed address goes into the
  // context and user_email stays null.
  await report(till, {
    error_message: 'Order 19 is gone',
    stack_trace: at('a.test/assets/y.js'),
    user_email: 'a@b.test',
  })
  expect(await query(rows)).toMatchObject([
    { ...first, occurrences: 3, tenant_id: null },
    { occurrences: 1, user_email: null },
  ])
  expect(
    await query(`select context ->> 'said_user_email' as said from error_logs where user_email is null`),
  ).toEqual([{ said: 'a@b.test' }])

  // A repeat after somebody has seen to it is news, and so is one on the next day.
  await query(`update error_logs set is_resolved = true where user_email is not null`)
  await query(`update error_logs set created_at = created_at - interval '1 day' where user_email is null`)
  // Neither report finds an open row of today: that of x.js is resolved, that of y.js a day old.
  // Two new rows join the two old ones.
  await report(till, { error_message: 'Order 20 is gone', stack_trace: at('a.test/assets/x.js') })
  await report(till, { error_message: 'Order 21 is gone', stack_trace: at('a.test/assets/y.js') })
  expect(await query('select occurrences from error_logs order by occurrences')).toHaveLength(4)
})

it('tells failed requests apart by what was asked', async () => {
  await query('delete from error_logs')
  const till = await clientFor(backend)
  // The first two differ only in their query, which causeOf drops, so they share a row.
  for (const failed_url of ['/rest/v1/sales?id=eq.1', '/rest/v1/sales?id=eq.2', '/rest/v1/products']) {
    const body = {
      error_type: 'SERVER_ERROR',
      error_message: 'HTTP 503 ',
      context: { failed_url: `https://x.test${failed_url}`, status: 503 },
    }
    await till.functions.invoke('log-error', { body })
  }
  expect(await query('select occurrences from error_logs order by occurrences')).toEqual([
    { occurrences: 1 },
    { occurrences: 2 },
  ])
})

it('refuses an address that floods it with new causes, and nobody else', async () => {
  await query('delete from error_logs')
  const till = await clientFor(backend)
  const report = async (error_message: string) =>
    (await till.functions.invoke('log-error', { body: { ...CRASH, error_message } })).data
  await report('No price list')
  const [{ ip_address }] = (await query('select ip_address from error_logs')) as [{ ip_address: string }]
  // Goes straight into the table: sent through the function, 200 equal reports would end up as one
  // row and never reach the limit.
  const flood = (address: string) =>
    query(`insert into error_logs (error_type, error_message, ip_address)
           select 'FLOOD', 'x', '${address}' from generate_series(1, 200)`)
  await flood('203.0.113.7')
  expect(await report('Sale paid twice')).toEqual({ ok: true })
  await flood(ip_address)
  expect(await report('One more')).toMatchObject({ ok: false, error: 'Too many error reports.' })
  // Passes although the limit is reached, because its cause has an open row of today.
  expect(await report('No price list')).toEqual({ ok: true })
})
