import { act, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, vi } from 'vitest'
import { onDemand } from '@/shared/onDemand'
import { OnDemand } from './OnDemand'
import { testTill } from './testTill'
import { TillContext } from './useTill'

const drawTill = (Refund: ReturnType<typeof onDemand>) => {
  const till = testTill()
  render(
    <TillContext value={till}>
      <p>Total R35.00</p>
      <OnDemand names={['refund']}>
        <Refund />
      </OnDemand>
    </TillContext>,
  )
  return till
}

it('keeps the till on the screen while the files of a dialog do not arrive, and opens it once they have', async () => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  let hasLine = false
  const till = drawTill(
    onDemand(async () => {
      if (!hasLine) throw new TypeError('Failed to fetch dynamically imported module')
      return { default: () => 'Refund a sale' }
    }),
  )
  await act(async () => void till.ask('refund'))
  await userEvent.click(await screen.findByRole('button', { name: 'Back to the till' }))
  expect(screen.queryByRole('alertdialog')).toBeNull()
  expect(till.read().dialogs.refund).toBeUndefined()
  expect(screen.getByText('Total R35.00')).toBeVisible()

  await act(async () => void till.ask('refund'))
  hasLine = true
  expect(await screen.findByText('Refund a sale')).toBeVisible()
  expect(screen.queryByRole('alertdialog')).toBeNull()
})

it('keeps the till on the screen when a dialog breaks', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const till = drawTill(
    onDemand(async () => ({
      default: () => {
        throw new Error('a fault')
      },
    })),
  )
  await act(async () => void till.ask('refund'))
  await userEvent.click(await screen.findByRole('button', { name: 'Back to the till' }))
  expect(screen.getByText('Total R35.00')).toBeVisible()
})
