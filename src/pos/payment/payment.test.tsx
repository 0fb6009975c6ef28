import { act, fireEvent, render, renderHook, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { describe, expect, it, vi } from 'vitest'
import { scan } from '@/testing/scanner'
import { useScannerKeys } from '../grid/useScannerKeys'
import { DiscountDialog, discountAmount } from './DiscountDialog'
import { NumericKeypad } from './NumericKeypad'
import { PaymentDialog } from './PaymentDialog'

const button = (name: string | RegExp) => screen.getByRole('button', { name })
const press = (...names: (string | RegExp)[]) =>
  names.reduce<Promise<void>>(
    (before, name) => before.then(() => userEvent.click(button(name))),
    Promise.resolve(),
  )

type Props = Partial<Parameters<typeof PaymentDialog>[0]>

function openPayment(total: number, props: Props = {}) {
  const onComplete = vi.fn()
  render(<PaymentDialog open onOpenChange={() => {}} total={total} onComplete={onComplete} {...props} />)
  return onComplete
}

describe('a payment in cash', () => {
  it('gives change, or keeps it as a tip', async () => {
    const paid = openPayment(95)
    await press('Cash', 'R50')
    // The fastest hand takes longer for the same key again; what is quicker is a worn screen.
    await new Promise((resolve) => setTimeout(resolve, 50))
    await press('R50')
    expect(screen.getByText('Change Due').parentElement).toHaveTextContent('R5.00')
    await press('Complete Sale', /^Give Change/)
    expect(paid.mock.lastCall).toEqual([{ paymentMethod: 'cash', cashTendered: 100 }])
    await press(/^Add as Tip/)
    expect(paid.mock.lastCall).toEqual([{ paymentMethod: 'cash', cashTendered: 100, tipAmount: 5 }])
  })

  it('is finished from the keyboard, and not while it falls short', async () => {
    const paid = openPayment(95)
    await userEvent.keyboard('{Enter}94.9{Enter}')
    expect(button('Complete Sale')).toBeDisabled()
    expect(paid).not.toHaveBeenCalled()
    // A cent is no change.
    await userEvent.keyboard('{Backspace}{Backspace}{Backspace}5.01{Enter}')
    expect(paid.mock.calls).toEqual([[{ paymentMethod: 'cash', cashTendered: 95.01 }]])
  })

  it('takes no scanned article for money, nor for a yes', async () => {
    const refused = vi.fn()
    renderHook(() => useScannerKeys(() => {}, refused))
    const paid = openPayment(95)
    await press('Cash')
    await userEvent.keyboard('100')
    await scan('6001000000002')
    expect(screen.getByLabelText('Cash Tendered')).toHaveValue('100')
    await userEvent.keyboard('{Enter}')
    expect(button(/^Give Change/)).toHaveFocus()
    await scan('6001000000002')
    expect(refused).toHaveBeenCalledTimes(2)
    expect(paid).not.toHaveBeenCalled()
  })

  it('is reported once while its charge runs, however long that takes, and again after a failure', async () => {
    vi.spyOn(console, 'error').mockReturnValue()
    let refuse = (_: Error) => {}
    const paid = openPayment(50, { zapperEnabled: true })
    paid.mockImplementation(() => new Promise((_, reject) => (refuse = reject)))
    button(/^Zapper/).focus()
    fireEvent.click(button(/^Zapper/))
    fireEvent.click(button(/^Zapper/))
    // As browsers do once it is locked.
    button(/^Zapper/).blur()
    await waitFor(() => expect(button(/^Zapper/)).toBeDisabled())
    await act(async () => refuse(new Error('No answer')))
    expect(button(/^Zapper/)).toHaveFocus()
    await userEvent.keyboard('{Enter}')
    expect(paid).toHaveBeenCalledTimes(2)
  })
})

it('takes a key that is held down for one answer', async () => {
  const paid = openPayment(95)
  await userEvent.keyboard('{ArrowRight}{Enter>5/}')
  expect(paid).not.toHaveBeenCalled()
  await userEvent.keyboard('{Enter}')
  expect(paid).toHaveBeenCalledExactlyOnceWith({ paymentMethod: 'card' })
})

it('works the tip on a card out of the amount received', async () => {
  const paid = openPayment(92.5)
  await press('Card')
  const received = screen.getByLabelText('Total Amount Received')
  await userEvent.type(received, '100')
  await press('Pay R100.00 with Tip')
  expect(paid.mock.lastCall).toEqual([{ paymentMethod: 'card', tipAmount: 7.5 }])
  await userEvent.clear(received)
  await userEvent.type(received, '90')
  expect(screen.queryByRole('button', { name: /with Tip/ })).toBeNull()
})

it('asks before it takes a tip that is larger than the bill', async () => {
  const paid = openPayment(17.99)
  await press('Card')
  // The code of a waiter who thinks that he signs in.
  await userEvent.type(screen.getByLabelText('Tip Amount'), '3842{Enter}')
  await userEvent.keyboard('{Enter}')
  expect(paid).not.toHaveBeenCalled()
  await press('Pay R3\u00a0859.99 with Tip', 'Take the Tip')
  await waitFor(() => expect(paid.mock.calls).toEqual([[{ paymentMethod: 'card', tipAmount: 3842 }]]))
})

it('gives money back in cash or by card, with no question of change or tip', async () => {
  const back = { paid_online: 0, account: 0, wallet: 40, voucher: 0, rest: 60 }
  const paid = openPayment(-100, { paidBack: back, yocoEnabled: true })
  expect(screen.getByRole('dialog', { name: 'Give back R60.00' })).toHaveTextContent(
    'R40.00 goes back to the app wallet',
  )
  expect(screen.getAllByRole('button').map(({ textContent }) => textContent)).toEqual(['Cash', 'Card', ''])
  await press('Cash')
  expect(paid.mock.calls).toEqual([[{ paymentMethod: 'cash' }]])
})

it('asks for nothing where a voucher has paid for everything', async () => {
  const voucher = {
    redemptionId: 'r',
    voucherId: 'v',
    code: 'VCH-1',
    amount: 30,
    left: 70,
    isAnswered: true,
    remainder: null,
  }
  const paid = openPayment(0, { voucher })
  await press('Complete Sale')
  expect(paid.mock.calls).toEqual([[{ paymentMethod: 'voucher' }]])
})

it('splits a payment to the cent', async () => {
  const paid = openPayment(100)
  await press('Split Tender')
  const cash = screen.getByLabelText('Cash Amount')
  await userEvent.type(cash, '120')
  expect(screen.getByText('Split amounts must equal R100.00 (currently R120.00)')).toBeVisible()
  expect(button('Complete Split Payment')).toBeDisabled()
  await userEvent.clear(cash)
  await userEvent.type(cash, '33.33')
  await press('Complete Split Payment')
  expect(paid.mock.lastCall).toEqual([{ paymentMethod: 'cash', splitCash: 33.33, splitCard: 66.67 }])
})

it.each([
  ['an account over its limit', 150, /^Charge to Account/, false],
  ['an account up to its limit', 100, /^Charge to Account/, true],
  ['a wallet that is a cent short', 50, /^Pay with APP/, false],
  ['a wallet that has enough', 49.99, /^Pay with APP/, true],
])('offers %s or not', (_, total, name, isOffered) => {
  const account = {
    id: 'a',
    account_number: '1',
    balance: 900,
    credit_limit: 1000,
    status: 'active',
    patronName: 'Lerato',
  }
  const wallet = { id: 'w', status: 'active', balance: 49.99, memberName: null, memberPhone: null }
  openPayment(total, { patronAccount: account, patronWallet: wallet })
  expect((button(name) as HTMLButtonElement).disabled).toBe(!isOffered)
})

it('offers the wallet that has paid for the sale again, however little is left in it', async () => {
  const wallet = { id: 'w', status: 'active', balance: 0, memberName: null, memberPhone: null }
  const paid = openPayment(50, { patronWallet: wallet, chargedTender: 'wallet' })
  await press(/^Pay with APP/)
  expect(paid).toHaveBeenCalledWith({ paymentMethod: 'wallet' })
})

function Pad() {
  const [value, setValue] = useState('')
  return (
    <>
      <output>{value}</output>
      <NumericKeypad value={value} onChange={setValue} />
    </>
  )
}

it('takes every key of a hurried hand, and no third decimal', () => {
  render(<Pad />)
  // Two fingers: the next key goes down before the last is let go.
  for (const key of ['1', '2', '.', '.', '3', '4', '5']) {
    fireEvent.pointerDown(button(key), { button: 0, pointerType: 'touch' })
    fireEvent.click(button(key), { detail: 1 })
  }
  expect(screen.getByRole('status')).toHaveTextContent('12.34')
  expect(button('OK')).toBeDisabled()
})

describe('a discount', () => {
  it.each([
    ['percentage', 80, 150, 80],
    ['fixed', 80, 100, 80],
    ['percentage', 99.99, 12.5, 12.49875],
  ] as const)('by %s of R%d at %d is R%d', (type, subtotal, value, amount) => {
    expect(discountAmount(subtotal, type, value)).toBeCloseTo(amount, 8)
  })

  it('is given with a reason only', async () => {
    const onApply = vi.fn()
    render(<DiscountDialog open onOpenChange={() => {}} subtotal={115} onApply={onApply} />)
    await press('10%')
    expect(screen.getByText('−R11.50')).toBeVisible()
    expect(button('Apply Discount')).toBeDisabled()
    // The simulated page can't scroll.
    Element.prototype.scrollIntoView = () => {}
    fireEvent.keyDown(screen.getByRole('combobox'), { key: 'ArrowDown' })
    await userEvent.click(screen.getByRole('option', { name: 'Price match' }))
    await press('Apply Discount')
    expect(onApply).toHaveBeenCalledWith(11.5, 'percentage', 10, 'Price match')
  })
})
