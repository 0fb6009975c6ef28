// The shell stands on the page before anything of the application runs.
vi.hoisted(() => vi.stubEnv('VITE_SHELL', 'desktop'))

import '@/core/shell/standIn'
import { act, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { MemoryRouter } from 'react-router'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { DesktopUpdateState } from '@/core/shell/bridge'
import { notify } from '@/ui/layers/toast'
import { probeEndpoint } from './backendProbes'
import DesktopUpdatePrompt from './DesktopUpdatePrompt'

const shell = window.shellStandIn!
/**
 * Wrapped in act so that React has drawn the new state before the next expectation looks at the
 * page.
 */
const report = (state: Partial<DesktopUpdateState>) => act(() => shell.raise('onUpdateState', state))
const goOnline = (online: boolean) => {
  // The hook takes its first value from the browser and later ones from the shell's event, so both
  // must say the same. The async act also lets the questions settle that the hook asks after a
  // change.
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(online)
  return act(async () => shell.raise('onOnlineChange', { online }))
}

/**
 * Holds the two fields that takeReport needs to open the dialog: downloaded and a version.
 */
const READY = { downloaded: true, phase: 'ready', version: '1.0.160' }

async function openPage(path = '/pos') {
  render(
    <MemoryRouter initialEntries={[path]}>
      <DesktopUpdatePrompt />
    </MemoryRouter>,
  )
  // Lets the promises settle that the first effect started, so that a late answer does not
  // overwrite a report raised by the test.
  await act(async () => {})
}

// The void matters: Vitest runs a function returned from beforeEach as clean-up, and a spy is a
// function.
beforeEach(() => void vi.spyOn(notify, 'error'))
afterEach(() => void vi.restoreAllMocks())

it('asks once for each version, and never without a line', async () => {
  await openPage()
  await goOnline(false)
  // Dropped for the dialog while offline, but the version is not marked as asked. That is why the
  // same report opens it after the reconnection below.
  report(READY)
  expect(screen.queryByRole('alertdialog')).toBeNull()
  await goOnline(true)
  report(READY)
  await userEvent.click(screen.getByRole('button', { name: 'Install later' }))
  // The same version with a new progress value is merged into the state and must not ask again.
  report({ ...READY, progress: 100 })
  expect(screen.queryByRole('alertdialog')).toBeNull()
  report({ ...READY, version: '1.0.161' })
  expect(screen.getByRole('alertdialog')).toHaveAccessibleName('Tillora update v1.0.161 is ready to install')
  await goOnline(false)
  expect(screen.queryByRole('alertdialog')).toBeNull()
  expect(screen.queryByRole('button')).toBeNull()
})

it('gives the till back when the installer does not start', async () => {
  await openPage()
  report(READY)
  // No error text comes with the refusal, which leads to the 'Unknown error' expected below.
  vi.spyOn(window.tillora!, 'installUpdate').mockResolvedValue({ ok: false })
  await userEvent.click(screen.getByRole('button', { name: 'Install now' }))
  expect(notify.error).toHaveBeenCalledWith('Update install did not start', { description: 'Unknown error' })
  expect(screen.queryByText('Installing update')).toBeNull()
})

it('covers the till while it is replaced, but no page that customers see', async () => {
  await openPage()
  // The capitals are deliberate input: isUpdateBusy looks for "already running" in either case.
  report({ installing: true, statusText: 'Update ALREADY RUNNING elsewhere' })
  expect(screen.queryByText('Installing update')).toBeNull()
  report({ installing: true, statusText: 'Copying files' })
  expect(screen.getByText('Installing update')).toBeVisible()
  await userEvent.click(screen.getByRole('button', { name: 'Hide screen' }))
  expect(screen.queryByText('Installing update')).toBeNull()

  // The first prompt is still mounted with its screen hidden, so text found after this report
  // would come from the customer page.
  await openPage('/customer-display')
  report({ installing: true, statusText: 'Copying files' })
  expect(screen.queryByText('Installing update')).toBeNull()
})

// Below 500 the server is taken to work, even if it refuses the request or doesn't know the path.
it.each([
  [401, true],
  [404, true],
  [503, false],
])('takes an answer with status %i for a connection: %s', async (status, ok) => {
  vi.spyOn(window, 'fetch').mockResolvedValue(new Response(null, { status }))
  expect(await probeEndpoint('/rest/v1/', {})).toMatchObject({ ok, status })
})

it('tells why nobody answered', async () => {
  vi.spyOn(window, 'fetch').mockRejectedValue(new TypeError('Failed to fetch'))
  // No status is expected, since no response came. The time varies and is checked by type alone.
  expect(await probeEndpoint('/rest/v1/')).toEqual({
    ok: false,
    ms: expect.any(Number),
    error: 'Failed to fetch',
  })
})
