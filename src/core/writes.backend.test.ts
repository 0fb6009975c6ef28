import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { type Backend, clientFor, newTenant, startTestBackend, type Tenant } from '../../backend/testing'
import { onRefusal } from './refusals'
import { deleteRow, updateExpected } from './writes'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('./backendClient', () => core)

let backend: Backend
let tenant: Tenant
beforeAll(async () => {
  backend = await startTestBackend()
  tenant = await newTenant(backend)
})
afterAll(() => backend.close())

const signIn = async (role: keyof Tenant['people']) => {
  core.backendClient = await clientFor(backend, tenant.people[role])
}

it('never takes for done what the row rules have refused without an error', async () => {
  const { terminalId } = tenant
  const refused = vi.fn()
  const stopListening = onRefusal(refused)
  await signIn('cashier')
  await expect(updateExpected('terminals', terminalId, {}, { is_active: false })).rejects.toThrow(
    /you may not/,
  )
  await expect(deleteRow('terminals', terminalId)).rejects.toThrow(/you may not/)
  expect(refused).toHaveBeenCalledTimes(2)

  await signIn('customer_admin')
  const change = () => updateExpected('terminals', terminalId, { is_active: true }, { is_active: false })
  expect(await change()).toMatchObject({ id: terminalId, is_active: false })
  await expect(change()).rejects.toThrow(/in the meantime/)
  await deleteRow('terminals', terminalId)
  await expect(deleteRow('terminals', terminalId)).rejects.toThrow(/no longer exists/)
  stopListening()
})
