import { expect, it } from 'vitest'
import { type Delivery, healthOf, proofsOf, triageOf } from './deliveries'
import { buildScheduleCron, parseScheduleCron, timesInWords } from './scheduleCron'
import { type Run, scheduleSchema } from './schedules'

it.each([
  ['0 7 * * *', 'daily', 'Daily, 07:00'],
  ['30 6 * * *', 'daily', 'Daily, 06:30'],
  ['0 7 * * 3', 'weekly', 'Wednesdays, 07:00'],
  ['0 18 31 * *', 'monthly', 'Monthly on day 31, 18:00'],
  ['0 8-17 * * *', 'custom', '0 8-17 * * *'],
  ['0 7 1 6 *', 'custom', '0 7 1 6 *'],
  ['0 7 * * 7', 'custom', '0 7 * * 7'],
])('opens "%s" as %s and saves it as it was', (cron, frequency, words) => {
  const times = parseScheduleCron(cron)
  expect([times.frequency, buildScheduleCron(times)]).toEqual([frequency, cron])
  expect(timesInWords(cron, 'Africa/Johannesburg')).toBe(words)
  expect(timesInWords(cron, 'UTC')).toBe(`${words} (UTC)`)
})

it.each([
  ['a@one.test; B@one.test', [], undefined],
  ['', ['group'], undefined],
  [' ,; ', [], 'Add at least one recipient or recipient group'],
  ['a@one.test, nonsense b@one', [], 'Invalid: nonsense, b@one'],
])('takes "%s" and the groups %o: %s', (addresses, groups, refusal) => {
  const values = {
    report_key: 'vat-detail',
    branch_id: '',
    timezone: 'UTC',
    name: '',
    ...parseScheduleCron('0 7 * * *'),
  }
  const { error } = scheduleSchema.safeParse({ ...values, groups, addresses })
  expect(error?.issues[0]?.message).toBe(refusal)
})

const NOW = Date.parse('2027-01-02T12:00Z')

const mail = (email: string, status: string, id: string, daysAgo = 0) =>
  ({
    recipient_email: email,
    status,
    resend_id: id,
    created_at: new Date(NOW - daysAgo * 86_400_000).toISOString(),
  }) as Delivery

it('proves a mail by its own message, and names the runs that only some addresses have got', () => {
  const run = (id: string, ...sent: [email: string, message?: string][]) =>
    ({
      id,
      report_key: 'vat-detail',
      started_at: '2027-01-02T05:00Z',
      results: sent.map(([email, message_id]) => ({ email, status: 'sent', message_id })),
    }) as Run
  const runs = [
    run('half', ['a@one.test', 'm1'], ['b@one.test', 'lost']),
    run('whole', ['a@one.test', 'm2'], ['b@one.test', 'm3']),
    run('none', ['a@one.test'], ['b@one.test', 'lost']),
  ]
  const proofs = proofsOf(
    runs,
    ['m1', 'm2', 'm3'].map((id) => mail('a@one.test', 'sent', id)),
  )
  expect(proofs.map(({ confirmed_at }) => Boolean(confirmed_at))).toEqual([
    true,
    false,
    true,
    true,
    false,
    false,
  ])
  expect(triageOf(proofs).map(([first]) => first!.run_id)).toEqual(['half'])
})

it('rates addresses by what became of their mails, the worst first', () => {
  const mails = (email: string, statuses: Record<string, number>, daysAgo = 0) =>
    Object.entries(statuses).flatMap(([status, times]) =>
      Array.from({ length: times }, (_, at) => mail(email, status, `${email}${status}${at}`, daysAgo)),
    )
  const rated = healthOf(
    [
      ...mails('old@one.test', { sent: 19, failed: 1 }, 10),
      ...mails('new@one.test', { sent: 19, failed: 1 }, 2),
      ...mails('Late@one.test', { sent: 9, pending: 1 }),
      ...mails('dead@one.test', { sent: 99, dlq: 1 }),
      ...mails('most@one.test', { sent: 4, bounced: 1 }),
    ],
    NOW,
  )
  expect(rated.map(({ email, health, successRate }) => `${email} ${health} ${successRate}`)).toEqual([
    'dead@one.test critical 99',
    'new@one.test warning 95',
    'late@one.test warning 90',
    'most@one.test warning 80',
    'old@one.test healthy 95',
  ])
})
