import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import {
  type Backend,
  type Client,
  clientFor,
  newPerson,
  type Person,
  startTestBackend,
} from '../../../../backend/testing'
import { endChat, joinChat, readChat, readChats, readMessages, sendMessage } from './chats'

const core = vi.hoisted(() => ({ backendClient: null as unknown as Client }))
vi.mock('@/core/backendClient', () => core)
vi.mock('@/core/refusals', () => ({ noteRefusal: () => {} }))

let backend: Backend
let agents: { person: Person; client: Client }[]
beforeAll(async () => {
  backend = await startTestBackend()
  agents = await Promise.all(
    [1, 2].map(async () => {
      const person = await newPerson(backend, 'global_admin')
      return { person, client: await clientFor(backend, person) }
    }),
  )
  core.backendClient = agents[0]!.client
})
afterAll(() => backend.close())

/** Chats are opened by a program outside this one. */
async function openChats(count: number, chat: object = {}): Promise<string[]> {
  const { rows } = await backend.context.db.query<{ id: string }>(
    `insert into chat_sessions (status, started_at)
     select coalesce($2::jsonb ->> 'status', 'waiting'), now() - coalesce(($2::jsonb ->> 'hours')::int, 0) * interval '1 hour'
     from generate_series(1, $1) returning id`,
    [count, JSON.stringify(chat)],
  )
  return rows.map(({ id }) => id)
}

it('gives a chat to the agent who was first, and tells the second who that is', async () => {
  const [id] = (await openChats(1)) as [string]
  const [first, second] = agents.map(({ person }) => person) as [Person, Person]
  await joinChat(id, first.id)
  // Once more, because the answer got lost.
  await joinChat(id, first.id)
  await expect(joinChat(id, second.id)).rejects.toThrow(`${first.fullName} has joined this chat already.`)
  expect(await readChat(id)).toMatchObject({ status: 'active', admin_id: first.id })
  await endChat(id)
  await endChat(id)
  await expect(joinChat(id, second.id)).rejects.toThrow('changed in the meantime')
  expect(await readChat(id)).toMatchObject({ status: 'ended', ended_at: expect.any(String) })
})

it('keeps whoever waits in sight behind any number of ended chats', async () => {
  const [waiting] = await openChats(1, { hours: 500 })
  await openChats(3, { status: 'ended' })
  const chats = await readChats(2)
  expect(chats.filter(({ status }) => status === 'ended')).toHaveLength(2)
  expect(chats.at(-1)).toMatchObject({ id: waiting, status: 'waiting' })
})

it('writes a message once, and in nobody else’s name', async () => {
  const [session_id] = (await openChats(1)) as [string]
  const [own, other] = agents.map(({ person }) => person.id) as [string, string]
  const message = { id: randomUUID(), session_id, user_id: own, message: 'Switch it on.' }
  await sendMessage(message)
  await sendMessage(message)
  await expect(sendMessage({ ...message, id: randomUUID(), user_id: other })).rejects.toMatchObject({
    code: '42501',
  })
  expect(await readMessages(session_id)).toMatchObject([{ message: 'Switch it on.', user_id: own }])
})
