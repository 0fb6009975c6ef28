/*
 * Checks, against the real activity log module, that the Clear button empties the log only once
 * the permission callback answers yes.
 */
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it } from 'vitest'
import {
  clearTerminalActivityLog,
  getTerminalActivityLog,
  logTerminalActivity,
} from '@/core/activityLog/activityLog'
import ActivityLogDialog from './ActivityLogDialog'

it('is emptied only by who may', async () => {
  clearTerminalActivityLog()
  logTerminalActivity('print', 'Receipt not printed')
  // The callback reads this variable when it is called, so flipping it changes the answer without
  // rendering again.
  let isStaff = false
  render(<ActivityLogDialog open onOpenChange={() => {}} mayClear={async () => isStaff} />)
  const clear = () => userEvent.click(screen.getByRole('button', { name: 'Clear' }))
  await clear()
  expect(getTerminalActivityLog()).toHaveLength(1)
  isStaff = true
  await clear()
  expect(getTerminalActivityLog()).toHaveLength(0)
})
