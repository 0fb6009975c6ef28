/*
 * Runs the dialog with a voucher larger and one smaller than the sale, from the scanned code to a
 * refusal, checking the figures, the button and the error on the way.
 */
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, vi } from 'vitest'
import { RedeemVoucherDialog } from './RedeemVoucherDialog'

it.each([
  ['more than the sale', 50, 30, ['−R30.00', 'R20.00'], 'Apply R30.00 Voucher'],
  [
    'less than the sale',
    30,
    50,
    ['−R30.00', 'Remaining R20.00 must be paid by cash/card'],
    'Apply R30.00 Voucher',
  ],
])(
  'says what a voucher over %s pays, and keeps one that was refused',
  async (_, balance, saleTotal, texts, button) => {
    const voucher = { id: 'v', code: 'VCH-1', balance }
    const onFind = vi.fn(async () => voucher)
    // Refuses every time, so the button found again below under the same name shows that the
    // voucher outlives a failed attempt and can be tried once more.
    const onApply = vi.fn(() => Promise.reject(new Error('Only R5.00 is left on this voucher')))
    render(<RedeemVoucherDialog open onOpenChange={() => {}} {...{ saleTotal, onFind, onApply }} />)
    // As a scanner types it.
    await userEvent.keyboard('vch-1{Enter}')
    // Typed in lower case but looked up in capitals, and Enter alone starts the search.
    expect(onFind).toHaveBeenCalledExactlyOnceWith('VCH-1')
    for (const text of texts) expect(await screen.findByText(text)).toBeVisible()
    await userEvent.click(screen.getByRole('button', { name: button }))
    expect(await screen.findByText('Only R5.00 is left on this voucher')).toBeVisible()
    expect(screen.getByRole('button', { name: button })).toBeEnabled()
  },
)
