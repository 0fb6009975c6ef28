/*
 * Checks that signing a person out removes the trust of everybody on the device, even when the
 * session can't be ended and the server can't be told. Trust is kept by the real module, while the
 * server and the session are mocked.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { callServerFunction } from '@/core/serverFunctions'
import { endSession } from '@/core/session/browserSession'
import { trustBrowser, trustedBrowserSecret } from '@/core/session/mfaDevice'
import { signOutPerson } from './signOutPerson'

vi.mock('@/core/serverFunctions', () => ({ callServerFunction: vi.fn() }))
vi.mock('@/core/session/browserSession', () => ({ endSession: vi.fn(), explainSignOut: vi.fn() }))
vi.mock('@/core/activityLog/activityLog', () => ({ logTerminalActivity: vi.fn() }))

beforeEach(() => void vi.spyOn(console, 'warn').mockReturnValue())

it('leaves nobody on a terminal whose password alone would open his office, also without a line', async () => {
  trustBrowser('owner', 'secret of the owner')
  trustBrowser('manager', 'secret of the manager')
  vi.mocked(endSession).mockRejectedValue(new Error('Failed to fetch'))
  // Fails only once: the first secret isn't delivered, and the second call shows that the loop
  // goes on.
  vi.mocked(callServerFunction).mockRejectedValueOnce(new Error('Failed to fetch'))
  // Also asserts that it doesn't reject.
  await signOutPerson()
  expect(trustedBrowserSecret('owner')).toBeNull()
  expect(trustedBrowserSecret('manager')).toBeNull()
  const told = vi.mocked(callServerFunction).mock.calls.map(([, body]) => body)
  expect(told).toHaveLength(2)
  expect(told).toContainEqual({ browser_secret: 'secret of the owner' })
})
