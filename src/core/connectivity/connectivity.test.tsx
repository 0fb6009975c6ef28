/*
 * Checks how the device decides whether it has a line, and what the badge and the route guard show
 * when it has none. Fetch and navigator.onLine are replaced, and the addresses asked for are
 * collected in order. The tracker keeps its state on window, so that is reset before each test.
 * IndexedDB is simulated by the first import, for the queue that the badge counts.
 */
import 'fake-indexeddb/auto'
import { act, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { Link, MemoryRouter, useLocation } from 'react-router'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { offlineStorage, STORES } from '../offline/offlineStorage'
import { installNetworkTracker, markNetworkOk, probeConnectivity } from './connectivity'
import { OfflineBadge } from './OfflineBadge'
import { OfflineRouteGuard } from './OfflineRouteGuard'

const onLine = vi.spyOn(navigator, 'onLine', 'get')
let requests: string[]
/**
 * Looked up at each request, so a test may replace it after the stub is in place.
 */
let answer: (address: string) => Promise<Response>

beforeEach(() => {
  requests = []
  answer = async () => new Response('', { status: 200 })
  onLine.mockReturnValue(true)
  // With the flag still set the tracker would not install itself again, and the new stub would go
  // unwatched.
  window.__networkTrackerInstalled = undefined
  // A time left by an earlier test would count as a recent reply, and the probe would send no
  // request.
  window.__lastNetworkOkAt = undefined
  vi.stubGlobal('fetch', (address: string) => {
    requests.push(new URL(address, window.location.href).pathname)
    return answer(address)
  })
})

afterEach(() => {
  vi.unstubAllGlobals()
})

describe('whether there is a line', () => {
  it('believes the browser when it says no, whatever came before', async () => {
    // By itself this recent reply would be enough for a yes, which shows that the browser's no is
    // looked at first.
    markNetworkOk()
    onLine.mockReturnValue(false)
    expect(await probeConnectivity()).toBe(false)
    expect(requests).toEqual([])
  })

  it('asks one address after the other until any of them answers', async () => {
    answer = async (address) => {
      if (address.includes('health')) throw new TypeError('Failed to fetch')
      // Any status below 500 proves a line, even a refusal.
      return new Response('', { status: 401 })
    }
    expect(await probeConnectivity()).toBe(true)
    expect(requests).toEqual(['/auth/v1/health', '/rest/v1/'])
    expect(await probeConnectivity()).toBe(true)
    // Still two: the first probe noted the time of its reply, and the second is content with that.
    expect(requests).toHaveLength(2)
  })

  it('does not take a reply from before the clock was set back for a recent one', async () => {
    answer = async () => new Response('', { status: 503 })
    // An hour ahead of the clock. A plain difference would be -3,600,000, less than the 180,000
    // allowed, and so pass as recent; the absolute value does not.
    window.__lastNetworkOkAt = Date.now() + 3_600_000
    expect(await probeConnectivity()).toBe(false)
    // Three addresses of the backend and then the public one, each answering 503.
    expect(requests).toHaveLength(4)
  })

  it.each([
    ['/rest/v1/sales', 404, true],
    ['/rest/v1/sales', 503, false],
    // The service worker answers these, with or without a line.
    ['/storage/v1/object/public/products/bread.webp', 200, false],
    ['/assets/index-a1b2.js', 200, false],
    ['http://192.168.1.50/cgi-bin/epos/service.cgi', 200, false],
  ])('a reply from %s with status %i counts: %s', async (address, status, counts) => {
    // Relative addresses resolve against the page, so the row with 404 counts only where the
    // backend has the page's own origin.
    answer = async () => new Response('', { status })
    installNetworkTracker()
    await window.fetch(address)
    expect(window.__lastNetworkOkAt !== undefined).toBe(counts)
  })
})

/**
 * An output element has the role status by itself, as the badge has. The tests tell them apart by
 * name, which this one lacks.
 */
const Path = () => <output>{useLocation().pathname}</output>

describe('without a line', () => {
  async function open(path: string) {
    onLine.mockReturnValue(false)
    // None of these has a synced or status field, so all three count as waiting.
    await offlineStorage.bulkSet(STORES.PENDING_SALES, [{ id: 'a' }, { id: 'b' }, { id: 'c' }])
    render(
      <MemoryRouter initialEntries={[path]}>
        <OfflineBadge />
        <OfflineRouteGuard>
          <Path />
          <Link to="/online-orders">Reports</Link>
        </OfflineRouteGuard>
      </MemoryRouter>,
    )
    // The guard loads its dialog by a dynamic import. Without waiting for it, a blocked page could
    // look unblocked.
    await act(() => vi.dynamicImportSettled())
  }

  it.each([
    ['/', false, true],
    ['/pos', false, true],
    ['/kds/branch/station', false, true],
    ['/terminal-login', false, true],
    ['/kiosk', false, false],
    ['/customer-display', false, false],
    ['/auth', false, true],
    ['/count/c0ffee', false, true],
    ['/dashboard', true, true],
  ])('%s is blocked: %s, says so: %s', async (path, blocked, badge) => {
    await open(path)
    await vi.waitFor(() => expect(screen.queryByRole('alertdialog') !== null).toBe(blocked), 15_000)
    // An open alert dialog hides the rest of the page from assistive technology, so on a blocked
    // page the badge is found only with hidden.
    expect(screen.queryByRole('status', { name: 'Offline mode', hidden: true }) !== null).toBe(badge)
  })

  it('leads back to the till, and opens again when the connection has come and gone', async () => {
    await open('/dashboard')
    // The number comes from an asynchronous read, so the title is without it at first.
    const badge = await screen.findByTitle('Offline — sales saved locally · 3 queued')
    expect(badge).toHaveTextContent('3')
    await userEvent.click(screen.getByRole('button', { name: 'Return to POS' }))
    expect(screen.getByRole('status', { name: '' })).toHaveTextContent('/pos')
    expect(screen.queryByRole('alertdialog')).toBeNull()

    // The new path makes the guard decide afresh, and the notice opens again though the line never
    // came back.
    await userEvent.click(screen.getByRole('link', { name: 'Reports' }))
    expect(await screen.findByRole('alertdialog')).toBeVisible()
    onLine.mockReturnValue(true)
    // Changing the mocked property tells nobody; the event is what makes the components look
    // again.
    await act(async () => void window.dispatchEvent(new Event('online')))
    await vi.waitFor(() => expect(screen.queryByRole('alertdialog')).toBeNull())
    expect(screen.queryByRole('status', { name: 'Offline mode' })).toBeNull()
  })
})
