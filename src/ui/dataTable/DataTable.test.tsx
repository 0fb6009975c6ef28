import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { fireEvent, render as renderBare, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import type { ReactNode } from 'react'
import { MemoryRouter, useLocation } from 'react-router'
import { beforeEach, expect, it, vi } from 'vitest'
import { arrangeColumns } from '@/ui/dataTable/columns'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { NotifierArea } from '@/ui/layers/ToastAreas'
import { useSave } from '@/ui/record/useSave'

type Sale = { id: string; slip: string; total: number | null; method?: string | null; day?: string }

const sales = (...numbers: number[]): Sale[] =>
  numbers.map((number) => ({ id: `sale-${number}`, slip: `LS-${number}`, total: number }))

const COLUMNS: DataColumn<Sale>[] = [
  { key: 'slip', header: 'Slip', searchable: true },
  { key: 'total', header: 'Total', numeric: true },
  { key: 'print', header: 'Print', sortable: false, cell: () => <button type="button">Print</button> },
]

const table = { label: 'Sales', columns: COLUMNS }

beforeEach(() => {
  localStorage.clear()
  // The list of a filter asks for it; this browser draws nothing.
  Element.prototype.scrollIntoView ??= () => {}
})

function Address() {
  return <output aria-label="Address">{decodeURIComponent(useLocation().search)}</output>
}

function render(content: ReactNode, address = '/') {
  const at = (children: ReactNode) => (
    <MemoryRouter initialEntries={[address]}>
      {children}
      <Address />
    </MemoryRouter>
  )
  const { rerender } = renderBare(at(content))
  return { rerender: (next: ReactNode) => rerender(at(next)) }
}

const slips = () =>
  within(screen.getByRole('grid'))
    .queryAllByRole('row', { name: /LS-/ })
    .map((row) => row.querySelector('td')!.textContent)

it('opens rows by keyboard and mouse, but not through the buttons in them', async () => {
  const user = userEvent.setup()
  const open = vi.fn()
  render(<DataTable {...table} rows={sales(1, 2, 3)} onRowClick={(sale) => open(sale.slip)} />)
  screen.getByRole('row', { name: /LS-1/ }).focus()
  await user.keyboard('{ArrowDown}{Enter}{End}{ArrowDown}{Enter}')
  expect(open.mock.calls).toEqual([['LS-2'], ['LS-3']])

  await user.click(screen.getAllByRole('button', { name: 'Print' })[0]!)
  await user.keyboard('{Enter}')
  expect(open).toHaveBeenCalledTimes(2)
  await user.click(screen.getByText('LS-1'))
  expect(open).toHaveBeenLastCalledWith('LS-1')
})

it('shows a column under another one, and on a phone both under the first', () => {
  const columns: DataColumn<Sale>[] = [
    { key: 'slip', header: 'Slip', hideOnPhone: true },
    { key: 'method', header: 'Method' },
    { key: 'day', header: 'Day', under: 'method', hideOnPhone: true },
    { key: 'total', header: 'Total', under: 'method', hideOnPhone: 'entirely' },
  ]
  const keysOf = (phone: boolean) => {
    const { shown, details } = arrangeColumns(columns, phone)
    const keys = (given: readonly DataColumn<Sale>[] = []) => given.map(({ key }) => key)
    return [keys(shown), keys(details.get('method'))]
  }
  expect(keysOf(false)).toEqual([
    ['slip', 'method'],
    ['day', 'total'],
  ])
  expect(keysOf(true)).toEqual([['method'], ['slip', 'day']])
})

it('has what people come for in words in the row, and only the rest in its menu', async () => {
  const user = userEvent.setup()
  const [open, post] = [vi.fn(), vi.fn()]
  render(
    <DataTable
      {...table}
      rows={sales(1)}
      onRowClick={open}
      rowButtons={['Post']}
      rowMenu={({ slip }) => [
        { label: 'Post', inRow: true, onSelect: () => post(slip) },
        { label: 'Void…', onSelect: open },
      ]}
    />,
  )
  await user.click(screen.getByRole('button', { name: 'Post: LS-1' }))
  expect(post).toHaveBeenCalledWith('LS-1')
  await user.click(screen.getByRole('button', { name: 'More for LS-1' }))
  expect(screen.getAllByRole('menuitem').map(({ textContent }) => textContent)).toEqual(['Void…'])
  expect(open).not.toHaveBeenCalled()
})

it('keeps the rows in view, and the row that has the focus, when a reload brings new ones before them', () => {
  const old = Array.from({ length: 100 }, (_, index) => 100 - index)
  const { rerender } = render(<DataTable {...table} rows={sales(...old)} />)
  const scroller = screen.getByRole('grid').parentElement!
  scroller.scrollTop = 10 * 36 + 5
  fireEvent.scroll(scroller)
  const focused = screen.getByRole('row', { name: /LS-88/ })
  focused.focus()

  rerender(<DataTable {...table} rows={sales(103, 102, 101, ...old)} />)
  expect(scroller.scrollTop).toBe(13 * 36 + 5)
  expect(focused).toHaveFocus()

  // The sale at the top was deleted meanwhile: the next one holds the place.
  rerender(<DataTable {...table} rows={sales(102, 101, ...old.filter((number) => number !== 90))} />)
  expect(scroller.scrollTop).toBe(11 * 36 + 5)
})

it('goes on at the row whose button has done its work and is gone', () => {
  const pay: DataColumn<Sale> = {
    key: 'pay',
    header: 'Pay',
    sortable: false,
    cell: ({ total }) => total === 2 && <button type="button">Pay</button>,
  }
  const columns = [...COLUMNS, pay]
  const { rerender } = render(<DataTable {...table} columns={columns} rows={sales(1, 2)} />)
  screen.getByRole('button', { name: 'Pay' }).focus()
  const [first, second] = sales(1, 2)
  rerender(<DataTable {...table} columns={columns} rows={[first!, { ...second!, total: 0 }]} />)
  expect(screen.getByRole('row', { name: /LS-2/ })).toHaveFocus()
})

it('marks all rows that the search leaves and no others, and hands them over as they are now', async () => {
  const user = userEvent.setup()
  const act = vi.fn<(sales: readonly Sale[]) => unknown>()
  const markedActions = [{ label: 'Void', onSelect: act }]
  const { rerender } = render(<DataTable {...table} rows={sales(7, 10, 11)} markedActions={markedActions} />)
  await user.click(screen.getByRole('row', { name: /LS-7/ }).querySelector('[data-select]')!)
  await user.type(screen.getByRole('searchbox'), 'ls-1')
  const all = screen.getByRole('checkbox', { name: 'Select all rows' })
  await user.click(all)
  expect(screen.getByText('3 marked')).toBeVisible()
  await user.click(all)
  expect(screen.getByText('1 marked')).toBeVisible()
  await user.click(screen.getByRole('button', { name: 'Mark all 2 found' }))

  // One was deleted meanwhile, another corrected.
  const now = [{ ...sales(7)[0]!, total: 70 }, ...sales(10)]
  rerender(<DataTable {...table} rows={now} markedActions={markedActions} />)
  act.mockResolvedValueOnce(false)
  await user.click(screen.getByRole('button', { name: 'Void' }))
  expect(act).toHaveBeenLastCalledWith(now)
  // Whoever thought better of it finds his marks again.
  expect(await screen.findByText('2 marked')).toBeVisible()
  await user.click(screen.getByRole('button', { name: 'Void' }))
  expect(screen.queryByText('2 marked')).toBeNull()
})

function Voidable({ send }: { send: (marked: readonly Sale[]) => Promise<unknown> }) {
  const voiding = useSave(send, { success: 'Voided' })
  const markedActions = [{ label: 'Void', onSelect: voiding.attempt }]
  return <DataTable {...table} rows={sales(1, 2)} markedActions={markedActions} />
}

it('keeps the marks of what could not be done, for the next try', async () => {
  const user = userEvent.setup()
  const send = vi.fn().mockRejectedValueOnce(new Error('Ask a manager')).mockResolvedValueOnce('voided')
  render(
    <QueryClientProvider client={new QueryClient()}>
      <Voidable send={send} />
      <NotifierArea />
    </QueryClientProvider>,
  )
  await user.click(screen.getByRole('row', { name: /LS-1/ }).querySelector('[data-select]')!)
  await user.click(screen.getByRole('button', { name: 'Void' }))
  expect(await screen.findByText('Ask a manager')).toBeVisible()
  await user.click(screen.getByRole('button', { name: 'Void' }))
  await waitFor(() => expect(screen.queryByText('1 marked')).toBeNull())
  expect(send).toHaveBeenCalledTimes(2)
})

it('never shows a failed read as an empty list', () => {
  const failure = new Error('Failed to fetch')
  const { rerender } = render(<DataTable {...table} rows={undefined} error={failure} />)
  expect(screen.getByRole('alert')).toHaveTextContent('This list could not be loaded')
  rerender(<DataTable {...table} rows={sales(1)} error={failure} />)
  expect(screen.getByText('This list could not be refreshed')).toBeVisible()
  expect(screen.getByText('LS-1')).toBeVisible()
})

const PAID: Sale[] = [
  { id: 'a', slip: 'LS-1', total: 20, method: 'cash', day: '2027-01-01' },
  // Half past eleven in the evening here is still the day before in London.
  { id: 'b', slip: 'LS-2', total: null, method: 'card', day: '2027-01-01T21:30:00Z' },
  { id: 'c', slip: 'LS-3', total: 5, method: null, day: '2027-01-01T22:30:00Z' },
]
const FILTERS = [
  { key: 'method', label: 'Method', kind: 'choice' },
  { key: 'day', label: 'Day', kind: 'days' },
] as const

it.each([
  ['?filter.method=cash&filter.method=', ['LS-1', 'LS-3']],
  ['?filter.day=2027-01-01..2027-01-01', ['LS-1', 'LS-2']],
  ['?filter.day=2027-01-02..&filter.method=cash', []],
  ['?q=ls-2&filter.unknown=x', ['LS-2']],
  // What has no total stands last both ways.
  ['?sort=total', ['LS-3', 'LS-1', 'LS-2']],
  ['?sort=-total', ['LS-1', 'LS-3', 'LS-2']],
  ['?lines.q=ls-2&lines.sort=-total', ['LS-1', 'LS-2', 'LS-3']],
])('opens with what the address says: %s', (address, expected) => {
  render(<DataTable {...table} rows={PAID} filters={FILTERS} />, address)
  expect(slips()).toEqual(expected)
})

it('writes search, order and filters into the address, beside what others keep there', async () => {
  const user = userEvent.setup()
  render(<DataTable {...table} rows={PAID} filters={FILTERS} name="sales" />, '/?tab=sales&q=other')
  await user.click(screen.getByRole('button', { name: 'Filter' }))
  await user.click(screen.getByRole('menuitem', { name: 'Method' }))
  await user.click(await screen.findByRole('option', { name: /card/ }))
  await user.keyboard('{Escape}')
  await user.click(screen.getByRole('button', { name: 'Total' }))
  await user.type(screen.getByRole('searchbox'), 'ls-1')
  // Leaving the field doesn't wait for the pause in typing.
  await user.tab()
  expect(screen.getByLabelText('Address')).toHaveTextContent(
    '?tab=sales&q=other&sales.filter.method=card&sales.sort=-total&sales.q=ls-1',
  )

  expect(screen.getByText('Nothing matches “ls-1”')).toBeVisible()
  expect(screen.getByText('Method: card')).toBeVisible()
  await user.click(screen.getByRole('button', { name: 'Clear all' }))
  expect(slips()).toHaveLength(3)
  expect(screen.getByLabelText('Address')).toHaveTextContent(/^\?tab=sales&q=other&sales.sort=-total$/)
})

it('narrows a list by what stands in sight, and says in its own words that nobody is there', async () => {
  const user = userEvent.setup()
  const filters = [
    {
      key: 'method',
      label: 'Paid',
      kind: 'choice',
      asButtons: 'All (2)',
      options: [
        { value: 'cash', label: 'Cash (2)' },
        { value: 'card', label: 'Card (0)', none: 'Nobody paid by card' },
      ],
    },
  ] as const
  render(
    <DataTable
      {...table}
      rows={sales(1, 2).map((sale) => ({ ...sale, method: 'cash' }))}
      filters={filters}
    />,
  )
  await user.click(screen.getByRole('button', { name: 'Card (0)' }))
  expect(screen.getByRole('heading', { name: 'Nobody paid by card' })).toBeVisible()
  await user.click(screen.getByRole('button', { name: 'All (2)' }))
  expect(slips()).toHaveLength(2)
})
