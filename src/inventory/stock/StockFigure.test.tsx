/*
 * Plays one visit to an editable stock figure from start to end with the write mocked: leaving it
 * untouched, typing while the stock changes, a failed write and a second try.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, vi } from 'vitest'
import { StockFigure } from './StockFigure'
import { type StockRow, updateStockField } from './stock'

vi.mock('@/core/session/AuthProvider', () => ({ useAuth: () => ({ user: null }) }))
vi.mock('./stock', () => ({ updateStockField: vi.fn() }))

const flour = { id: 'flour', product_name: 'Flour', quantity: 5 } as StockRow

/**
 * The button gives Tab somewhere to go, so that the field loses focus.
 */
const drawn = (row: StockRow) => (
  <QueryClientProvider client={new QueryClient()}>
    <StockFigure row={row} field="quantity" label="Current Stock" onSaved={() => {}} />
    <button type="button">Next</button>
  </QueryClientProvider>
)

it('writes once what was typed, keeps it through sales and failures, and writes nothing for a visit', async () => {
  vi.mocked(updateStockField)
    .mockRejectedValueOnce(new TypeError('Failed to fetch'))
    .mockResolvedValue({} as never)
  const user = userEvent.setup()
  const { rerender } = render(drawn(flour))
  const field = screen.getByRole('textbox', { name: 'Current Stock of Flour' })
  await user.click(field)
  await user.tab()
  expect(updateStockField).not.toHaveBeenCalled()

  await user.click(field)
  await user.keyboard('12')
  // A sale arrives in the middle of typing; the new 4 must not replace the 12 already entered.
  rerender(drawn({ ...flour, quantity: 4 }))
  await user.keyboard('.75')
  await user.tab()
  await waitFor(() => expect(field).toBeInvalid())
  expect(field).toHaveValue('12.75')
  await user.type(field, '{Enter}')
  // The draft is dropped after the successful write, and the field shows its row again, which
  // still says 4 because onSaved does nothing here.
  await waitFor(() => expect(field).toHaveValue('4'))
  expect(vi.mocked(updateStockField).mock.calls).toEqual([
    ['flour', 'quantity', 12.75],
    ['flour', 'quantity', 12.75],
  ])
})
