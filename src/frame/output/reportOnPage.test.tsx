/*
 * Follows a report from the page to paper: what `readReportParts` finds in a rendered container,
 * how `ReportView` and `ReportChart` show it, and what printing does when the browser refuses.
 * Tables reach the reader by two ways, registered under an id that an element on the page names,
 * or read from the drawn table itself. The registry and `localStorage` are shared by the tests, so
 * each view has a storage key of its own and each test sets the tables it needs. The printing
 * tests run on a faked clock through the helper `print`.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { DataTable } from '@/ui/dataTable/DataTable'
import { Section } from '@/ui/page/Section'
import { buildReportPdf } from './buildReportPdf'
import { ReportExportRegistry } from './exportRegistry'
import { readReportParts } from './pageTables'
import { printReport } from './printReport'
import { ReportChart } from './ReportChart'
import { ReportLoading } from './ReportLoading'
import { ReportView } from './ReportView'

/**
 * Hoisted because `vi.mock` is lifted above the imports, and its factory needs this function by
 * then.
 */
const download = vi.hoisted(() => vi.fn())
vi.mock('@/shared/files', () => ({ downloadFile: download }))

const columns = [{ key: 'name', label: 'Name' }]

it('takes what a report has registered, in the order of the page', async () => {
  ReportExportRegistry.setTable('a', { columns, rows: [{ name: 'all rows' }] })
  ReportExportRegistry.setTable('b', { columns, rows: [] })
  const { container } = render(
    <>
      <Section title="Cash">
        <div data-report-table-id="b" />
      </Section>
      <div data-report-table-id="gone" />
      <div>
        <h2>Cards</h2>
        <div data-report-table-id="a">
          <table />
        </div>
      </div>
    </>,
  )
  const parts = await readReportParts(container)
  // The page decides the order, not the registry: `b` was registered second but stands first. An
  // empty table counts if it is registered, `gone` drops out because nothing is registered under
  // it, and `a` brings its registered row although the table drawn there is empty.
  expect(parts.map(({ heading, table }) => [heading, table.rows.length])).toEqual([
    ['Cash', 0],
    ['Cards', 1],
  ])
})

it('reads the tables of a page that has registered none', async () => {
  const { container } = render(
    <>
      <Section title="VAT returns">
        <table>
          <thead>
            <tr>
              <th>Period</th>
              <th style={{ textAlign: 'right' }}>Amount</th>
            </tr>
          </thead>
          <tbody>
            <tr>
              <td> Jan 2027 </td>
              <td>R1 234.50</td>
              <td>
                <button type="button">Edit</button>
              </td>
            </tr>
          </tbody>
        </table>
      </Section>
      <table>
        <thead>
          <tr>
            <th>Empty</th>
          </tr>
        </thead>
        <tbody>
          <tr>
            <td colSpan={4}>No VAT returns yet</td>
          </tr>
        </tbody>
      </table>
    </>,
  )
  // Columns are keyed by place, and right alignment makes one numeric while its text stays as
  // drawn. The cell with the button has no header above it and is left out. The second table holds
  // only a message across its columns, so it makes no part at all.
  expect(await readReportParts(container)).toEqual([
    {
      heading: 'VAT returns',
      table: {
        columns: [
          { key: 'c0', label: 'Period', align: 'left', numeric: false },
          { key: 'c1', label: 'Amount', align: 'right', numeric: true },
        ],
        rows: [{ c0: 'Jan 2027', c1: 'R1 234.50' }],
      },
    },
  ])
})

it('reads a list to its end, although the page draws only what is in view', async () => {
  // A hundred rows more than the reader takes. Each amount equals its place, so the last row read
  // shows where it stopped: 2000 rows from 0 end at R1999.
  const rows = Array.from({ length: 2100 }, (_, number) => ({ id: String(number), amount: number }))
  const { container } = render(
    <Section title="Sales">
      <DataTable
        label="Sales"
        inAddress={false}
        columns={[{ key: 'amount', header: 'Amount', numeric: true, cell: ({ amount }) => `R${amount}` }]}
        rows={rows}
      />
    </Section>,
  )
  const [part, ...others] = await readReportParts(container)
  expect(others).toEqual([])
  // The thousands are parted by a no-break space, which a plain space would not match.
  expect(part).toMatchObject({ heading: 'Sales', table: { caption: 'The first 2\u00a0000 of 2\u00a0100' } })
  expect([part!.table.rows.length, part!.table.rows.at(-1)]).toEqual([2000, { amount: 'R1999' }])
})

