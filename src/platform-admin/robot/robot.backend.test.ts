/*
 * Tests reading and switching the seeding setting against a started test backend, as a global
 * admin. The steps build on each other's rows, so their order matters.
 */
import { afterAll, expect, it, vi } from 'vitest'
import { clientFor, newPerson, startTestBackend } from '../../../backend/testing'
import { allowSeeding, robotSeeding } from './seeding'

/**
 * Hoisted because the mock below is moved above the imports. The client is filled in later, which
 * is early enough as the queries reach for it when called.
 */
const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
core.backendClient = await clientFor(backend, await newPerson(backend, 'global_admin'))
afterAll(() => backend.close())

const isAllowed = robotSeeding.queryFn as () => Promise<boolean>

it('never says that seeding is off when nothing was switched', async () => {
  expect(await isAllowed()).toBe(false)
  await allowSeeding(true)
  expect(await isAllowed()).toBe(true)
  await backend.context.db.query('delete from platform_settings')
  expect(await isAllowed()).toBe(false)
  // With the row deleted the update matches nothing, and that must be an error, not a silent
  // success.
  await expect(allowSeeding(false)).rejects.toThrow('Nothing was changed')
})
