import { QueryClient } from '@tanstack/react-query'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { till as page } from '@/testing/tillClient'
import { type Backend, clientFor, newPerson, type Person, startTestBackend } from '../../../backend/testing'
import { markRead, notificationsQuery, targetOf } from './notifications'

vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))

let backend: Backend
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

async function unreadOf(person: Person) {
  page.client = await clientFor(backend, person)
  const shown = await new QueryClient().fetchQuery(notificationsQuery(person.id))
  return { shown, unread: shown.filter(({ read_at }) => !read_at).map(({ title }) => title) }
}

it('counts as read what somebody has seen, for himself alone', async () => {
  const [anna, ben] = [await newPerson(backend, 'cashier'), await newPerson(backend, 'cashier')]
  const tell = (title: string) =>
    backend.context.db.query('insert into notifications (user_id, title) select unnest($1::uuid[]), $2', [
      [anna.id, ben.id],
      title,
    ])
  await tell('First')
  await tell('Second')
  const { shown, unread } = await unreadOf(anna)
  expect(unread).toEqual(['Second', 'First'])
  await tell('Came meanwhile')
  await markRead(shown)
  expect((await unreadOf(anna)).unread).toEqual(['Came meanwhile'])
  expect((await unreadOf(ben)).unread).toHaveLength(3)
})

it.each([
  ['/changelog', { to: '/changelog' }],
  ['https://example.com/a', { href: 'https://example.com/a' }],
  ['//example.com', {}],
  ['/\\example.com', {}],
  ['javascript:alert(1)', {}],
  [null, {}],
])('leads from a notification with %s to %o', (action_url, target) =>
  expect(targetOf({ action_url })).toEqual(target),
)
