import { fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { expect, it, vi } from 'vitest'
import { type DataColumn, DataTable } from '@/ui/DataTable'

type Sale = { id: string; slip: string; total: number }

const sales = (...numbers: number[]): Sale[] =>
  numbers.map((number) => ({ id: `sale-${number}`, slip: `LS-${number}`, total: number }))

const COLUMNS: DataColumn<Sale>[] = [
  { key: 'slip', header: 'Slip', searchable: true },
  { key: 'total', header: 'Total', numeric: true },
  { key: 'print', header: 'Print', sortable: false, cell: () => <button type="button">Print</button> },
]

const table = { label: 'Sales', rowId: (sale: Sale) => sale.id, columns: COLUMNS }

function SelectableSales({ changed }: { changed: (ids: string[]) => void }) {
  const [selected, setSelected] = useState<ReadonlySet<string>>(new Set(['sale-7']))
  function change(next: ReadonlySet<string>) {
    changed([...next])
    setSelected(next)
  }
  return <DataTable {...table} rows={sales(7, 10, 11)} selected={selected} onSelectedChange={change} />
}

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

it('marks all rows that the search leaves and no others', async () => {
  const user = userEvent.setup()
  const changed = vi.fn()
  render(<SelectableSales changed={changed} />)
  await user.type(screen.getByRole('searchbox'), 'ls-1')
  await user.click(screen.getByRole('checkbox', { name: 'Select all rows' }))
  expect(changed).toHaveBeenLastCalledWith(['sale-7', 'sale-10', 'sale-11'])
  await user.click(screen.getByRole('checkbox', { name: 'Select all rows' }))
  expect(changed).toHaveBeenLastCalledWith(['sale-7'])
})

it('never shows a failed read as an empty list', () => {
  const failure = new Error('Failed to fetch')
  const { rerender } = render(<DataTable {...table} rows={undefined} error={failure} />)
  expect(screen.getByRole('alert')).toHaveTextContent('This list could not be loaded')
  rerender(<DataTable {...table} rows={sales(1)} error={failure} />)
  expect(screen.getByText('This list could not be refreshed')).toBeVisible()
  expect(screen.getByText('LS-1')).toBeVisible()
})
