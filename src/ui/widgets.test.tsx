import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { Package } from 'lucide-react'
import { expect, it, vi } from 'vitest'
import { StatCard } from '@/ui/StatCard'
import { TabbedSections } from '@/ui/TabbedSections'

it.each([
  [{ value: -2.345, label: 'vs prev' }, '↓ 2.3% vs prev', 'text-destructive'],
  [{ value: 0 }, '↑ 0.0%', 'text-success'],
])('writes the trend %o as "%s"', (trend, text, tone) => {
  render(<StatCard label="Sales" value="R 10" icon={Package} trend={trend} sub="hidden by the trend" />)
  const line = screen.getByText(/%/)
  expect(line).toHaveTextContent(text)
  expect(line).toHaveClass(tone)
  expect(screen.queryByText('hidden by the trend')).toBeNull()
})

it('makes a card a control only where it does something', async () => {
  const user = userEvent.setup()
  const open = vi.fn()
  const { rerender } = render(<StatCard label="Sales" value={1} icon={Package} onClick={open} />)
  await user.tab()
  await user.keyboard('{Enter}')
  expect(open).toHaveBeenCalledOnce()
  rerender(<StatCard label="Sales" value={1} icon={Package} />)
  expect(screen.getByText('Sales').closest('[tabindex]')).toBeNull()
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
