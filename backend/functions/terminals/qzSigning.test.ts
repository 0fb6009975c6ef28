/*
 * Tests who gets a signature or the signing key, and that key and certificate work. The first
 * three tests call the functions through clients of one shared backend and tell the cases apart by
 * status or by an empty reply. The last two make a key pair of their own and check its certificate
 * and signatures with Node's crypto.
 */
import { createPrivateKey, createVerify, X509Certificate } from 'node:crypto'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { importSigningKey, signText } from '../../../src/shared/signingKey'
import { makeSigningPair } from '../../auth/signingPair'
import {
  type Backend,
  type Client,
  clientFor,
  newPerson,
  newTenant,
  serviceClient,
  startTestBackend,
  type Tenant,
} from '../../testing'

let backend: Backend
let tenant: Tenant
beforeAll(async () => {
  backend = await startTestBackend()
  tenant = await newTenant(backend)
})
afterAll(() => backend.close())

/**
 * A function, because the tenant exists only after beforeAll has run.
 */
const strangeDevice = () => ({ terminalId: tenant.terminalId, deviceId: 'made up' })

it('signs for people of a company, and for nobody else', async () => {
  const sign = async (client: Client, terminalAuth?: object) => {
    const body = { request: 'x', terminalAuth }
    const { data, error } = await client.functions.invoke('qz-sign', { body })
    return error ? error.context.status : typeof data
  }
  const visitor = await clientFor(backend)
  // The public key alone would let any web site print on every terminal.
  expect(await sign(visitor)).toBe(401)
  // The id of a real terminal is not enough: the device has to be trusted too.
  expect(await sign(visitor, strangeDevice())).toBe(403)
  expect(await sign(await clientFor(backend, tenant.people.cashier))).toBe('string')
  // A member has an account but no role, so the lookup of roles finds no row and, without a
  // terminal, the call ends like a visitor's.
  const { data } = await serviceClient(backend).auth.admin.createUser({ email: 'member@example.co.za' })
  expect(await sign(await clientFor(backend, data.user!))).toBe(401)
})

it('signs nothing for a company on trial, nor for the one in which it trains, and keeps the key from both', async () => {
  const trial = await newTenant(backend)
  const training = await newTenant(backend)
  const { db } = backend.context
  await db.query(`insert into tenant_subscriptions (tenant_id, status) values ($1, 'trial')`, [trial.id])
  await db.query('update customers set demo_tenant_id = $2 where id = $1', [trial.id, training.id])
  const got = async ({ terminalId, people }: Tenant) => {
    // Without a trusted device the terminal would be refused as a stranger, and the trial would
    // not be tested. This runs twice for one tenant, so a conflict is ignored.
    await db.query(
      `insert into terminal_trusted_devices (terminal_id, branch_id, device_id)
       select id, branch_id, 'counter' from terminals where id = $1 on conflict do nothing`,
      [terminalId],
    )
    const terminalAuth = { terminalId, deviceId: 'counter' }
    const [visitor, cashier] = [await clientFor(backend), await clientFor(backend, people.cashier)]
    const replies = await Promise.all([
      visitor.functions.invoke('qz-sign', { body: { request: 'x', terminalAuth } }),
      cashier.functions.invoke('qz-sign', { body: { request: 'x' } }),
      visitor.functions.invoke('qz-signing-key?action=key', { body: { terminalAuth } }),
    ])
    // A company on trial gets an empty text and no error, which counts as false here.
    return replies.map(({ data }) => Boolean(data))
  }
  expect(await got(trial)).toEqual([false, false, false])
  expect(await got(training)).toEqual([false, false, false])
  // Nothing but the status changes, which shows that the trial alone held all three back.
  await db.query(`update tenant_subscriptions set status = 'active' where tenant_id = $1`, [trial.id])
  expect(await got(trial)).toEqual([true, true, true])
})

it('gives its key to no person, whatever their role', async () => {
  const administrator = await clientFor(backend, await newPerson(backend, 'super_admin'))
  // The first body names no terminal and gets a 400; the second names one with a device that
  // nobody has trusted.
  for (const body of [{}, { terminalAuth: strangeDevice() }]) {
    const { data, error } = await administrator.functions.invoke('qz-signing-key?action=key', { body })
    expect([data, error?.context.ok]).toEqual([null, false])
  }
})

it('makes a certificate that stands for itself and belongs to its key', () => {
  const pair = makeSigningPair(new Date('2035-06-01T10:00:00Z'))
  const certificate = new X509Certificate(pair.QZ_SIGNING_CERTIFICATE)
  expect(certificate.checkPrivateKey(createPrivateKey(pair.QZ_SIGNING_KEY))).toBe(true)
  expect(certificate.verify(certificate.publicKey)).toBe(true)
  expect(certificate.ca).toBe(true)
  // One that begins with zeros is refused.
  expect(certificate.serialNumber).toMatch(/^[4-7].{31}$/)
  // The start is a fixed day, so the end can be compared exactly: twenty years later, from 2035 to
  // 2055.
  expect(new Date(certificate.validTo)).toEqual(new Date('2055-06-01T10:00:00Z'))
})

it.each(['pkcs8', 'pkcs1'] as const)('signs with a key that a deployment brings as %s', async (type) => {
  const { QZ_SIGNING_KEY, QZ_SIGNING_CERTIFICATE } = makeSigningPair()
  const pem = createPrivateKey(QZ_SIGNING_KEY).export({ type, format: 'pem' }).toString()
  // The é takes two bytes in UTF-8, so the check fails if the text is signed in another encoding.
  const signature = await signText(await importSigningKey(pem), 'Café')
  const { publicKey } = new X509Certificate(QZ_SIGNING_CERTIFICATE)
  expect(createVerify('sha512').update('Café').verify(publicKey, signature, 'base64')).toBe(true)
})
