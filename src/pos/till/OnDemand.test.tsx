import { act, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { lazy } from 'react'
import { expect, it, vi } from 'vitest'
import { OnDemand } from './OnDemand'
import { testTill } from './testTill'
import { TillContext } from './useTill'

it('keeps the till on the screen when the files of a dialog do not arrive', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const Refund = lazy(() => Promise.reject(new TypeError('Failed to fetch dynamically imported module')))
  const till = testTill()
  render(
    <TillContext value={till}>
      <p>Total R35.00</p>
      <OnDemand names={['refund']}>
        <Refund />
      </OnDemand>
    </TillContext>,
  )
  for (const _ of ['first', 'second']) {
    await act(async () => void till.ask('refund'))
    await userEvent.click(await screen.findByRole('button', { name: 'Back to the till' }))
    expect(screen.queryByRole('alertdialog')).toBeNull()
    expect(till.read().dialogs.refund).toBeUndefined()
    expect(screen.getByText('Total R35.00')).toBeVisible()
  }
})
