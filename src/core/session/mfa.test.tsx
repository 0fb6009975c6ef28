/*
 * Renders the real guard in an in-memory router, with `useAuth` replaced by a stub that answers
 * from one shared object the tests change.
 */
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { MemoryRouter, Route, Routes, useLocation } from 'react-router'
import { beforeEach, expect, it, vi } from 'vitest'
import { MfaRouteGuard } from './MfaRouteGuard'

const auth = vi.hoisted(() => ({ user: null as object | null, isConfirmed: false, confirm: vi.fn() }))
// Spread anew at each call, so a changed `auth` shows at the next render; `loading: false` takes
// the guard past its skeleton.
vi.mock('./AuthProvider', () => ({ useAuth: () => ({ ...auth, loading: false }) }))

function SignIn() {
  return <p>Sign in, then {useLocation().state?.returnTo}</p>
}

function openBackOffice() {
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
}

// The first test leaves `user` null, which would send the second to the sign-in page.
beforeEach(() => void Object.assign(auth, { user: { id: 'u1' }, isConfirmed: true }))

it('opens for who is signed in, and leads others back here afterwards', () => {
  openBackOffice()
  expect(screen.getByText('Back office')).toBeVisible()
  auth.user = null
  // The first render stays in the document beside this one, so 'Back office' could still be found.
  openBackOffice()
  expect(screen.getByText('Sign in, then /dashboard?tab=sales')).toBeVisible()
})

it('stays closed while nobody can tell whether a code is needed', async () => {
  auth.isConfirmed = false
  openBackOffice()
  expect(screen.queryByText('Back office')).toBeNull()
  await userEvent.click(screen.getByRole('button', { name: 'Try again' }))
  expect(auth.confirm).toHaveBeenCalled()
})
