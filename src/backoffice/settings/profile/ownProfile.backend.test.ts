import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { till as page } from '@/testing/tillClient'
import { turnOn } from '../../../../backend/functions/codes/secondFactor'
import { type Backend, clientFor, newTenant, startTestBackend } from '../../../../backend/testing'
import { readOwnProfile, saveProfile, turnOffSecondFactor } from './ownProfile'

vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))

let backend: Backend
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

it('saves a new number with the rest, and while codes go to it only through its proof', async () => {
  const person = (await newTenant(backend)).people.branch_manager
  page.client = await clientFor(backend, person)
  const save = async (changes: object, prove?: (phone: string) => Promise<string>) => {
    const before = (await readOwnProfile(person.id))!
    const seen = Object.fromEntries(
      Object.keys(changes).map((name) => [name, before[name as keyof typeof before]]),
    )
    await saveProfile({ id: person.id, isNew: false, values: {} as never, changes, seen }, prove)
    return readOwnProfile(person.id)
  }
  expect(await save({ phone: '082 555 0101', marketing_consent: true })).toMatchObject({
    phone: '082 555 0101',
    marketing_consent: true,
    hasSecondFactor: false,
  })

  await turnOn({ sql: backend.context.db }, person.id)
  await backend.context.db.query(
    'insert into internal.second_factors (session_id, user_id) select id, user_id from auth.sessions where user_id = $1',
    [person.id],
  )
  const changes = { phone: '082 555 0202', full_name: 'Thandi' }
  const givenUp = save(changes, () => Promise.reject(new Error('No code was entered')))
  await expect(givenUp).rejects.toThrow('No code was entered')
  expect(await readOwnProfile(person.id)).toMatchObject({ phone: '082 555 0101', hasSecondFactor: true })
  expect(await save(changes, async () => '+27825550202')).toMatchObject({ full_name: 'Thandi' })
  await turnOffSecondFactor(person.id)
  expect(await readOwnProfile(person.id)).toMatchObject({ hasSecondFactor: false })
})