it('shows a report as it was last looked at', () => {
  const report = <ReportView storageKey="sales" chart={<p>bars</p>} table={<p>figures</p>} />
  // A stored value that is none of the modes must fall back to showing both.
  localStorage.setItem('report-view:sales', 'upside down')
  const first = render(report)
  expect(screen.getByRole('button', { name: 'Both' })).toHaveAttribute('aria-pressed', 'true')
  fireEvent.click(screen.getByRole('button', { name: 'Table' }))
  // Only a fresh mount proves that the choice came from storage and not from the state of the
  // component.
  first.unmount()
  render(report)
  expect(screen.queryByText('bars')).toBeNull()
  expect(screen.getByText('figures')).toBeVisible()
})

it('has the figures for its paper where only the chart is shown, and makes none before they are read', async () => {
  const report = (isRead: boolean) => (
    <div id="own">
      <ReportView
        storageKey="paper"
        defaultMode="chart"
        chart={<p>bars</p>}
        table={isRead ? <p data-report-table-id="a">figures</p> : <ReportLoading />}
      />
    </div>
  )
  ReportExportRegistry.setTable('a', { columns, rows: [{ name: 'Cake' }] })
  const { container, rerender } = render(report(true))
  // Hidden, but still in the document: the reader finds the table there, so a view of the chart
  // alone has its figures on paper.
  expect(screen.getByText('figures')).not.toBeVisible()
  expect(await readReportParts(container)).toHaveLength(1)

  // With the loading mark in place of the table the PDF is refused, rather than made without
  // figures.
  rerender(report(false))
  await expect(buildReportPdf({ containerId: 'own' })).rejects.toThrow('has not been read yet')
})

it('marks in a heat map what is nothing', () => {
  const cellKeys = [
    { key: 'a', label: '08:00' },
    { key: 'b', label: '09:00' },
  ]
  render(
    <ReportChart
      type="heatmap"
      rowKey="day"
      cellKeys={cellKeys}
      data={[{ day: 'Mon', a: 0, b: '7.6' }]}
      currency
    />,
  )
  // Nothing is drawn as a dot, while the title still gives the amount. Below, the text '7.6'
  // counts as a number and is rounded to R8.
  expect(screen.getByTitle('Mon, 08:00: R0')).toHaveTextContent('·')
  expect(screen.getByTitle('Mon, 09:00: R8')).toHaveTextContent('R8')
})

beforeEach(() => {
  URL.createObjectURL = () => 'about:blank'
  URL.revokeObjectURL = () => {}
})
// Real timers are restored here too, because a test that fails inside `print` never reaches its
// own last line.
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  download.mockReset()
})

/** Prints a report in a browser whose frames print so, and waits for as long as it may take. */
async function print(inFrame: () => void): Promise<void> {
  // This also clears away the frame of an earlier call, so each printing starts with none.
  document.body.innerHTML = '<div id="report"></div>'
  // A frame has a window only once it is in the document, so it is attached first and its `print`
  // replaced afterwards. `appendChild` does the attaching, as `append` would call this mock again.
  vi.spyOn(document.body, 'append').mockImplementation((frame) => {
    document.body.appendChild(frame as Node)
    Object.assign((frame as HTMLIFrameElement).contentWindow!, { print: inFrame, focus: () => {} })
  })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  let isDone = false
  // Not awaited, since its waits end only when the loop below moves the clock.
  void printReport('report', 'Sales').then(() => {
    isDone = true
  })
  while (!isDone) await vi.advanceTimersByTimeAsync(500)
  vi.useRealTimers()
}

it('leaves the document to the print dialog, and downloads what the browser refuses to print', async () => {
  const opened = vi.fn()
  await print(opened)
  expect(opened).toHaveBeenCalledTimes(1)
  // The dialog reads it again for another printer.
  expect(document.querySelectorAll('iframe')).toHaveLength(1)
  expect(download).not.toHaveBeenCalled()

  const refused = vi.fn(() => {
    throw new DOMException('Blocked')
  })
  await print(refused)
  // Nine attempts are made before the PDF is downloaded instead.
  expect(refused).toHaveBeenCalledTimes(9)
  expect(download).toHaveBeenCalledWith(expect.stringMatching(/^sales_.*\.pdf$/), expect.any(Blob))
})
