import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, vi } from 'vitest'
import { scan } from '@/testing/scanner'
import { PosSerialPicker } from './PosSerialPicker'

vi.mock('./serials', async (original) => ({
  ...(await original<typeof import('./serials')>()),
  readStockUnits: async (productId: string) => [{ id: `${productId}-1`, serial_number: `${productId}-1` }],
}))

it('takes what is scanned after another product was tapped', async () => {
  const onConfirm = vi.fn()
  const lines = ['Phone', 'Watch'].map((name) => ({
    productId: name,
    name,
    quantity: 1,
    trackingMode: 'serial',
  }))
  render(
    <QueryClientProvider client={new QueryClient()}>
      <PosSerialPicker open onOpenChange={() => {}} lines={lines} onConfirm={onConfirm} />
    </QueryClientProvider>,
  )
  await screen.findByText('Phone-1')
  await scan('Phone-1')
  await userEvent.click(screen.getByRole('button', { name: /^Watch/ }))
  await screen.findByText('Watch-1')
  await scan('Watch-1')
  await userEvent.click(screen.getByRole('button', { name: /^Confirm/ }))
  expect(onConfirm).toHaveBeenCalledExactlyOnceWith({
    Phone: { unitIds: ['Phone-1'], labels: ['Phone-1'] },
    Watch: { unitIds: ['Watch-1'], labels: ['Watch-1'] },
  })
})
