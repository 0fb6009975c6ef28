/*
 * Checks signing from end to end: a test backend and the device's own storage are used, and only
 * QZ Tray is a fake that notes whether a job was signed. Tests switch the network through
 * `device.onLine` and the backend client through `till.client`. Opening a page again loads the
 * modules anew but keeps the storage, as a reload would.
 */
import { IDBFactory } from 'fake-indexeddb'
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { newDevice, signInTerminal } from '@/testing/device'
import {
  type Backend,
  clientFor,
  newTenant,
  startTestBackend,
  type Tenant,
  trustDevice,
} from '../../../backend/testing'
import { FakeQzTray } from '../testing/fakeQzTray'

/**
 * Hoisted because `vi.mock` runs before the imports. The getter below reads the client at each
 * access, so a test can swap it later.
 */
const till = vi.hoisted(() => ({ client: null as unknown }))
vi.mock('@/core/backendClient', () => ({
  get backendClient() {
    return till.client
  },
}))

let backend: Backend
let tenant: Tenant
const device = newDevice()
for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

beforeEach(async () => {
  device.onLine = true
  localStorage.clear()
  // An empty database per test, so no signing key is left over from the one before.
  globalThis.indexedDB = new IDBFactory()
  tenant = await newTenant(backend)
  till.client = await clientFor(backend)
})

const registerTerminal = async () => signInTerminal(await trustDevice(backend, tenant))

/** Starts the page anew: what it knew is gone, what the device stores is not. */
async function openPage() {
  // Must come before the imports below, which would else return the modules already loaded, with
  // their state.
  vi.resetModules()
  const { QzTrayService } = await import('./qzTrayService')
  const { ensureOfflineSigningKey } = await import('./offlineSigningKey')
  const qz = new FakeQzTray()
  const service = new QzTrayService(async () => qz)
  const print = async () => {
    // On a busy machine the backend takes longer to answer than a customer would wait.
    await service.connect(30_000)
    await service.printRaw('Till printer', 'x')
    return qz.jobs.at(-1)!.signed
  }
  return { qz, service, print, ensureOfflineSigningKey }
}

describe('prints are signed', () => {
  it('for a registered terminal where nobody is signed in, also after a start without a network', async () => {
    await registerTerminal()
    const page = await openPage()
    expect(await page.print()).toBe(true)
    await page.ensureOfflineSigningKey()

    device.onLine = false
    // With no client left, the signature can only come from what the first page stored on the
    // device.
    till.client = null
    expect(await (await openPage()).print()).toBe(true)
  })

  it('once a terminal that started offline and unsigned has its line back', async () => {
    device.onLine = false
    const page = await openPage()
    expect(await page.print()).toBe(false)
    device.onLine = true
    await registerTerminal()
    await page.service.renewWhenOnline()
    expect(await page.print()).toBe(true)
    // One anonymous connection while offline and one made by the renewal; the last print reuses
    // the second.
    expect(page.qz.connects).toBe(2)
  })
})
