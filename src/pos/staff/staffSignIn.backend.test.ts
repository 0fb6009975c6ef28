import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { syncOfflineWaiterRoster } from '@/device/staff/syncRoster'
import { newDevice, withoutTimeLimits } from '@/testing/device'
import { cashier } from '@/testing/patientCashier'
import { signedInTill } from '@/testing/signedInTill'
import { till } from '@/testing/tillClient'
import {
  type Backend,
  type Client,
  clientFor,
  messagesTo,
  newTenant,
  type Person,
  startTestBackend,
  type Tenant,
} from '../../../backend/testing'
import { signInAtTill } from '../till/gates/signIn'
import { signOutWhoLeft } from '../till/gates/whoLeft'
import { tillOf } from '../till/testTill'
import { sendPhoneCode, verifyPhoneCode } from './phoneCheck'
import { readStaffBadge, signInWithStaffCode } from './staffSignIn'

vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))
vi.mock('@/core/connectivity/patience', () => import('@/testing/patientCashier'))

let backend: Backend
let tenant: Tenant
const device = newDevice()
vi.spyOn(console, 'warn').mockImplementation(() => {})

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

beforeEach(async () => {
  localStorage.clear()
  device.onLine = true
  cashier.isPatient = true
  tenant = await signedInTill(backend)
  till.client = withoutTimeLimits(till.client as Client)
})

const PHONE = '+27791234567'
const sql = (text: string, params: unknown[]) => backend.context.db.query(text, params)
const signIn = (code: string | null) => signInWithStaffCode(tenant.branchId, code!)
const checkedAgo = (hours: number | null, phone: string | null = PHONE) =>
  sql(
    `update profiles set phone = $2, phone_mfa_verified_at = now() - make_interval(hours => $3::int)
     where id = $1`,
    [tenant.people.cashier.id, phone, hours],
  )

it('asks once a day for the phone of whoever signs in with a code', async () => {
  const { id, waiterCode } = tenant.people.cashier
  const cases: [hours: number | null, phone: string | null, expected: object][] = [
    [23, PHONE, { outcome: 'signed in', staff: { id, waiter_code: waiterCode } }],
    [25, PHONE, { outcome: 'phone check', phone: PHONE }],
    [null, PHONE, { outcome: 'phone check', phone: PHONE }],
    [23, 'ask Sipho', { outcome: 'phone check', phone: null }],
  ]
  for (const [hours, phone, expected] of cases) {
    await checkedAgo(hours, phone)
    expect(await signIn(` ${waiterCode} `)).toMatchObject(expected)
  }
  await sql('update customers set is_demo = true where id = $1', [tenant.id])
  expect(await signIn(waiterCode)).toMatchObject({ outcome: 'signed in' })
})

