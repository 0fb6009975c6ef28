import { render, screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, it, vi } from 'vitest'
import { clearTerminalActivityLog, getTerminalActivityLog } from '@/core/activityLog/activityLog'
import ConnectivityDiagnosticDialog from './ConnectivityDiagnosticDialog'

afterEach(() => vi.unstubAllGlobals())

it('names the layer that fails, also to the activity log, and begins anew with each run', async () => {
  let isBackendWell = false
  // Looks at isBackendWell on each call, so that changing the variable is enough for the second
  // run.
  vi.stubGlobal('fetch', async (address: string, { mode }: RequestInit) => {
    if (address.includes('/rest/') && !isBackendWell) return new Response('', { status: 503 })
    if (address.includes('/auth/') && !isBackendWell) throw new TypeError('Failed to fetch')
    // A refusal is still an answer: 401 counts as reachable, and the row shows the number.
    if (address.startsWith(location.origin)) return new Response('', { status: 401 })
    // As browsers treat a stranger that has nothing to say about who may read its answers.
    if (mode !== 'no-cors') throw new TypeError('Failed to fetch')
    // This response has status 0, which the outcome text leaves out: 'OK · ms' with no number
    // between.
    return Response.error()
  })
  clearTerminalActivityLog()
  render(<ConnectivityDiagnosticDialog open onOpenChange={() => {}} />)
  const run = () => userEvent.click(screen.getByRole('button', { name: 'Run diagnostic' }))
  // The middle dot occurs in outcome texts alone, so it picks that line from each row.
  const rows = () => screen.getAllByRole('listitem').map((row) => within(row).getByText(/·/).textContent)

  await run()
  await screen.findByText(/^✗ One or more endpoints failed/)
  // Durations differ from run to run, so their digits are removed before comparing.
  expect(rows().map((text) => text?.replace(/\d+ms/, 'ms'))).toEqual([
    'OK · ms',
    'OK · ms',
    'OK · 401 · ms',
    'FAIL · Failed to fetch · ms',
    'FAIL · HTTP 503 · ms',
  ])
  expect(getTerminalActivityLog().map(({ level, message }) => `${level}: ${message}`)).toEqual([
    'success: Internet (Google 204) diagnostic OK',
    'success: Cloudflare DNS diagnostic OK',
    'success: Tillora site diagnostic OK',
    'error: Backend Auth diagnostic FAILED',
    'error: Backend REST diagnostic FAILED',
  ])

  isBackendWell = true
  await run()
  await screen.findByText(/^✓ All endpoints reachable/)
  // No failure of the first run may remain beside the new verdict.
  expect(screen.queryByText(/FAIL/)).toBeNull()
})
