/*
 * Runs the support mails against one test backend that both cases share, and reads what was mailed
 * from the table internal.outbox. The first case answers a ticket through the function
 * send-ticket-reply, while the second calls tellSupportDesk directly on the database. The cases
 * use different addresses, so the mails of one don't count in the other.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { tellSupportDesk } from '../../supportMails/tellDesk'
import { type Backend, clientFor, newPerson, startTestBackend } from '../../testing'

let backend: Backend
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

const rowsOf = async <Row = Record<string, unknown>>(text: string, params: unknown[] = []) =>
  (await backend.context.db.query<Row>(text, params)).rows
const mailsTo = (address: string) =>
  rowsOf<{ subject: string; body: string }>(
    'select subject, body from internal.outbox where recipient = $1',
    [address],
  )

it('mails an answer once, however often it is sent', async () => {
  const agent = await newPerson(backend, 'global_admin')
  const client = await clientFor(backend, agent)
  const ticketId = randomUUID()
  await rowsOf(
    `insert into support_tickets (id, ticket_number, subject, source, email_from)
     values ($1, 'TK-7', E'My printer\\r\\nBcc: all@example.co.za', 'email', 'thandi@example.co.za')`,
    [ticketId],
  )
  const messageId = randomUUID()
  const attachments = [`messages/${ticketId}/1-a.pdf`]
  // What is passed in wins over the defaults, because it is spread last. Called with nothing, it
  // repeats the very same message id.
  const send = (more: object = {}) =>
    client.functions
      .invoke('send-ticket-reply', {
        body: { ticketId, messageId, message: 'Switch it on.', attachments, ...more },
      })
      .then(({ data }) => data)
  expect(await send()).toMatchObject({ ok: true, stored: true, isMailed: true })
  expect(await send()).toMatchObject({ ok: true, stored: true })
  // The expected list has one entry, so a second mail to this address would fail here too. The
  // line break in the stored subject must have become a space, or "Bcc:" could begin a mail header
  // of its own.
  const mails = await mailsTo('thandi@example.co.za')
  expect(mails).toMatchObject([{ subject: 'Re: My printer Bcc: all@example.co.za [TK-7]' }])
  expect(mails[0]!.body).toMatch(/^Switch it on\.\n\nhttp:.*ticket-attachments/)
  // A path of another ticket would open its files to a stranger.
  const foreign = [`messages/${randomUUID()}/1-a.pdf`]
  expect(await send({ messageId: randomUUID(), attachments: foreign })).toMatchObject({ ok: false })
  await rowsOf(`update support_tickets set email_from = 'nobody@example.invalid' where id = $1`, [ticketId])
  // Made once outside the loop, so both attempts carry the same message id.
  const unsent = { messageId: randomUUID() }
  for (const _attempt of ['first', 'repeated']) {
    expect(await send(unsent)).toMatchObject({ stored: true, isMailed: false })
  }
  // One row is the first answer and one the unmailed answer. Neither the repeats nor the refused
  // attachment may have added another.
  expect(await rowsOf('select from support_messages where ticket_id = $1', [ticketId])).toHaveLength(2)
})

it('tells the support desk of each new ticket once', async () => {
  const desk = 'desk@example.co.za'
  const setting = (name: string) => (name === 'TILLORA_SUPPORT_DESK_EMAIL' ? desk : undefined)
  await tellSupportDesk(backend.context.db, setting)
  // Counted after a first run, so that tickets already waiting don't spoil the comparison.
  const before = (await mailsTo(desk)).length
  await rowsOf(
    `insert into support_tickets (ticket_number, subject, priority) values ('AUTO-1', 'Terminal Alert', 'critical')`,
  )
  // Two runs at the same time, and a third after the ticket was changed, may add one mail between
  // them.
  await Promise.all([1, 2].map(() => tellSupportDesk(backend.context.db, setting)))
  await rowsOf(`update support_tickets set description = 'Repeated 240 times' where ticket_number = 'AUTO-1'`)
  await tellSupportDesk(backend.context.db, setting)
  const mails = await mailsTo(desk)
  expect(mails).toHaveLength(before + 1)
  expect(mails.at(-1)!.subject).toBe('[critical] Terminal Alert (AUTO-1)')
})
