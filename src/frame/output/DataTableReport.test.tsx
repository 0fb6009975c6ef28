/*
 * Draws the report table and checks it through what a reader gets: the cells on the screen, the
 * text of the CSV file and the copy in the export registry. The portal context and the file
 * download are replaced by a shared object and a shared array, which are reset in place before
 * each test because the mocks hold on to them. The three rows in `LINES` cover an amount given as
 * text, a missing amount and a missing count.
 */
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, it, vi } from 'vitest'
import { ChosenBranch } from './chosenBranch'
import { DataTableReport, type ReportColumn } from './DataTableReport'
import { ReportExportRegistry } from './exportRegistry'

const scope = vi.hoisted(() => ({ type: 'customer', tenantName: 'Karoo Deli', branchName: '' }))
vi.mock('@/core/portal/PortalProvider', () => ({ usePortalContext: () => ({ context: scope }) }))

const files = vi.hoisted(() => [] as [name: string, content: string][])
vi.mock('@/shared/files', () => ({
  downloadCsv: (name: string, content: string) => void files.push([name, content]),
}))

interface Line {
  name: string
  sales: number | string | null
  units?: number
}

const COLUMNS: ReportColumn<Line>[] = [
  { key: 'name', label: 'Name', accessor: ({ name }) => name },
  { key: 'sales', label: 'Sales', accessor: ({ sales }) => sales, currency: true },
  { key: 'units', label: 'Units', accessor: ({ units }) => units, numeric: true },
  {
    key: 'state',
    label: 'State',
    // The value is a number while the display is a word: sorting goes by the first, searching by
    // the second.
    accessor: ({ units }) => units,
    render: ({ units = 0 }) => <b>{units > 2 ? 'Busy' : 'Calm'}</b>,
  },
]
const LINES: Line[] = [
  { name: 'Tea, iced', sales: 1000.5, units: 2 },
  { name: 'Cake', sales: null, units: 3.25 },
  { name: 'Pie', sales: '90' },
]
const many = Array.from({ length: 120 }, (_, place) => ({ name: `Item ${place + 1}`, sales: 1 }))

const report = { columns: COLUMNS, rows: LINES, rowKey: ({ name }: Line) => name, fileName: 'sales_by-item' }
/**
 * Amounts are drawn with non-breaking spaces, which become plain ones here so that the expected
 * text can be typed.
 */
const cells = (row: HTMLElement) =>
  [...row.querySelectorAll('td')].map((cell) => cell.textContent.replace(/\u00a0/g, ' '))
const lines = () => screen.getAllByRole('row').slice(1).map(cells)
/**
 * Leaves out the last row, which holds the totals, and takes the second cell, as the first is the
 * row number.
 */
const names = () =>
  lines()
    .slice(0, -1)
    .map(([, name]) => name)

beforeEach(() => {
  // The choice of columns outlives a table, so one test's hidden column would be missing in the
  // next.
  localStorage.clear()
  files.length = 0
  Object.assign(scope, { type: 'customer', branchName: '' })
})

it('sorts numbers as numbers, what is missing last both ways, and sums all that was found', async () => {
  const user = userEvent.setup()
  render(<DataTableReport {...report} />)
  expect(lines()).toEqual([
    ['1', 'Tea, iced', 'R1 000.50', '2', 'Calm'],
    ['2', 'Cake', 'R0.00', '3.25', 'Busy'],
    ['3', 'Pie', 'R90.00', '0', 'Calm'],
    ['', 'Total', 'R1 090.50', '', ''],
  ])
  const sales = screen.getByRole('button', { name: 'Sales' })
  await user.click(sales)
  // As text, 1000.5 would stand before 90.
  expect(names()).toEqual(['Pie', 'Tea, iced', 'Cake'])
  await user.click(sales)
  expect(names()).toEqual(['Tea, iced', 'Pie', 'Cake'])
})

it.each([
  ['1000', ['Tea, iced']],
  // The amount is searched as it is, not as it is written.
  ['R1', []],
  [' busy ', ['Cake']],
])('searches plain values and the words of displays: %s', async (text, expected) => {
  render(<DataTableReport {...report} />)
  await userEvent.type(screen.getByRole('searchbox'), text)
  expect(names()).toEqual(expected)
  if (expected.length === 0) {
    expect(lines().at(-1)).toEqual(['', 'Total', 'R0.00', '', ''])
    expect(screen.getByText('0–0 of 0')).toBeVisible()
  }
})

