import { act, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { MemoryRouter, Route, Routes, useLocation } from 'react-router'
import { beforeEach, expect, it, vi } from 'vitest'
import { MfaRouteGuard } from './MfaRouteGuard'
import { markMfaDeviceTrusted } from './mfaDevice'

type Reply = { data: { sms_mfa_enabled: boolean } | null; error: { message: string } | null }
const backend = vi.hoisted(() => ({ user: null as { id: string } | null, reply: {} as Reply }))

vi.mock('./AuthProvider', () => ({ useAuth: () => ({ user: backend.user, loading: false }) }))
vi.mock('../backendClient', () => {
  const query = { select: () => query, eq: () => query, maybeSingle: async () => backend.reply }
  return { backendClient: { from: () => query } }
})

function SignIn() {
  return <p>Sign in, then {useLocation().state?.returnTo}</p>
}

async function openBackOffice() {
  render(
    <MemoryRouter initialEntries={['/dashboard?tab=sales']}>
      <Routes>
        <Route path="/auth" element={<SignIn />} />
        <Route
          path="/dashboard"
          element={
            <MfaRouteGuard>
              <p>Back office</p>
            </MfaRouteGuard>
          }
        />
      </Routes>
    </MemoryRouter>,
  )
  await act(async () => {})
}

const enabled: Reply = { data: { sms_mfa_enabled: true }, error: null }
const HOUR = 3_600_000

beforeEach(() => {
  localStorage.clear()
  sessionStorage.clear()
  Object.assign(backend, { user: { id: 'u1' }, reply: enabled })
})

it.each<[string, () => void, string]>([
  ['nobody is signed in', () => Object.assign(backend, { user: null }), 'Sign in, then /dashboard?tab=sales'],
  ['the code is still missing', () => {}, 'Sign in, then /dashboard?tab=sales'],
  [
    'the user has no second factor',
    () => Object.assign(backend, { reply: { data: null, error: null } }),
    'Back office',
  ],
  ['the code was entered in this tab', () => sessionStorage.setItem('mfa_verified', 'true'), 'Back office'],
  ['the device was trusted 23 hours ago', () => trustedHoursAgo(23), 'Back office'],
  ['the device was trusted 25 hours ago', () => trustedHoursAgo(25), 'Sign in, then /dashboard?tab=sales'],
])('when %s', async (_, prepare, expected) => {
  prepare()
  await openBackOffice()
  expect(screen.getByText(expected)).toBeVisible()
})

function trustedHoursAgo(hours: number): void {
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() - hours * HOUR)
  markMfaDeviceTrusted('u1')
  now.mockRestore()
}

it('stays closed while nobody can tell whether a code is needed', async () => {
  backend.reply = { data: null, error: { message: 'Failed to fetch' } }
  await openBackOffice()
  expect(screen.queryByText('Back office')).toBeNull()
  backend.reply = { data: { sms_mfa_enabled: false }, error: null }
  await userEvent.click(screen.getByRole('button', { name: 'Try again' }))
  expect(await screen.findByText('Back office')).toBeVisible()
})
