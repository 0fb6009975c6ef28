/*
 * Drives the whole lookup page by keyboard, with the till and the session mocked. Each scan leaves
 * a pending promise in a shared map under its barcode, and the test settles it when it likes,
 * which lets answers arrive out of order or fail.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act, render, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { MemoryRouter } from 'react-router'
import { beforeEach, expect, it, vi } from 'vitest'
import { ServerFunctionError } from '@/core/serverFunctions'
import { PriceLookupPage } from './PriceLookupPage'

/**
 * Hoisted because the mock factories are moved above the imports and use this map.
 */
const asked = vi.hoisted(
  () => new Map<string, { answer: (reply: object) => void; fail: (error: Error) => void }>(),
)
vi.mock('@/device/terminalProxy', () => ({
  // The empty barcode of the enabled check resolves at once; real codes wait for the test.
  askAtTill: (_: string, __: string, { barcode }: { barcode: string }) =>
    barcode
      ? new Promise((answer, fail) => asked.set(barcode, { answer, fail }))
      : Promise.resolve({ isEnabled: true, product: null }),
}))
vi.mock('@/terminal/session/usePOSSession', () => ({
  usePOSSession: () => ({ session: { branch_id: 'b1' } }),
}))

const cola = {
  name: 'Cola',
  sku: null,
  imageUrl: null,
  price: 16.5,
  stock: 7,
  soldUnit: 'each',
  packQty: 1,
  label: null,
}
const answer = (barcode: string, product: object | null, isEnabled = true) =>
  act(async () => asked.get(barcode)!.answer({ isEnabled, product }))

beforeEach(async () => {
  // Otherwise a promise of the previous test could be settled by mistake.
  asked.clear()
  render(
    <QueryClientProvider client={new QueryClient()}>
      <MemoryRouter>
        <PriceLookupPage />
      </MemoryRouter>
    </QueryClientProvider>,
  )
  // Scans are typed into whatever has the focus, so the field must have it first.
  await vi.waitFor(() => expect(screen.getByPlaceholderText('Scan a barcode…')).toHaveFocus())
})

const scan = (code: string) => userEvent.keyboard(`${code}{Enter}`)

it('shows the item that was scanned last, whichever answer comes first', async () => {
  // The space is normalized away: the answer below is filed under 600100.
  await scan('600 100')
  await scan('600200')
  await answer('600200', { ...cola, name: 'Mince', soldUnit: 'kg', price: 130, stock: 2.5 })
  // The older scan is answered last and must not replace Mince.
  await answer('600100', cola)
  expect(screen.getByRole('heading', { name: 'Mince' })).toBeVisible()
  expect(screen.getByText('/kg')).toBeVisible()
  expect(screen.getByText('2.500 kg in stock')).toBeVisible()
  expect(screen.getByPlaceholderText('Scan a barcode…')).toHaveValue('')
})

it('tells an item that nobody sells from a line that is gone', async () => {
  await scan('4711')
  await answer('4711', null)
  // Title and code are separate elements, so their texts join without a space.
  expect(screen.getByRole('status')).toHaveTextContent('No product found4711')
  await scan('600100')
  // The old result goes as soon as the next scan starts, before any answer.
  expect(screen.queryByText('4711')).toBeNull()
  await act(async () =>
    asked.get('600100')!.fail(new ServerFunctionError('The server timed out', 'connection', null, {})),
  )
  expect(screen.getByRole('status')).toHaveTextContent('Lookup failed')
  expect(screen.queryByText('No product found')).toBeNull()
})

it('closes when the office takes it out of use', async () => {
  await scan('600100')
  // The reply's false flag closes the page, not its missing product.
  await answer('600100', null, false)
  expect(await screen.findByRole('heading', { name: 'Lookup station disabled' })).toBeVisible()
})
