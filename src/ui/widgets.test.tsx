import { act, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { MemoryRouter } from 'react-router'
import { expect, it, vi } from 'vitest'
import { CountCard } from '@/ui/figures/CountCard'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { State } from '@/ui/figures/State'
import { AlertDialog, AlertDialogAction, AlertDialogContent, AlertDialogTitle } from '@/ui/layers/AlertDialog'
import { Dialog, DialogContent, DialogTitle } from '@/ui/layers/Dialog'
import { Menu, MenuContent, MenuItem, MenuTrigger } from '@/ui/layers/Menu'
import { NotifierArea } from '@/ui/layers/ToastAreas'
import { notify } from '@/ui/layers/toast'
import { PageHeader } from '@/ui/page/PageHeader'
import { PageHeading } from '@/ui/page/PageHeading'
import { PageIdentityContext } from '@/ui/page/pageIdentity'
import { TabbedSections } from '@/ui/page/TabbedSections'

it('claims no figure that could not be read, and leads only where there is a page', () => {
  render(
    <MemoryRouter>
      <StatRow>
        <CountCard label="Stores" sub="Active locations" count={0} to="/stores" />
        <CountCard label="Sales" sub="Total transactions" count={undefined} failed />
      </StatRow>
    </MemoryRouter>,
  )
  const [stores, sales] = screen.getAllByRole('definition')
  expect(stores).toHaveTextContent(/^0Active locations$/)
  expect(sales).toHaveTextContent(/^—Could not be loaded$/)
  expect(screen.getAllByRole('link').map(({ textContent }) => textContent)).toEqual(['Stores'])
})

it('shows a trend in place of the note, with one decimal and the way it goes', () => {
  render(
    <StatRow>
      <StatCard label="Sales" value="R12" sub="Today" trend={{ value: -2.345, label: 'vs prev' }} />
      <StatCard label="Orders" value="3" trend={{ value: 0 }} />
    </StatRow>,
  )
  const texts = screen.getAllByRole('definition').map(({ textContent }) => textContent)
  expect(texts).toEqual(['R12↓ 2.3%vs prev', '3↑ 0.0%'])
})

it('says under its heading what menus know of the page, but not over a record or a part of another page', () => {
  const about = 'Design and print product labels'
  const { rerender } = render(<PageHeader title="Labels" />, {
    wrapper: ({ children }) => (
      <MemoryRouter>
        <PageIdentityContext value={{ about }}>{children}</PageIdentityContext>
      </MemoryRouter>
    ),
  })
  expect(screen.getByText(about)).toBeInTheDocument()
  rerender(<PageHeader title="Shelf 40 mm" back={{ to: '/labels', label: 'Labels' }} />)
  expect(screen.queryByText(about)).toBeNull()
  rerender(<PageHeader embedded title="Printers" />)
  expect(screen.queryByText(about)).toBeNull()
  expect(screen.queryByRole('heading', { level: 1 })).toBeNull()
})

it('gives one meaning one tone, however a page writes the word', () => {
  render(
    <>
      {['Active', 'in_transit', 'In transit', 'Active, hidden', 'Draft'].map((word) => (
        <State key={word}>{word}</State>
      ))}
      <State needs="soon">Late</State>
    </>,
  )
  const tone = (word: string) =>
    /text-(success|info|warning)/.exec(screen.getByText(word).parentElement!.className)?.[1]
  expect([tone('Active'), tone('Active, hidden')]).toEqual(['success', 'success'])
  expect([tone('in_transit'), tone('In transit')]).toEqual(['info', 'info'])
  expect([tone('Draft'), tone('Late')]).toEqual([undefined, 'warning'])
})

it('shows a badge of 0, and starts a section afresh when it is opened again', async () => {
  const user = userEvent.setup()
  render(
    <TabbedSections
      tabs={[
        { value: 'open', label: 'Open', badge: 0, content: <input aria-label="Note" /> },
        { value: 'done', label: 'Done', content: 'All done' },
      ]}
    />,
  )
  await user.type(screen.getByLabelText('Note'), 'late')
  await user.click(screen.getByRole('tab', { name: 'Done' }))
  expect(screen.queryByLabelText('Note')).toBeNull()
  await user.click(screen.getByRole('tab', { name: 'Open 0' }))
  expect(screen.getByLabelText('Note')).toHaveValue('')
})

it("closes on a phone's Back what lies on top, one after the other", async () => {
  const watchers: { onclose?: () => void }[] = []
  class CloseWatcher {
    onclose = undefined
    destroy = vi.fn()
    constructor() {
      watchers.push(this)
    }
  }
  Object.assign(window, { CloseWatcher })
  const onOpenChange = vi.fn()
  render(
    <Dialog open onOpenChange={onOpenChange}>
      <DialogContent aria-describedby={undefined}>
        <DialogTitle>New terminal</DialogTitle>
        <Menu>
          <MenuTrigger>More</MenuTrigger>
          <MenuContent>
            <MenuItem>Copy</MenuItem>
          </MenuContent>
        </Menu>
      </DialogContent>
    </Dialog>,
  )
  const goBack = () => act(() => watchers.at(-1)!.onclose!())
  screen.getByText('More').focus()
  await userEvent.keyboard('{Enter}')
  expect(screen.getByRole('menuitem')).toBeVisible()
  goBack()
  expect(screen.queryByRole('menuitem')).toBeNull()
  expect(onOpenChange).not.toHaveBeenCalled()
  goBack()
  expect(onOpenChange).toHaveBeenCalledWith(false)
  Reflect.deleteProperty(window, 'CloseWatcher')
})

it('closes on Back also in Safari, which has no watcher, and leaves the history as it was', async () => {
  Object.assign(window, { CSS: { supports: () => true } })
  const router = vi.fn()
  window.addEventListener('popstate', router)
  const page = (open: boolean) => (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent aria-describedby={undefined}>
        <DialogTitle>New terminal</DialogTitle>
      </DialogContent>
    </Dialog>
  )
  const onOpenChange = vi.fn(() => rerender(page(false)))
  const { rerender } = render(page(true))
  window.history.back()
  await vi.waitFor(() => expect(onOpenChange).toHaveBeenCalledWith(false))
  expect(window.history.state?.isDialog).toBeUndefined()

  rerender(page(true))
  expect(window.history.state.isDialog).toBe(true)
  rerender(page(false))
  await vi.waitFor(() => expect(window.history.state?.isDialog).toBeUndefined())
  expect(router).not.toHaveBeenCalled()
  window.removeEventListener('popstate', router)
  Reflect.deleteProperty(window, 'CSS')
})

it('names the tab of the browser after the page, for as long as it is open', () => {
  document.title = 'Tillora'
  const { rerender, unmount } = render(<PageHeading>Terminals</PageHeading>)
  expect(document.title).toMatch(/^Terminals/)
  rerender(<PageHeading>Stores</PageHeading>)
  expect(document.title).toMatch(/^Stores/)
  unmount()
  expect(document.title).toBe('Tillora')
})

it('takes the keyboard from the page below a question that cannot be cancelled', async () => {
  const page = (open: boolean) => (
    <>
      <input aria-label="Password" />
      <AlertDialog open={open}>
        <AlertDialogContent aria-describedby={undefined}>
          <AlertDialogTitle>You are offline</AlertDialogTitle>
          <AlertDialogAction>Go on</AlertDialogAction>
        </AlertDialogContent>
      </AlertDialog>
    </>
  )
  const { rerender } = render(page(false))
  const password = screen.getByLabelText('Password')
  password.focus()
  rerender(page(true))
  await vi.waitFor(() => expect(screen.getByRole('alertdialog')).toHaveFocus())
  rerender(page(false))
  await vi.waitFor(() => expect(password).toHaveFocus())
})

it('says in plain words what an error means, and what to do', async () => {
  render(<NotifierArea />)
  act(() => void notify.error(new TypeError('Failed to fetch')))
  expect(await screen.findByText('Connection lost')).toBeInTheDocument()
  expect(screen.getByText(/^Check your internet connection/)).toBeInTheDocument()
})
