/*
 * Ages queued mails past and short of a week, runs the clean-up job once, and compares what is
 * left of each row.
 */
import { expect, it } from 'vitest'
import { queueEmail } from './outbox'
import { startTestBackend } from './testing'
import { runTimedJob } from './timedJobs'

it('keeps what was sent a week ago only as a line, without first passwords and links', async () => {
  const backend = await startTestBackend()
  const { db } = backend.context
  await db.exec('truncate internal.outbox')
  for (const to of ['old@x.test', 'new@x.test', 'waiting@x.test']) {
    const html = '<b>Your password: 123</b>'
    await queueEmail(db, { to, subject: 'Welcome', template: null, text: 'Your password: 123', html })
  }
  // Eight and six days lie on either side of the week. The third mail is left as queued, to show
  // that waiting mails keep their text.
  await db.exec(`update internal.outbox set sent_at = now() - interval '8 days' where recipient = 'old@x.test';
    update internal.outbox set sent_at = now() - interval '6 days' where recipient = 'new@x.test'`)
  await runTimedJob(db, { procedure: 'internal.empty_sent_messages', everyMinutes: 60 })
  // Rows come back in the order of queueing, which the expected list follows. `bare` tells whether
  // the HTML, which repeats the password, went too.
  const { rows } = await db.query(
    'select recipient, subject, body, html is null as bare from internal.outbox order by id',
  )
  const whole = { subject: 'Welcome', body: 'Your password: 123', bare: false }
  expect(rows).toEqual([
    { recipient: 'old@x.test', subject: 'Welcome', body: '', bare: true },
    { recipient: 'new@x.test', ...whole },
    { recipient: 'waiting@x.test', ...whole },
  ])
  await backend.close()
})
