/*
 * Runs the terminal's sign-in against a test backend, to pin down when the backend's word counts
 * and when the device may decide by what it remembers. Each test starts with a new tenant, empty
 * local storage and a branch manager signed in on the device. It then changes the backend's rows
 * or cuts the line, tries again, and looks at the session, the kept credentials and the trust that
 * are left. `opensOffline` is the usual probe for whether the device would still let somebody in.
 */
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { readTenantTheme } from '@/core/portal/tenantTheme'
import { getDeviceTrust } from '@/core/shell/deviceTrust'
import { readTerminalSession } from '@/device/terminalSession'
import { newDevice } from '@/testing/device'
import { till } from '@/testing/tillClient'
import {
  type Backend,
  clientFor,
  newTenant,
  startTestBackend,
  type Tenant,
  terminalLogin,
} from '../../../backend/testing'
import { loadLockedCredentials } from '../credentials/lockedCredentials'
import { bootstrapIdentity, fetchBootstrap } from '../session/terminalBootstrap'
import { type Credentials, signInTerminal } from './terminalSignIn'

// Lets a test choose who is signed in on the device, by setting `till.client`.
vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))

let backend: Backend
let tenant: Tenant
let login: Credentials
const device = newDevice()
vi.spyOn(console, 'warn').mockImplementation(() => {})

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

beforeEach(async () => {
  localStorage.clear()
  device.onLine = true
  tenant = await newTenant(backend)
  login = await terminalLogin(backend, tenant)
  // Who sets a terminal up on a new device. The first sign-in sends him home.
  till.client = await clientFor(backend, tenant.people.branch_manager)
})

const sql = (text: string, params: unknown[]) => backend.context.db.query(text, params)
/**
 * `login` isn't updated, so a test that calls this goes on with the old password.
 */
const changedPassword = () => terminalLogin(backend, tenant, 'a-new-password')
const switchedOff = () => sql('update terminals set is_active = false where id = $1', [tenant.terminalId])
/**
 * The row stays and is marked. A test further down deletes it instead, for a device that the
 * backend has lost.
 */
const deviceRevoked = () =>
  sql('update terminal_trusted_devices set revoked_at = now() where terminal_id = $1', [tenant.terminalId])

/** Whether the device alone lets these credentials in. */
async function opensOffline(credentials = login): Promise<boolean> {
  device.onLine = false
  // Any failure counts as false, whatever its reason. Success has a side effect: it opens a
  // session, which the callers may look at afterwards.
  const accepted = await signInTerminal(credentials).then(
    () => true,
    () => false,
  )
  device.onLine = true
  return accepted
}

it('signs in without a network with exactly what it signed in with before', async () => {
  // Nothing is remembered yet, so even the right credentials are refused.
  expect(await opensOffline()).toBe(false)
  expect(await signInTerminal(login)).toMatchObject({ kind: 'pos' })
  expect(readTerminalSession()?.offline_login).toBeUndefined()
  // The comparison is exact: one blank at the end is enough for a refusal.
  expect(await opensOffline({ ...login, username: `${login.username} ` })).toBe(false)
  expect(await opensOffline({ ...login, password: 'something-else' })).toBe(false)
  expect(await opensOffline()).toBe(true)
  expect(readTerminalSession()).toMatchObject({
    terminal_id: tenant.terminalId,
    branch_id: tenant.branchId,
    customer_id: tenant.id,
    offline_login: true,
  })
})

it('sends home who set the terminal up, and needs nobody from then on', async () => {
  const client = await clientFor(backend, tenant.people.branch_manager)
  // The handle is kept, so that the person's session can be examined after the sign-in has ended
  // it.
  till.client = client
  await signInTerminal(login)
  expect((await client.auth.getSession()).data.session).toBeNull()
  // Nobody is signed in any more: this and the theme below have to be readable without a person.
  expect(await fetchBootstrap(bootstrapIdentity(readTerminalSession())!)).toMatchObject({ branch: {} })
  await sql('insert into tenant_themes (tenant_id, primary_hsl) values ($1, $2)', [tenant.id, '330 80% 40%'])
  expect(await readTenantTheme(tenant.id)).toMatchObject({ primary_hsl: '330 80% 40%' })
})

