/*
 * Runs the landing page in a memory router with an invented session and price list. It checks the
 * redirect of a signed-in user, the price and sign-up link, and the scroll lock of the menu. Each
 * test sets the session first and then calls `open`.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { createMemoryRouter, RouterProvider } from 'react-router'
import { beforeEach, expect, it, vi } from 'vitest'
import { ROUTES } from '@/core/routes/routes'

/**
 * Vitest lifts `vi.mock` above the imports, so what a factory uses must be hoisted with it.
 */
const session = vi.hoisted(() => ({ user: null as object | null, loading: false }))
vi.mock('@/core/session/AuthProvider', () => ({ useAuth: () => session }))
vi.mock('../siteApi', () => ({
  readPublicRows: async () => [
    { id: '1', slug: 'free', monthly_price: 0, yearly_price: 0 },
    { id: '2', slug: 'build', monthly_price: 1499, yearly_price: 14990 },
    { id: '3', slug: 'starter', monthly_price: 749, yearly_price: 7490 },
    { id: '4', slug: 'franchisor', monthly_price: 1, yearly_price: 1 },
  ],
}))

// Changes the object in place, because the mocked `useAuth` hands out this very one.
beforeEach(() => void Object.assign(session, { user: null, loading: false }))

async function open() {
  // Goes through the route table, so the entry for `/` and its loader are tried as well.
  const { default: LandingPage } = await ROUTES.find(({ path }) => path === '/')!.load!()
  // The router starts at the last entry, `/`, with `/legal` behind it to go back to.
  const router = createMemoryRouter(
    [
      { path: '/', Component: LandingPage },
      { path: '*', element: null },
    ],
    { initialEntries: ['/legal', '/'] },
  )
  const page = render(<RouterProvider router={router} />)
  return { ...page, router }
}

it('leads whoever is signed in to his work, and not back here', async () => {
  session.user = {}
  const { router } = await open()
  await vi.waitFor(() => expect(router.state.location.pathname).toBe('/dashboard'))
  // One step back reaches `/legal` only if the redirect replaced the entry for `/`. Had it been
  // pushed, this would lead to `/` again.
  await router.navigate(-1)
  expect(router.state.location.pathname).toBe('/legal')
})

it('names the cheapest paid plan of the price list, and leads to the form for signing up', async () => {
  const { router } = await open()
  // Of the four rows 749 is expected, although free costs 0 and franchisor 1: neither of those may
  // count as the cheapest paid plan.
  expect(await screen.findByText('R749/m excl. VAT')).toBeVisible()
  fireEvent.click(screen.getAllByRole('link', { name: 'Start Trial' })[0]!)
  expect(router.state.location).toMatchObject({ pathname: '/auth', search: '?mode=signup' })
})

it('holds the page still under the open menu, until the menu or the page is left', async () => {
  const { unmount } = await open()
  const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))
  press('Open menu')
  expect(document.body.style.overflow).toBe('hidden')
  fireEvent.click(screen.getAllByRole('link', { name: 'Pricing' })[1]!)
  expect(document.body.style.overflow).toBe('')
  press('Open menu')
  // The menu is open again here, so only the cleanup on unmounting can release the body.
  unmount()
  expect(document.body.style.overflow).toBe('')
})
