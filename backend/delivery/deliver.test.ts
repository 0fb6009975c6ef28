import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Backend, startTestBackend } from '../testing'
import { Refused, startDelivery, type Waiting } from './deliver'

let backend: Backend
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

test('two senders send each message once, put off what fails for now, and give up what is refused; a new start tries again', async () => {
  const { db } = backend.context
  const taken: string[] = []
  const email = async ({ recipient, body }: Waiting) => {
    taken.push(recipient)
    if (recipient === 'nobody@shop.example') throw new Refused('550 No such user')
    if (recipient === 'full@shop.example') throw new Error('452 Mailbox full')
    expect(body).toBe('Your code is 123456')
  }
  await db.query('delete from internal.outbox')
  const stops = [await startDelivery(db, { email }), await startDelivery(db, { email })]
  const people = ['a', 'b', 'c', 'nobody', 'full'].map((name) => `${name}@shop.example`)
  await db.query(
    `insert into internal.outbox (kind, recipient, body) select 'email', unnest($1::text[]), 'Your code is 123456'`,
    [people],
  )
  await db.query(
    `insert into internal.outbox (kind, recipient, body) values ('sms', '+27825550142', 'Nobody takes it')`,
  )
  const state = async () =>
    (
      await db.query(
        `select recipient, sent_at is not null as sent, failed_at is not null as failed, body, error from internal.outbox order by id`,
      )
    ).rows
  const body = 'Your code is 123456'
  const sent = { sent: true, failed: false, body, error: null }
  await expect.poll(state).toEqual([
    { recipient: 'a@shop.example', ...sent },
    { recipient: 'b@shop.example', ...sent },
    { recipient: 'c@shop.example', ...sent },
    { recipient: 'nobody@shop.example', sent: false, body, failed: true, error: '550 No such user' },
    { recipient: 'full@shop.example', sent: false, body, failed: false, error: '452 Mailbox full' },
    { recipient: '+27825550142', sent: false, failed: false, body: 'Nobody takes it', error: null },
  ])
  await Promise.all(stops.map((stop) => stop()))
  expect(taken.toSorted()).toEqual(people.toSorted())
  taken.length = 0
  const stop = await startDelivery(db, { email })
  await expect.poll(() => taken).toEqual(['full@shop.example'])
  await stop()
})

test('a message that is sent while the database starts anew is sent once', async () => {
  const { db } = backend.context
  let isAway = true
  const shaky: typeof db = {
    ...db,
    query(text, params) {
      if (!isAway || !text.includes('sent_at = now()')) return db.query(text, params)
      isAway = false
      return Promise.reject(new Error('Connection terminated unexpectedly'))
    },
  }
  const stop = await startDelivery(shaky, { push: async () => {} })
  await db.query(`insert into internal.outbox (kind, recipient, body) values ('push', 'a member', 'Hello')`)
  const waiting = () => db.query(`select from internal.outbox where kind = 'push' and sent_at is null`)
  await expect.poll(async () => (await waiting()).rows, { timeout: 10_000 }).toEqual([])
  await stop()
})
