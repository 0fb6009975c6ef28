import { jsPDF } from 'jspdf'
import { sastDateString } from '@/shared/tradingDay'
import type { ReportMeta, ReportTableSpec } from './exportRegistry'
import { CONTENT_WIDTH, drawFrames, PAPER, type ReportLogo, write } from './paperFrame'
import { REPORT_COLORS } from './paperLook'
import { drawTable, roomFor } from './paperTable'

export interface ReportPart {
  /** Tables that follow one another under the same heading share it. */
  heading?: string
  table: ReportTableSpec
}

export interface ReportPaper {
  meta: ReportMeta
  parts: readonly ReportPart[]
  logo?: ReportLogo
  /** E-mail address of who asked for it. */
  generatedBy?: string
}

const NO_BREAK_SPACE = 0xa0

/** The font's table lacks the space that groups thousands and takes it for a wide letter: amounts would not line up. */
function measureGroupedNumbers(page: jsPDF): void {
  for (const style of ['normal', 'bold', 'italic']) {
    const { widths } = page.setFont('helvetica', style).getFont().metadata.Unicode
    widths[NO_BREAK_SPACE] = widths[0x20]
  }
}

function drawHeading(page: jsPDF, heading: string, y: number): void {
  page.setFillColor(REPORT_COLORS.zebra).setDrawColor(REPORT_COLORS.primary).setLineWidth(0.4)
  page.rect(PAPER.margin, y, CONTENT_WIDTH, 7, 'FD')
  const look = { size: 11, style: 'bold', colour: REPORT_COLORS.text } as const
  write(page, heading, PAPER.margin + 3, y + 5, look)
}

/** A report as an A4 document. It needs no page, so that a server can draw the same paper. */
export function drawReport({ meta, parts, logo, generatedBy }: ReportPaper): jsPDF {
  // Plain, a thousand rows are 2 MB.
  const page = new jsPDF({ orientation: 'landscape', unit: 'mm', format: 'a4', compress: true })
  measureGroupedNumbers(page)
  let y = PAPER.top
  function needRoom(height: number) {
    if (y + height <= PAPER.bottom) return
    page.addPage()
    y = PAPER.top
  }

  let lastHeading: string | undefined
  for (const [place, { heading, table }] of parts.entries()) {
    if (heading && heading !== lastHeading) {
      needRoom(10 + roomFor(table))
      drawHeading(page, heading, y)
      lastHeading = heading
      y += 10
    } else if (place > 0) {
      y += 2
    }
    if (table.caption) {
      needRoom(5)
      write(page, table.caption, PAPER.margin, y, { size: 8, style: 'italic', colour: REPORT_COLORS.muted })
      y += 4
    }
    y = drawTable(page, table, y) + 6
  }
  if (parts.length === 0) {
    const look = { size: 11, style: 'italic', colour: REPORT_COLORS.muted } as const
    write(page, 'No data available for this report.', PAPER.margin, PAPER.top + 10, look)
  }
  drawFrames(page, meta, logo, generatedBy)
  return page
}

/** "Day-End Report" becomes day_end_report_2027-01-16.pdf. */
export function reportFileName(title: string): string {
  return `${title.replace(/[^a-z0-9]+/gi, '_').toLowerCase()}_${sastDateString()}.pdf`
}