it('asks for a manager on a new device, and sends home whoever is signed in there instead', async () => {
  const client = await clientFor(backend, tenant.people.waiter)
  till.client = client
  // A waiter's session doesn't activate a device. The same refusal ends that session, so that a
  // manager can sign in next.
  await expect(signInTerminal(login)).rejects.toMatchObject({ needsManager: true })
  expect((await client.auth.getSession()).data.session).toBeNull()
  expect(readTerminalSession()).toBeNull()
  expect(await opensOffline()).toBe(false)
})

describe('while the browser believes that there is a line', () => {
  // The next case signs in for real first, so the faked fetch must not outlive its own.
  afterEach(() => vi.restoreAllMocks())

  // A lost line and a 503 count as no answer, and so does a 200 with an empty body, which confirms
  // nothing. The other three are answers, and the device must not overrule them.
  it.each([
    [null, true],
    [503, true],
    [200, true],
    [401, false],
    [403, false],
    [429, false],
  ])('decides by itself only when nobody answers: %s', async (status, accepted) => {
    // Gives the device something to remember; without it no case could be accepted.
    await signInTerminal(login)
    vi.spyOn(globalThis, 'fetch').mockImplementation(async () => {
      if (status === null) throw new TypeError('Failed to fetch')
      return new Response('{}', { status })
    })
    const result = signInTerminal(login)
    // This wording shows that the device decided although it wasn't offline; without a line the
    // message would be another one.
    if (accepted) expect((await result).message).toBe('Trusted terminal sign-in accepted')
    else await expect(result).rejects.toThrow()
  })
})

// Pulling the cable after the refusal must not be a way in.
it.each([
  ['its password was changed', changedPassword, true],
  ['the terminal was switched off', switchedOff, false],
  ['the device was reported lost', deviceRevoked, false],
])('is forgotten by its device once the backend has refused it: %s', async (_, change, staysActivated) => {
  // Registers the device first, so that these credentials would open it offline if the refusal
  // below left them in place.
  await signInTerminal(login)
  await change()
  // The refusal itself makes the device forget, so it has to come before the offline attempt.
  await expect(signInTerminal(login)).rejects.toMatchObject({ shutOut: true })
  expect(await opensOffline()).toBe(false)
  expect(readTerminalSession()).toBeNull()
  // The cashier was told the new password. Only without this does a manager have to come and sign in first.
  expect(getDeviceTrust()?.terminalId !== undefined).toBe(staysActivated)
})

it('stays registered after a typing error', async () => {
  await signInTerminal(login)
  // Differs from the remembered password, so the backend's "wrong" says nothing about the
  // remembered one. Only a refusal of exactly the kept pair would mean that it is outdated.
  await expect(signInTerminal({ ...login, password: 'typing-eror' })).rejects.toThrow('wrong')
  expect(await loadLockedCredentials()).toMatchObject(login)
  expect(await opensOffline()).toBe(true)
})

describe('a till at work', () => {
  // Reads the session at each call, so it has to run while one is open.
  const bootstrap = () => fetchBootstrap(bootstrapIdentity(readTerminalSession())!)

  it('waits for a manager when the backend has lost its device', async () => {
    await signInTerminal(login)
    await sql('delete from terminal_trusted_devices where terminal_id = $1', [tenant.terminalId])
    // Work that is already going on is refused in the same way as a new sign-in, and the session
    // ends with it.
    await expect(bootstrap()).rejects.toMatchObject({ needsManager: true })
    expect(readTerminalSession()).toBeNull()
  })

  it('goes on while nobody answers, and is signed out when its terminal was switched off', async () => {
    await signInTerminal(login)
    await switchedOff()
    // The terminal is already switched off by now, but with every request failing the device can't
    // learn of it.
    const request = vi.spyOn(globalThis, 'fetch').mockRejectedValue(new TypeError('Failed to fetch'))
    // Null stands for no answer, which must not end the session.
    expect(await bootstrap()).toBeNull()
    // From here on the backend can be reached again, and its refusal arrives.
    request.mockRestore()
    expect(readTerminalSession()).not.toBeNull()
    await expect(bootstrap()).rejects.toThrow('switched off')
    expect(readTerminalSession()).toBeNull()
  })
})