describe('the roster on the device', () => {
  beforeEach(async () => {
    await syncOfflineWaiterRoster(tenant.branchId, tenant.id)
  })

  it('lets staff sell without a line, but never those whom the backend turns away', async () => {
    const { id, waiterCode } = tenant.people.cashier
    await sql('delete from user_assignments where user_id = $1', [id])
    expect(await signIn(waiterCode)).toMatchObject({ outcome: 'refused', reason: 'Invalid waiter code' })
    till.client = {
      functions: { invoke: async () => ({ error: { message: 'Failed to fetch' } }) },
    }
    expect(await signIn(waiterCode)).toMatchObject({ outcome: 'signed in', staff: { id } })
    expect(await signIn('9999')).toMatchObject({ reason: 'Lookup failed: Failed to fetch' })
  })

  it('decides by itself on a line that hangs, and then asks there no more for a while', async () => {
    const { cashier: person, waiter } = tenant.people
    const invoke = vi.fn(() => new Promise(() => {}))
    till.client = { functions: { invoke } }
    cashier.isPatient = false
    const enter = async (code: string | null) => {
      const { outcome } = await signIn(code)
      return { outcome, asked: invoke.mock.calls.length }
    }
    expect(await enter(person.waiterCode)).toEqual({ outcome: 'signed in', asked: 1 })
    expect(await enter(waiter.waiterCode)).toEqual({ outcome: 'signed in', asked: 1 })
    // Somebody who is new is known to the backend alone.
    expect(await enter('9999')).toMatchObject({ outcome: 'refused', asked: 2 })
  })

  it('knows at the second try whom a slow backend has named too late', async () => {
    const { id, waiterCode } = tenant.people.cashier
    await checkedAgo(1)
    localStorage.setItem(`offline_waiters_${tenant.branchId}`, '{"waiters":[]}')
    const { client } = till as { client: Client }
    const invoke = async (...call: Parameters<Client['functions']['invoke']>) => {
      const reply = await client.functions.invoke(...call)
      await new Promise((resolve) => setTimeout(resolve, 1000))
      return reply
    }
    till.client = { functions: { invoke } }
    cashier.isPatient = false
    expect(await signIn(waiterCode)).toMatchObject({ reason: 'Lookup failed: The server timed out' })
    await vi.waitFor(
      async () => expect(await signIn(waiterCode)).toMatchObject({ outcome: 'signed in', staff: { id } }),
      10_000,
    )
  })

  it('takes five wrong codes, then none for a while, not even the right one, and twice as long after each more', async () => {
    device.onLine = false
    const { cashier, branch_manager } = tenant.people
    const guess = async (...codes: string[]) => {
      const reason = 'Offline — this PIN is not in the cached roster'
      for (const code of codes) expect(await signIn(code)).toEqual({ outcome: 'refused', reason })
    }
    const now = vi.spyOn(Date, 'now')
    const pass = (seconds: number) => now.mockReturnValue(Date.now() + seconds * 1000)
    pass(0)
    await guess('1', '2', '3', '4')
    for (const wait of ['30 seconds', '60 seconds', '2 minutes', '4 minutes', '8 minutes', '15 minutes']) {
      await guess('5')
      for (const { waiterCode } of [cashier, branch_manager]) {
        expect(await signIn(waiterCode)).toMatchObject({
          reason: expect.stringContaining(`Wait ${wait} and`),
        })
      }
      pass(Number.parseInt(wait, 10) * (wait.endsWith('seconds') ? 1 : 60))
    }
    expect(await signIn(cashier.waiterCode)).toMatchObject({ outcome: 'signed in' })
    now.mockRestore()
  })

  it('keeps the lock of the backend when the line is gone', async () => {
    const { waiterCode } = tenant.people.cashier
    for (let guess = 0; guess < 5; guess++) await signIn('none')
    const reason = expect.stringMatching(/Wait \d+ seconds and/)
    const closed = { outcome: 'refused', reason, lockedUntil: expect.any(Number) }
    expect(await signIn(waiterCode)).toEqual(closed)
    device.onLine = false
    expect(await signIn(waiterCode)).toEqual(closed)
  })

  it('forgives a slip, but not guesses between which somebody enters his own code', async () => {
    device.onLine = false
    const own = tenant.people.waiter.waiterCode
    const enter = async (...codes: (string | null)[]) => {
      let last = ''
      for (const code of codes) last = (await signIn(code)).outcome
      return last
    }
    for (let time = 0; time < 6; time++) expect(await enter('41', own)).toBe('signed in')
    expect(await enter('1', '2', '3', own, '4', '5', '6', own)).toBe('refused')
  })
})

describe('somebody whom head office takes on or dismisses', () => {
  const head = async (name: string, body: object) => {
    const owner = await clientFor(backend, tenant.people.customer_admin)
    const { data } = await owner.functions.invoke(name, { body })
    expect(data.error).toBeUndefined()
    return data
  }
  const readStaff = () => syncOfflineWaiterRoster(tenant.branchId, tenant.id)

  it('signs in at once, and without a line after the next roster', async () => {
    const { userId } = await head('invite-staff', {
      fullName: 'Nandi Zwane',
      role: 'cashier',
      customerId: tenant.id,
      branchId: tenant.branchId,
      waiterCode: '84271',
    })
    await sql('update profiles set phone = $2, phone_mfa_verified_at = now() where id = $1', [userId, PHONE])
    const badge = readStaffBadge(JSON.stringify({ type: 'staff_login', code: '84271', name: 'Nandi Zwane' }))
    expect(await signIn(badge)).toMatchObject({ outcome: 'signed in', staff: { id: userId } })
    localStorage.removeItem(`offline_waiters_${tenant.branchId}`)
    await readStaff()
    device.onLine = false
    expect(await signIn(badge)).toMatchObject({ outcome: 'signed in', staff: { id: userId } })
  })

  it('serves the customer before him to the end, and the till then asks for a code', async () => {
    const { cashier, waiter } = tenant.people
    const pos = tillOf(tenant)
    const stop = signOutWhoLeft(pos)
    await readStaff()
    signInAtTill(pos, { id: cashier.id, full_name: cashier.fullName })
    for (const name of ['Pie', 'Cola', 'Cake']) {
      pos.cart.addToCart({ productId: name, name, price: 10 })
    }
    await head('delete-user', { userId: waiter.id })
    await head('delete-user', { userId: cashier.id })
    await readStaff()
    expect(pos.read().staff.activeWaiter?.id).toBe(cashier.id)
    void pos.ask('payment')
    pos.cart.clearCart()
    expect(pos.read().staff.activeWaiter?.id).toBe(cashier.id)
    pos.close('payment')
    expect(pos.read().staff).toMatchObject({ activeWaiter: null, launcherOverlayOpen: true })
    stop()
  })
})

