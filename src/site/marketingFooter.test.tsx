/*
 * Renders the footer inside the application frame with the router standing on the legal page,
 * clicks the pricing link and checks where the router has gone.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { createMemoryRouter, RouterProvider } from 'react-router'
import { afterEach, expect, it } from 'vitest'
import { SiteInApplication } from '@/core/site/SiteInApplication'
import { MarketingFooter } from './MarketingFooter'

// Puts the shared window address back, or the next test would start on the legal page's hash.
afterEach(() => window.history.replaceState(null, '', '/'))

it('leads from a legal page on a terminal to the first page, and not out of the application', () => {
  window.history.replaceState(null, '', '/#/legal')
  const element = (
    <SiteInApplication>
      <MarketingFooter />
    </SiteInApplication>
  )
  // A memory router doesn't read the window's address, so the legal page is named here a second
  // time.
  const router = createMemoryRouter([{ path: '*', element }], { initialEntries: ['/legal'] })
  render(<RouterProvider router={router} />)
  fireEvent.click(screen.getByRole('link', { name: 'Pricing' }))
  expect(router.state.location).toMatchObject({ pathname: '/', hash: '#pricing' })
})
