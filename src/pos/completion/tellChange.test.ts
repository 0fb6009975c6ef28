import { expect, it } from 'vitest'
import { notify } from '@/ui/toast'
import { tellChange, tellSaleDone } from './tellChange'

const shown = () => notify.getToasts().map((message) => Object.values({ ...message }).join(' '))

it('never shows the change of two customers side by side', () => {
  tellChange('first', 155)
  expect(shown()).toEqual([expect.stringContaining('Change R155.00')])
  tellChange('second', 55)
  // The line was slow: the first sale is settled after the second has been paid.
  tellSaleDone('first', 'Sale completed!', 155)
  tellSaleDone('second', 'Sale completed!', 55)
  expect(shown().filter((message) => message.includes('Change'))).toEqual([
    expect.stringContaining('Change R55.00'),
  ])
})

it('leaves nothing of a payment that failed under the sale that was made of it', () => {
  const failed = { description: 'Press Pay with APP again: it is charged once.' }
  notify.error('No answer', { ...failed, id: 'by wallet' })
  tellChange('by wallet', 0)
  tellSaleDone('by wallet', 'Sale completed!', 0)
  notify.error('No answer', { ...failed, id: 'in cash' })
  tellChange('in cash', 5)
  expect(shown().filter((message) => message.includes('Press Pay'))).toEqual([])
})