describe('the phone check at the till', () => {
  const codeSentTo = async (phone: string) => (await messagesTo(backend, phone))[0]!.body.slice(0, 6)

  it('stores the number of whoever has just signed in there, once its code was entered', async () => {
    const { id, waiterCode } = tenant.people.cashier
    const person = { branchId: tenant.branchId, userId: id }
    await signIn(waiterCode)
    expect(await sendPhoneCode(person, '079 123 4567')).toBe('+27****4567')
    await expect(verifyPhoneCode(person, '12345')).rejects.toThrow('6-digit')
    const code = await codeSentTo(PHONE)
    await expect(verifyPhoneCode(person, code === '000000' ? '000001' : '000000')).rejects.toThrow(
      'not right',
    )
    expect(await signIn(waiterCode)).toMatchObject({ outcome: 'phone check', phone: null })
    await verifyPhoneCode(person, code)
    expect(await signIn(waiterCode)).toMatchObject({ outcome: 'signed in' })

    const stranger = (await newTenant(backend)).people.cashier
    await expect(sendPhoneCode({ ...person, userId: stranger.id }, PHONE)).rejects.toThrow('does not work')
    // He would have the colleague's code texted to his own phone.
    const colleague = { ...person, userId: tenant.people.waiter.id }
    await expect(sendPhoneCode(colleague, PHONE)).rejects.toThrow('enter your PIN again')
    await sql(
      `update internal.people_at_tills set entered_at = now() - interval '1 hour' where user_id = $1`,
      [id],
    )
    await expect(sendPhoneCode(person, PHONE)).rejects.toThrow('enter your PIN again')
  })

  it('sets a number from elsewhere for the person himself, or by who administers him', async () => {
    localStorage.clear()
    const { branch_manager: manager, cashier, customer_admin: owner } = tenant.people
    const set = async (caller: Person, userId: string) => {
      till.client = withoutTimeLimits(await clientFor(backend, caller))
      return sendPhoneCode({ branchId: tenant.branchId, userId }, PHONE)
    }
    expect(await set(manager, manager.id)).toBe('+27****4567')
    expect(await set(owner, manager.id)).toBe('+27****4567')
    await expect(set(manager, cashier.id)).rejects.toThrow('number of somebody else')
  })

  it('moves no number that also guards a back-office account', async () => {
    const { cashier, waiter } = tenant.people
    const person = { branchId: tenant.branchId, userId: cashier.id }
    await signIn(cashier.waiterCode)
    await sendPhoneCode(person, '0791110000')
    const sentBefore = await codeSentTo('+27791110000')
    await sql('update profiles set phone = $3 where id in ($1, $2)', [cashier.id, waiter.id, PHONE])
    await sql('delete from auth.users where id = $1', [waiter.id])
    const move = async ({ id, waiterCode }: Person) => {
      await signIn(waiterCode)
      return sendPhoneCode({ branchId: tenant.branchId, userId: id }, '0820000000')
    }
    await expect(verifyPhoneCode(person, sentBefore)).rejects.toThrow('back-office account')
    await expect(move(cashier)).rejects.toThrow('back-office account')
    expect(await move(waiter)).toBe('+27****0000')
  })
})

it('reads staff badges, and no other code', () => {
  const cases: [text: string, code: string | null][] = [
    ['{"type":"staff_login","code":"1234"}', '1234'],
    [' AB-1234 ', 'AB-1234'],
    ['1234', null],
    ['null', null],
    ['{"type":"terminal","code":"1234"}', null],
  ]
  for (const [text, code] of cases) expect(readStaffBadge(text)).toBe(code)
})
