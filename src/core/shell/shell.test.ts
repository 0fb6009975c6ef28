import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { getAndroidDeviceId } from './androidDevice'
import { getDeviceTrust, getOrCreateDeviceId, saveDeviceTrust } from './deviceTrust'
import { canNativePrint, escposToBase64, nativePrintRaw } from './printBridge'
import { clearShellCreds, mirrorToShell, rehydrateFromShell } from './shellCreds'
import { createShell, type ShellKind } from './standIn'

/**
 * Replaces whatever shell was there. A second call within a test gives new controls with an empty
 * call list, but finds the secure store as the first shell left it.
 */
function insideShell(kind: ShellKind) {
  const { bridge, controls } = createShell(kind)
  window.tillora = bridge
  return controls
}

beforeEach(() => localStorage.clear())

afterEach(() => {
  window.tillora = undefined
  vi.restoreAllMocks()
})

describe('credentials kept in the shell', () => {
  it('come back when the page has lost them, and never replace newer ones', async () => {
    insideShell('desktop')
    localStorage.setItem('terminal_session', 'monday')
    localStorage.setItem('terminal_locked_credentials', 'locked')
    await mirrorToShell()
    // The shell still holds monday here. Rehydration may fill only the key that is missing, so the
    // locked credentials return while tuesday stays.
    localStorage.setItem('terminal_session', 'tuesday')
    localStorage.removeItem('terminal_locked_credentials')
    await rehydrateFromShell()
    expect(localStorage.getItem('terminal_session')).toBe('tuesday')
    expect(localStorage.getItem('terminal_locked_credentials')).toBe('locked')
  })

  it('stay away after signing out', async () => {
    insideShell('android')
    localStorage.setItem('terminal_session', 'monday')
    await mirrorToShell()
    localStorage.removeItem('terminal_session')
    // A wiped page must not wipe the shell's copy, so only this call may.
    await mirrorToShell()
    // Without this call the rehydration below would bring monday back: the second mirroring found
    // nothing to copy and returned before it reached the store.
    await clearShellCreds(['terminal_session'])
    await rehydrateFromShell()
    expect(localStorage.getItem('terminal_session')).toBeNull()
  })

  it.each(['android', 'desktop'] as const)(
    'a store that refuses to write stops trading only on Android: %s',
    async (kind) => {
      insideShell(kind)
      // The reply has no error text, so mirrorToShell falls back to its own message, the one
      // expected below.
      window.tillora!.secureStore!.set = async () => ({ ok: false })
      localStorage.setItem('terminal_session', 'monday')
      if (kind === 'android') await expect(mirrorToShell()).rejects.toThrow('Secure terminal storage failed.')
      else await mirrorToShell()
    },
  )
})

it('keeps one device id, also when an older record lacks its own', () => {
  localStorage.setItem('terminal_device_trust', '{"v":1,"terminalId":"t1"}')
  expect(getDeviceTrust()).toBeNull()
  const deviceId = getOrCreateDeviceId()
  saveDeviceTrust({ ...getDeviceTrust()!, terminalId: 't2', tenantId: 'c1' })
  expect(getOrCreateDeviceId()).toBe(deviceId)
  expect(getDeviceTrust()).toMatchObject({ v: 2, terminalId: 't2', tenantId: 'c1' })
  // The stored record also carries the tenant under the name customerId.
  expect(JSON.parse(localStorage.getItem('terminal_device_trust')!)).toMatchObject({ customerId: 'c1' })
})

it('remembers the Android device id for when the app does not give it', async () => {
  insideShell('android')
  const deviceId = await getAndroidDeviceId()
  window.tillora!.getDeviceId = async () => undefined
  expect(await getAndroidDeviceId()).toBe(deviceId)
  // With no shell at all the answer is null, even though an id was remembered a moment ago.
  window.tillora = undefined
  expect(await getAndroidDeviceId()).toBeNull()
})

describe('notifications of the desktop shell', () => {
  /** The forwarders are registered when the module loads, as the page does. */
  async function loadBridge(kind: ShellKind | null) {
    // Without the reset a second import would return the module already loaded, with its
    // forwarders tied to an earlier shell. The new shell must be in place before the import, as
    // registration happens during it.
    vi.resetModules()
    const controls = kind && insideShell(kind)
    return { controls, ...(await import('./desktopBridge')) }
  }

  it('reach every screen that listens, until it closes', async () => {
    const { controls, onDesktopOnlineChange } = await loadBridge('desktop')
    const [first, second] = [vi.fn(), vi.fn()]
    const removeFirst = onDesktopOnlineChange(first)
    const removeSecond = onDesktopOnlineChange(second)
    controls!.raise('onOnlineChange', { online: false })
    removeFirst()
    controls!.raise('onOnlineChange', { online: true })
    removeSecond()
    controls!.raise('onOnlineChange', { online: false })
    // Listeners get the bare boolean, not the payload object. The first was removed after one
    // notification, the second after two, so the third reaches neither.
    expect(first.mock.calls).toEqual([[false]])
    expect(second.mock.calls).toEqual([[false], [true]])
  })

  it('and everything else is neutral in a browser and in a shell that fails', async () => {
    const browser = await loadBridge(null)
    browser.onDesktopShowToast(vi.fn())()
    expect(await browser.getDesktopOnlineStatus()).toBeNull()
    expect(await browser.readDesktopUpdateLog()).toBe('')

    const broken = await loadBridge('desktop')
    const fail = () => {
      throw new Error('old shell')
    }
    // The members are swapped after the import, so loading succeeds and only the later calls fail.
    // They throw at once instead of rejecting, which the bridge must survive as well.
    Object.assign(window.tillora!, { getNetOnline: fail, syncLog: { read: fail }, journal: { append: fail } })
    const complaint = vi.spyOn(console, 'error').mockImplementation(() => {})
    expect(await broken.getDesktopOnlineStatus()).toBeNull()
    expect(await broken.readDesktopSyncLog()).toBe('')
    await broken.journalAppend({ kind: 'test' })
    expect(complaint).toHaveBeenCalledWith('[desktopJournal] append failed', expect.any(Error))
  })
})

describe('printing through Windows', () => {
  it('sends every byte as it is, and cuts what is no byte', () => {
    // The euro sign is U+20AC; only its low byte AC is kept. Characters up to FF pass unchanged.
    expect(atob(escposToBase64('\x1b@\x00\xff€'))).toBe('\x1b@\x00\xff\xac')
  })

  it('passes on why a slip did not print', async () => {
    await expect(nativePrintRaw('Kitchen', 'x')).rejects.toThrow('Native printing not available')
    const controls = insideShell('desktop')
    vi.spyOn(console, 'info').mockImplementation(() => {})
    await nativePrintRaw('Kitchen', 'x', { timeoutMs: 6000 })
    expect(controls.calls.at(-1)!.args).toEqual(['Kitchen', btoa('x'), { timeoutMs: 6000 }])
    controls.printError = 'Out of paper'
    await expect(nativePrintRaw('Kitchen', 'x')).rejects.toThrow('Out of paper')
    insideShell('android')
    expect(canNativePrint()).toBe(false)
  })
})
