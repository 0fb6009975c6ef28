import { act, fireEvent, render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { CookieConsentBanner } from './CookieConsentBanner'

const logged = vi.hoisted(() => [] as Record<string, unknown>[])
vi.mock('../backendClient', () => ({
  backendClient: {
    from: () => ({ insert: async (row: Record<string, unknown>) => ({ error: logged.push(row) && null }) }),
  },
}))

beforeEach(() => {
  vi.useFakeTimers()
  localStorage.clear()
  logged.length = 0
})
afterEach(() => void vi.useRealTimers())

async function visit() {
  const page = render(
    <MemoryRouter>
      <CookieConsentBanner />
    </MemoryRouter>,
  )
  await act(() => vi.advanceTimersByTimeAsync(1500))
  await act(() => vi.dynamicImportSettled())
  return page
}

it.each([
  [['Accept All'], { consent_given: true, analytics: true, marketing: true }],
  [['Close and reject all'], { consent_given: false, analytics: false, marketing: false }],
  [['Customize', 'Save Preferences'], { consent_given: true, analytics: false, marketing: false }],
])('a visitor who presses %s is not asked again', async (buttons, expected) => {
  const page = await visit()
  for (const name of buttons) fireEvent.click(screen.getByRole('button', { name }))
  expect(logged).toMatchObject([{ ...expected, essential: true }])
  expect(JSON.parse(localStorage.getItem('tillora_cookie_consent')!)).toMatchObject({
    analytics: expected.analytics,
  })
  page.unmount()
  await visit()
  expect(screen.queryByRole('button')).toBeNull()
})
