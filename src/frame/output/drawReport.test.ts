// @vitest-environment node
import { inflateSync } from 'node:zlib'
import { expect, it } from 'vitest'
import { drawReport, type ReportPart, reportFileName } from './drawReport'
import type { ReportTableSpec } from './exportRegistry'

/**
 * It names no organisation, so the footer falls back to the owner's name, which the last test
 * looks for.
 */
const meta = { title: 'Day-End Report', generatedAt: '16 Jan 2027, 15:00' }

/** The texts of the document in the order in which they are drawn, page after page. */
function draw(...parts: ReportPart[]) {
  const page = drawReport({ meta, parts, generatedBy: 'thandi@kloof.test' })
  // The document comes out as one binary string in which each page's drawing commands form a
  // stream. They are deflated because `drawReport` turns compression on, so they must be inflated
  // before any text can be found.
  const streams = page.output().matchAll(/stream\n(.*?)\nendstream/gs)
  const content = [...streams].map(([, stream]) =>
    inflateSync(Buffer.from(stream!, 'latin1')).toString('latin1'),
  )
  // jsPDF writes each line of text as its own `(...) Tj`, so a cell that broke into two lines
  // would show up here as two texts.
  const drawn = [...content.join('\n').matchAll(/\((.*?)\) Tj/g)].map(([, text]) => text!)
  return { texts: drawn.map((text) => text.replaceAll('\u00a0', ' ')), pages: page.getNumberOfPages() }
}

/**
 * Covers one column of each kind: plain text, an amount that is summed without asking for it, and
 * a number that is summed because `total` is set.
 */
const sales = (rows: ReportTableSpec['rows']): ReportTableSpec => ({
  columns: [
    { key: 'name', label: 'Name' },
    { key: 'amount', label: 'Amount', currency: true },
    { key: 'units', label: 'Units', numeric: true, total: true },
  ],
  rows,
  rowNumbers: true,
  showTotals: true,
})

it('writes amounts, what is no number, and totals of what is one', () => {
  const { texts } = draw({
    table: sales([
      { name: 'Ṱhaḓo − day', amount: 1234.5, units: '3' },
      { name: null, amount: -0.001, units: 'n/a' },
    ]),
  })
  // The expected texts go through the same locale as the code, so they don't depend on which space
  // groups the thousands. The total is 1234.5 − 0.001 = 1234.499, which rounds to 1 234,50, and
  // −0.001 alone has to appear as zero without a minus.
  const [thousand, total, nothing] = [1234.5, 1234.499, 0].map((amount) =>
    `R ${amount.toLocaleString('en-ZA', { minimumFractionDigits: 2, maximumFractionDigits: 2 })}`.replaceAll(
      '\u00a0',
      ' ',
    ),
  )
  // Four heads, two rows of four and a totals row of four make 16 texts. The frame is drawn after
  // the table, so its texts come later and are cut off.
  expect(texts.slice(0, 16)).toEqual(
    // The font has no letters for Venda names and no minus: other signs would stand there.
    [
      '#',
      'Name',
      'Amount',
      'Units',
      '1',
      'Thado - day',
      thousand,
      '3',
      '2',
      '',
      nothing,
      'n/a',
      '',
      'TOTAL',
      total,
      '3',
    ],
  )
})

it('breaks no day and no amount, however many columns there are', () => {
  const names = Array.from({ length: 18 }, (_, place) => `Tender ${place}`)
  const columns = names.map((label) => ({ key: label, label, currency: true }))
  const amounts = Object.fromEntries(names.map((name) => [name, 205.5]))
  const { texts } = draw({
    table: {
      columns: [{ key: 'day', label: 'Date' }, ...columns],
      rows: [{ day: '2026-12-03', ...amounts }],
    },
  })
  // One date and 18 amounts give 19 heads and 19 cells. A single broken cell would add a text and
  // shift all that follow it.
  expect(texts.slice(0, 38)).toEqual(['Date', ...names, '2026-12-03', ...names.map(() => 'R 205,50')])
})

it('gives tables one heading where they share it, and none a totals row without rows', () => {
  const table = { ...sales([]), rowNumbers: false }
  const { texts } = draw(
    { heading: 'Cash', table },
    { heading: 'Cash', table },
    { heading: 'Cards', table: { ...table, caption: 'Till 1' } },
  )
  const nothing = ['Name', 'Amount', 'Units', 'No data']
  // One "Cash" stands before two tables of four texts each, then heading, caption and the third
  // table: 1 + 4 + 4 + 1 + 1 + 4 = 15. Totals are asked for, yet no TOTAL may appear.
  expect(texts.slice(0, 15)).toEqual(['Cash', ...nothing, ...nothing, 'Cards', 'Till 1', ...nothing])
})

it('heads every page, and says so when there is nothing', () => {
  // At about 6.9 mm a row, some 20 rows fit under the table's head on a page, so 45 rows and their
  // totals reach a third page.
  const rows = Array.from({ length: 45 }, (_, place) => ({ name: `Row ${place}`, amount: 1, units: 1 }))
  const long = draw({ table: sales(rows) })
  expect(long.pages).toBe(3)
  expect(long.texts.filter((text) => text === 'Day-End Report')).toHaveLength(3)
  for (const page of [1, 2, 3]) expect(long.texts).toContain(`Page ${page} of 3`)
  expect(long.texts).toContain('Tillora  ·  thandi@kloof.test')
  expect(draw().texts[0]).toBe('No data available for this report.')
  // The day comes from the real clock, so only its form can be checked.
  expect(reportFileName(meta.title)).toMatch(/^day_end_report_\d{4}-\d\d-\d\d\.pdf$/)
})
