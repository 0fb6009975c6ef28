/*
 * Tests the request timing and the Edge banner against a mocked backend that collects inserted
 * rows in memory. The modules keep state of their own, so each test starts with fresh ones and
 * imports them only after its stubs are in place. Fake timers then stand in for the minute that
 * samples wait before they are sent.
 */
import { act, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'

/**
 * Hoisted because `vi.mock` is moved above the imports, and its factory needs this object.
 */
const backend = vi.hoisted(() => ({ signedIn: true, rows: [] as Record<string, unknown>[] }))

vi.mock('../backendClient', () => ({
  backendClient: {
    auth: { getSession: async () => ({ data: { session: backend.signedIn ? {} : null } }) },
    from: () => ({ insert: async (rows: Record<string, unknown>[]) => backend.rows.push(...rows) }),
  },
}))

beforeEach(() => {
  // Otherwise the samples, the installed flag and the cached probe would carry over from one test
  // to the next.
  vi.resetModules()
  sessionStorage.clear()
  Object.assign(backend, { signedIn: true, rows: [] })
})

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

describe('request timing', () => {
  async function timedFetch(answer: () => Promise<Response>) {
    vi.useFakeTimers()
    // Must come before the installation, which takes hold of whatever `fetch` is there and wraps
    // it.
    vi.stubGlobal('fetch', answer)
    const { installRequestTiming } = await import('./performanceSampler')
    installRequestTiming()
    return window.fetch
  }

  it('reports failures with the address but never with what it asks for', async () => {
    const fetch = await timedFetch(async () => new Response('', { status: 500 }))
    expect((await fetch('https://backend.test/rest/v1/patrons?phone=eq.0821234567')).status).toBe(500)
    // Requests to this table aren't timed, so only the failed one leaves a row.
    await fetch('https://backend.test/rest/v1/performance_metrics')
    await vi.advanceTimersByTimeAsync(60_000)
    expect(backend.rows).toMatchObject([
      { name: 'backend.test/rest/v1/patrons', status_code: 500, success: false, route: '/' },
    ])
  })

  it('keeps one in a thousand of the calls that went well and fast, and says so', async () => {
    const fetch = await timedFetch(async () => new Response(''))
    // A fast call is kept when the random number times 1000 is below 1: 0.5 gives 500 and is
    // dropped, 0.0009 gives 0.9 and stays.
    const chance = vi.spyOn(Math, 'random').mockReturnValue(0.5)
    await fetch('https://backend.test/dropped')
    chance.mockReturnValue(0.0009)
    await fetch('https://backend.test/kept')
    await vi.advanceTimersByTimeAsync(60_000)
    expect(backend.rows).toMatchObject([{ name: 'backend.test/kept', context: { one_in: 1000 } }])
  })

  it('counts a call that nobody answers as failed, and not one that the page takes back or leaves', async () => {
    const fetch = await timedFetch(async () => {
      throw new DOMException('signal is aborted without reason', 'AbortError')
    })
    const clock = vi.spyOn(performance, 'now')
    // The clock is read at the start and at the failure. An abort after 200 ms is below the limit
    // of 3000 and counts as taken back; the 8000 ms below count as a failure.
    clock.mockReturnValueOnce(0).mockReturnValueOnce(200)
    await expect(fetch('https://backend.test/typed-on')).rejects.toThrow('aborted')
    clock.mockReturnValueOnce(0).mockReturnValueOnce(8_000)
    await expect(fetch('https://backend.test/timed-out')).rejects.toThrow('aborted')
    window.dispatchEvent(new Event('pagehide'))
    // A failed call is recorded only after a second, so half a second after leaving there is
    // nothing yet.
    await vi.advanceTimersByTimeAsync(500)
    expect(backend.rows).toEqual([])
    // One second until the failure is recorded and sixty until it is sent.
    await vi.advanceTimersByTimeAsync(61_000)
    expect(backend.rows).toMatchObject([
      { name: 'backend.test/timed-out', success: false, duration_ms: 8000 },
    ])
  })

  it('hands on a lost connection as it came, and keeps nothing for somebody who signs in later', async () => {
    backend.signedIn = false
    const lost = new TypeError('Failed to fetch')
    const fetch = await timedFetch(() => Promise.reject(lost))
    await expect(fetch('https://backend.test/')).rejects.toBe(lost)
    await vi.advanceTimersByTimeAsync(61_000)
    backend.signedIn = true
    // The first flush found no session and threw the sample away, so a full minute after signing
    // in still sends nothing.
    await vi.advanceTimersByTimeAsync(60_000)
    expect(backend.rows).toEqual([])
  })
})

describe('the Edge banner', () => {
  async function openBanner(userAgent: string) {
    vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(userAgent)
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    const { EdgeCompatBanner } = await import('./EdgeCompatBanner')
    return render(<EdgeCompatBanner />)
  }

  it('shows where the browser takes away what signing in needs, until it is dismissed', async () => {
    const { unmount } = await openBanner('Chrome/140 Edg/140')
    await userEvent.click(screen.getByRole('button', { name: 'Dismiss' }))
    expect(screen.queryByRole('alert')).toBeNull()
    unmount()
    // The storage isn't cleared within a test, so the new banner finds the dismissal of the first.
    await openBanner('Chrome/140 Edg/140')
    expect(screen.queryByRole('alert')).toBeNull()
  })

  it('stays away in other browsers, whatever fails', async () => {
    await openBanner('Chrome/140')
    // The message matches what the banner listens for, so only the check for Edge keeps it away.
    act(() => void window.dispatchEvent(new ErrorEvent('error', { message: 'Auth network failure' })))
    expect(screen.queryByRole('alert')).toBeNull()
  })
})
