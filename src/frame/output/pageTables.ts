import { paperOfList } from '@/ui/dataTable/listPaper'
import type { ReportPart } from './drawReport'
import { type ReportColumnSpec, ReportExportRegistry, type ReportTableSpec } from './exportRegistry'

/** What encloses a table together with its heading. */
const BOX = 'section, [data-slot="card"]'
const HEADING = 'h1, h2, h3'

const textOf = (element: Element) => (element.textContent ?? '').replace(/\s+/g, ' ').trim()

/** The second-level heading that a registered table stands under. */
export function findSectionHeading(element: Element, container: Element): string | undefined {
  for (let at = element.parentElement; at && at !== container; at = at.parentElement) {
    // A `Section` has its heading on a line with its action.
    const heading = at.querySelector(
      at.matches('section') ? ':scope > :first-child h2, :scope > h2' : ':scope > h2',
    )
    if (heading) return textOf(heading)
  }
}

function headingOf(table: Element, container: Element): string | undefined {
  for (let at = table; at !== container; at = at.parentElement!) {
    const parent = at.parentElement!
    const box = parent.closest(BOX)
    const heading =
      [...parent.children].find((child) => child.matches(HEADING)) ??
      (box && container.contains(box) ? box.querySelector(HEADING) : null)
    if (heading) return textOf(heading)
  }
}

function alignOf(cell: Element): ReportColumnSpec['align'] {
  const { textAlign } = getComputedStyle(cell)
  if (textAlign === 'right' || textAlign === 'end') return 'right'
  return textAlign === 'center' ? 'center' : 'left'
}

/** A row that only says that there are none. */
const saysEmpty = ([cell, ...others]: HTMLTableCellElement[]) =>
  others.length === 0 && cell!.colSpan > 1 && /no .* (yet|found|available|data)/i.test(textOf(cell!))

function readTable(table: HTMLTableElement): ReportTableSpec | null {
  const columns = [...table.querySelectorAll('thead th')].map((cell, place): ReportColumnSpec => {
    const align = alignOf(cell)
    return { key: `c${place}`, label: textOf(cell), align, numeric: align === 'right' }
  })
  const rows = [...table.querySelectorAll('tbody tr')]
    .map((row) => [...row.querySelectorAll<HTMLTableCellElement>('td')])
    .filter((cells) => cells.length > 0 && !saysEmpty(cells))
    .map((cells) =>
      Object.fromEntries(cells.slice(0, columns.length).map((cell, place) => [`c${place}`, textOf(cell)])),
    )
  return columns.length > 0 && rows.length > 0 ? { columns, rows } : null
}

async function partOf(element: HTMLElement, container: Element): Promise<ReportPart | null> {
  const { reportTableId } = element.dataset
  if (reportTableId !== undefined) {
    const table = ReportExportRegistry.getTable(reportTableId)
    return table ? { heading: findSectionHeading(element, container), table } : null
  }
  const list = await paperOfList(element)
  if (list) return { heading: findSectionHeading(element, container), table: list }
  const table = readTable(element as HTMLTableElement)
  return table && { heading: headingOf(element, container), table }
}

/**
 * The tables of a report: as registered, or else as its page shows them. Lists are read anew, for the page holds only those
 * of their rows that are in view.
 */
export async function readReportParts(container: Element): Promise<ReportPart[]> {
  const isRegistered = container.querySelector('[data-report-table-id]') !== null
  const tables = isRegistered
    ? '[data-report-table-id], [data-list]'
    : '[data-list], table:not([data-list] table)'
  const parts = await Promise.all(
    [...container.querySelectorAll<HTMLElement>(tables)].map((element) => partOf(element, container)),
  )
  return parts.filter((part) => part !== null)
}
