import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { expect, it } from 'vitest'
import { Input } from '@/ui/fields/Input'
import { Dialog, DialogContent, DialogTitle } from '@/ui/layers/Dialog'

function Search() {
  const [open, setOpen] = useState(false)
  return (
    <>
      <Input aria-label="Search" onEnter={() => setOpen(true)} />
      <Dialog open={open} onOpenChange={setOpen}>
        <DialogContent aria-describedby={undefined}>
          <DialogTitle>Flat white</DialogTitle>
          <Input aria-label="Note" autoFocus />
        </DialogContent>
      </Dialog>
    </>
  )
}

it('goes on in the field from which a dialog was opened', async () => {
  render(<Search />)
  await userEvent.type(screen.getByLabelText('Search'), 'flat{Enter}')
  expect(screen.getByLabelText('Note')).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await waitFor(() => expect(screen.getByLabelText('Search')).toHaveFocus())
})
