/*
 * Renders the provider against a stubbed session, scope and backend, and reads the outcome from
 * `--primary` on the root element. The stubs look at the shared `page` object when they are
 * called, so a test changes company, user or line by setting its fields. What the first opening
 * leaves in local storage is what the later ones draw on.
 */
import { render } from '@testing-library/react'
import { beforeEach, expect, it, vi } from 'vitest'
import { TenantThemeProvider } from './TenantThemeProvider'

const page = vi.hoisted(() => ({ tenantId: 'c1', user: { id: 'u1' } as object | null, line: true }))

vi.mock('../session/AuthProvider', () => ({ useAuth: () => ({ user: page.user }) }))
vi.mock('./PortalProvider', () => ({ usePortalContext: () => ({ context: { tenantId: page.tenantId } }) }))
vi.mock('../backendClient', () => {
  const rows = [{ primary_hsl: '25 95% 53%', background_hsl: '222 47% 7%' }]
  const found = async () =>
    page.line ? { data: rows, error: null } : { data: null, error: new TypeError('Failed to fetch') }
  const query = { select: () => query, eq: () => query, order: () => query, limit: found }
  const channel = { on: () => channel, subscribe: () => channel }
  return { backendClient: { from: () => query, channel: () => channel, removeChannel: async () => {} } }
})

const colour = () => document.documentElement.style.getPropertyValue('--primary')
const open = () => render(<TenantThemeProvider>{null}</TenantThemeProvider>).unmount

beforeEach(() => {
  Object.assign(page, { tenantId: 'c1', user: { id: 'u1' }, line: true })
})

it('shows the colours of last time at once, with and without a line, and to nobody else', async () => {
  const close = open()
  await vi.waitFor(() => expect(colour()).toBe('25 95% 53%'))
  close()
  expect(colour()).toBe('')

  page.line = false
  const closeOffline = open()
  // Nothing is awaited here: the layout effect paints the remembered theme within `render`, before
  // the failing read can answer.
  expect(colour()).toBe('25 95% 53%')
  closeOffline()

  page.tenantId = 'c2'
  open()()
  expect(colour()).toBe('')
  Object.assign(page, { tenantId: 'c1', user: null })
  open()
  expect(colour()).toBe('')
})