it('turns pages, and stays on one that is there when the rows become fewer', async () => {
  const user = userEvent.setup()
  const { rerender } = render(<DataTableReport {...report} rows={many} />)
  expect(screen.getByText('1–50 of 120')).toBeVisible()
  const next = screen.getByRole('button', { name: 'Next page' })
  await user.click(next)
  await user.click(next)
  expect(screen.getByText('101–120 of 120')).toBeVisible()
  expect(next).toBeDisabled()
  expect(names()[0]).toBe('Item 101')

  // Page 3 is still the one asked for, but 60 rows at 50 a page fill two, so page 2 is drawn.
  // Previous must count from there and lead to page 1.
  rerender(<DataTableReport {...report} rows={many.slice(0, 60)} />)
  expect(screen.getByText('Page 2 / 2')).toBeVisible()
  await user.click(screen.getByRole('button', { name: 'Previous page' }))
  expect(screen.getByText('1–50 of 60')).toBeVisible()
})

it('writes the file from what was found, in its order and without hidden columns', async () => {
  const user = userEvent.setup()
  const { unmount } = render(<DataTableReport {...report} caption="This week" />)
  await user.click(screen.getByRole('button', { name: 'Columns' }))
  await user.click(screen.getByRole('menuitemcheckbox', { name: 'State' }))
  await user.keyboard('{Escape}')
  expect(screen.getByRole('button', { name: 'Columns 3/4' })).toBeVisible()
  await user.click(screen.getByRole('button', { name: 'Name' }))
  await user.click(screen.getByRole('button', { name: 'CSV' }))
  const [name, content] = files[0]!
  expect(name).toBe('sales_by-item.csv')
  // The file holds bare values: a missing amount stays empty where the screen has R0.00, and a
  // name with a comma is quoted.
  expect(content.replace(/"Generated: .*"/, 'Generated').split('\r\n')).toEqual([
    '\uFEFFKaroo Deli',
    'Report: Sales By Item',
    'Filter: This week',
    'Generated',
    'Rows: 3',
    '',
    '#,Name,Sales,Units',
    '1,Cake,,3.25',
    '2,Pie,90,',
    '3,"Tea, iced",1000.50,2',
    ',TOTAL,1090.50,',
  ])

  unmount()
  Object.assign(scope, { type: 'global' })
  // State is still hidden from the first table, as both use the same file name. Sales is now the
  // first column, and in the file the word TOTAL takes the place of its sum.
  render(<DataTableReport {...report} columns={COLUMNS.slice(1)} rowNumbers={false} />)
  expect(screen.queryByRole('columnheader', { name: 'State' })).toBeNull()
  await user.click(screen.getByRole('button', { name: 'CSV' }))
  expect(files[1]![1]).toContain('\r\nBranch: All branches\r\n')
  // On the screen the first column shows its own total.
  expect(files[1]![1]).toMatch(/\r\nTOTAL,$/)
  expect(lines().at(-1)![0]).toBe('R1 090.50')
})

it('says in the file which branch head office had chosen', async () => {
  // With no branch in the portal context, the name comes from the provider around the table.
  render(
    <ChosenBranch value="Hatfield">
      <DataTableReport {...report} />
    </ChosenBranch>,
  )
  await userEvent.click(screen.getByRole('button', { name: 'CSV' }))
  expect(files[0]![1]).toContain('\r\nBranch: Hatfield\r\n')
})

it('leaves all its rows and columns for the paper as long as it is there, an empty one too', async () => {
  const { container, rerender, unmount } = render(<DataTableReport {...report} caption="This week" />)
  await userEvent.type(screen.getByRole('searchbox'), 'cake')
  // Looked up anew each time, because the table and the text shown in its place are different
  // elements.
  const id = () => container.querySelector<HTMLElement>('[data-report-table-id]')!.dataset.reportTableId!
  // The search for cake leaves this copy alone: three rows in their given order, with the words of
  // State in place of its count.
  expect(ReportExportRegistry.getTable(id())).toMatchObject({
    caption: 'This week',
    rows: [{ name: 'Tea, iced', sales: 1000.5, state: 'Calm' }, { sales: null }, { units: null }],
    columns: [{ align: 'left' }, { align: 'right', numeric: true, total: true }, { total: false }, {}],
  })
  rerender(<DataTableReport {...report} rows={[]} />)
  expect(screen.getByText('No data for the selected period.')).toBeVisible()
  expect(ReportExportRegistry.getTable(id())?.rows).toEqual([])
  const last = id()
  unmount()
  expect(ReportExportRegistry.getTable(last)).toBeUndefined()
})
