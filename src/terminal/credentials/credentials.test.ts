import 'fake-indexeddb/auto'
import { beforeEach, expect, it } from 'vitest'
import { createShell } from '@/core/shell/standIn'
import { toBase64 } from '@/shared/base64'
import {
  clearLockedCredentials,
  loadLockedCredentials,
  maskLoginName,
  saveLockedCredentials,
} from './lockedCredentials'
import { requireSecureStorage, SECURE_STORAGE_UNAVAILABLE_MESSAGE } from './secureStorage'

const KEY = 'terminal_locked_credentials'
const TILL = {
  username: 'Café-Müller',
  password: 'geheim és 1234',
  terminalId: 't1',
  terminalCode: 'CPT-01',
  tenantId: 'c1',
  branchId: 'b1',
  kind: 'pos' as const,
}
const stored = () => JSON.parse(localStorage.getItem(KEY)!)

beforeEach(() => {
  localStorage.clear()
  window.tillora = undefined
})

// The shell holds the same record as local storage, and clearing has to remove both, or the
// credentials would survive in the copy.
it('signs a registered terminal in again without keeping its password readable', async () => {
  const { bridge } = createShell('desktop')
  window.tillora = bridge
  await saveLockedCredentials(TILL)
  expect(await loadLockedCredentials()).toMatchObject(TILL)
  expect((await bridge.secureStore!.get!())![KEY]).toBe(localStorage.getItem(KEY))
  expect(atob(stored().p.split(':')[1])).not.toContain('1234')

  await clearLockedCredentials()
  expect(await loadLockedCredentials()).toBeNull()
  expect(await bridge.secureStore!.get!()).not.toHaveProperty(KEY)
})

// The older password has no "device:" prefix. The first load decodes it and saves it encrypted;
// the second proves that the new form can be read.
it('protects the password of an older record when it reads it', async () => {
  localStorage.setItem(
    KEY,
    JSON.stringify({ u: toBase64('till-01'), p: toBase64('old-password'), tid: 't1' }),
  )
  expect(await loadLockedCredentials()).toMatchObject({ username: 'till-01', password: 'old-password' })
  expect(stored().p).toMatch(/^device:/)
  expect(await loadLockedCredentials()).toMatchObject({ password: 'old-password', terminalId: 't1' })
})

it('asks for the credentials again on a device that has lost its key, or never had it', async () => {
  await saveLockedCredentials(TILL)
  const copied = localStorage.getItem(KEY)!
  // Deleting can succeed because every use of the key closes its connection afterwards.
  await new Promise((resolve) => {
    indexedDB.deleteDatabase('tillora_device').onsuccess = resolve
  })
  // Loading makes a new key here, and AES-GCM rejects what the old one encrypted, which ends as
  // null and not as an error.
  expect(await loadLockedCredentials()).toBeNull()
  localStorage.setItem(KEY, JSON.stringify({ ...JSON.parse(copied), p: undefined }))
  expect(await loadLockedCredentials()).toBeNull()
})

it('keeps credentials off an Android terminal whose secure storage does not work', async () => {
  const { bridge, controls } = createShell('android')
  window.tillora = bridge
  await expect(requireSecureStorage()).resolves.toBeUndefined()
  // An explicit "available: false" outweighs the other two answers.
  bridge.secureStore!.health = async () => ({ encrypted: true, healthy: true, available: false })
  await expect(requireSecureStorage()).rejects.toThrow(SECURE_STORAGE_UNAVAILABLE_MESSAGE)
  // Saving gives up silently, while requireSecureStorage throws.
  await saveLockedCredentials(TILL)
  expect(localStorage.getItem(KEY)).toBeNull()
  expect(controls.calls.some(({ member }) => member === 'secureStore.set')).toBe(false)
})

// Ten characters show the first three and last two, with five dots between. Before an @ at least
// two dots stand, even after a single letter.
it.each([
  ['', ''],
  ['abcd', 'a•••'],
  ['terminal01', 'ter•••••01'],
  ['jo@shop.co.za', 'jo••@shop.co.za'],
  ['j@shop.co.za', 'j••@shop.co.za'],
])('shows "%s" as "%s"', (name, shown) => expect(maskLoginName(name)).toBe(shown))
