import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createShell, type ShellKind } from '../shell/standIn'
import { runBootMigrations } from './bootMigrations'
import { checkTerminalVersionPin } from './terminalVersionPin'

beforeEach(() => {
  localStorage.clear()
  for (const method of ['log', 'info', 'warn'] as const)
    vi.spyOn(console, method).mockImplementation(() => {})
})

afterEach(() => {
  vi.restoreAllMocks()
  // Stubbed globals are not undone by `restoreAllMocks`, so a replaced `fetch` would reach the
  // next test.
  vi.unstubAllGlobals()
  vi.useRealTimers()
  window.tillora = undefined
  window.history.replaceState(null, '', '/')
  document.body.innerHTML = ''
})

describe('when a new build may replace the page', () => {
  const MINUTE = 60_000
  // The idle limit is five minutes and includes its end: 4 minutes are 240,000 ms and too few, 5
  // are 300,000 ms and enough. The till refuses even after 60.
  it.each<[ShellKind | 'browser', string, number, boolean]>([
    ['browser', '/dashboard', 0, true],
    ['browser', '/pos', 60, false],
    ['browser', '/POS/', 60, false],
    ['browser', '/kiosk', 4, false],
    ['browser', '/kiosk', 5, true],
    ['browser', '/customer-display', 0, true],
    ['android', '/pos', 60, false],
    ['android', '/kitchen', 0, true],
    ['desktop', '/pos', 60, false],
    ['desktop', '/terminal-login', 4, false],
    ['desktop', '/terminal-login', 5, true],
    ['desktop', '/kiosk', 4, false],
    ['desktop', '/kiosk', 5, true],
    ['desktop', '/customer-display', 0, true],
  ])('%s on %s, untouched for %i minutes: %s', async (where, route, idleMinutes, expected) => {
    // The clock must be faked before the import below, because `versionCheck` reads
    // `performance.now()` as its last input while it loads.
    vi.useFakeTimers({ toFake: ['performance'] })
    window.tillora = where === 'browser' ? undefined : createShell(where).bridge
    // In a browser the route is the path; in a shell it stands in the hash, here with a query that
    // must not count as part of it.
    window.history.replaceState(null, '', where === 'browser' ? route : `/?shell=${where}#${route}?x=1`)
    // Gives each row a freshly loaded module, whose idle time starts at zero.
    vi.resetModules()
    const { mayReload } = await import('./versionCheck')
    vi.advanceTimersByTime(idleMinutes * MINUTE)
    expect(mayReload()).toBe(expected)
  })

  it('not while somebody fills in a form', async () => {
    vi.useFakeTimers({ toFake: ['performance'] })
    vi.resetModules()
    const { mayReload } = await import('./versionCheck')
    // The button lies in an open dialog but has no focus, so the dialog alone has to hold back the
    // first reload.
    document.body.innerHTML = '<input><div role="dialog" data-state="open"><button>VAT</button></div>'
    expect(mayReload()).toBe(false)
    document.querySelector('[role=dialog]')!.remove()
    expect(mayReload()).toBe(true)
    document.querySelector('input')!.focus()
    expect(mayReload()).toBe(false)

    // A price check and a terminal's sign-in never give up the focus of their field.
    vi.advanceTimersByTime(5 * MINUTE)
    // Idle time doesn't release a focused field on `/`, where it may belong to a half-filled form.
    expect(mayReload()).toBe(false)
    for (const path of ['/lookup', '/terminal-login']) {
      window.history.replaceState(null, '', path)
      expect(mayReload()).toBe(true)
    }
  })
})

describe('settings kept by an older release', () => {
  it('move to where this one looks for them', async () => {
    localStorage.setItem('receiptPrinter.b1.t1', 'EPSON')
    localStorage.setItem('receiptPrinter.b1.t2', 'STAR')
    localStorage.setItem('pos.receiptPrinter.b2.t1.web', 'own')
    localStorage.setItem('pos.openCashSession.cache', 'stale')
    // Not a number, so it is read as version 0 and all three steps run.
    localStorage.setItem('tillora.appDataVersion', 'abc')
    expect(await runBootMigrations()).toMatchObject({ from: 0, to: 30, ran: { length: 3 } })
    // The steps build on each other: 15 moves `receiptPrinter.b1.t1` under `pos.`, then 30 copies
    // it to the `.web` key and leaves the shorter one in place. A key that already ends in `.web`
    // is passed over, so `own` survives.
    expect({ ...localStorage }).toEqual({
      'pos.receiptPrinter.b1.t1': 'EPSON',
      'pos.receiptPrinter.b1.t1.web': 'EPSON',
      'pos.receiptPrinter.b1.t2': 'STAR',
      'pos.receiptPrinter.b1.t2.web': 'STAR',
      'pos.receiptPrinter.b2.t1.web': 'own',
      'tillora.appDataVersion': '30',
    })
  })

  // From 20, step 15 is skipped while 28 and 30 run. A stored 41 is above the latest step and
  // isn't written over.
  it.each([
    ['20', 2, '30'],
    ['30', 0, '30'],
    // Going back a release must not make the next one repeat its own steps.
    ['41', 0, '41'],
  ])('from version %s: %i steps', async (stored, steps, after) => {
    localStorage.setItem('tillora.appDataVersion', stored)
    expect((await runBootMigrations()).ran).toHaveLength(steps)
    expect(localStorage.getItem('tillora.appDataVersion')).toBe(after)
  })

  it('keep a printer that a full device could not move', async () => {
    localStorage.setItem('receiptPrinter.b1.t1', 'EPSON')
    // Replaced on the prototype, since assigning to `localStorage` itself would store an entry.
    // The old key is in place by then; the move fails at its write, before it gets to the removal.
    vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
      throw new DOMException('full', 'QuotaExceededError')
    })
    await runBootMigrations()
    expect(localStorage.getItem('receiptPrinter.b1.t1')).toBe('EPSON')
  })
})

describe('the version of the Windows shell', () => {
  const pin = { minShell: '1.0.146', recommendedShell: '1.0.152' }
  // Both bounds are inclusive: a version equal to one is not below it. Only the row below the
  // minimum may call the updater.
  it.each([
    ['1.0.145', 'below-minimum', 1],
    ['1.0.146', 'below-recommended', 0],
    ['1.0.152', 'ok', 0],
  ])('%s is %s', async (shellVersion, status, updaterCalls) => {
    const { bridge, controls } = createShell('desktop')
    window.tillora = { ...bridge, shellVersion }
    vi.stubGlobal('fetch', async () => Response.json(pin))
    expect(await checkTerminalVersionPin()).toMatchObject({ status, shellVersion })
    expect(controls.calls).toHaveLength(updaterCalls)
  })

  it('is unknown when the file is missing, and no matter outside the shell', async () => {
    const fetch = vi.fn(async () => new Response('', { status: 404 }))
    vi.stubGlobal('fetch', fetch)
    expect(await checkTerminalVersionPin()).toMatchObject({ status: 'no-shell' })
    // Shows that the check returns before it asks for the file; the same 404 becomes an error once
    // a shell is there.
    expect(fetch).not.toHaveBeenCalled()
    window.tillora = createShell('desktop').bridge
    expect(await checkTerminalVersionPin()).toMatchObject({ status: 'error', error: 'HTTP 404' })
  })
})
