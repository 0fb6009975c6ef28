/*
 * Holds the measures of the page that the report's other drawing code keeps to, and draws what
 * repeats on each page around the content. The content is drawn first, between `PAPER.top` and
 * `PAPER.bottom`; `drawFrames` then goes back over the finished pages and puts the header and
 * footer into the bands left free. Text goes through `write`, which sets the whole look anew,
 * because jsPDF keeps font, size and colour from one call to the next. Positions are in
 * millimetres from the top left corner.
 */
import type { jsPDF } from 'jspdf'
import { OWNER } from '@/shared/owner'
import type { ReportMeta } from './exportRegistry'
import { REPORT_COLORS, REPORT_COPYRIGHT_LINE, REPORT_PROPERTY_NOTICE } from './paperLook'
import { paperText } from './paperText'

/** A4 across, in millimetres. */
export const PAPER = {
  width: 297,
  height: 210,
  margin: 12,
  header: 30,
  footer: 18,
  top: 36,
  bottom: 190,
}

/**
 * 297 − 2 × 12 = 273 mm.
 */
export const CONTENT_WIDTH = PAPER.width - 2 * PAPER.margin

const RIGHT = PAPER.width - PAPER.margin
const MIDDLE = PAPER.width / 2
const ON_BAND = '#e0e7ff'
const BETWEEN = '  ·  '

interface TextLook {
  size: number
  colour: string
  style?: 'normal' | 'bold' | 'italic'
  align?: 'left' | 'center' | 'right'
}

/** Writes a text on the line whose foot stands at `y`. */
export function write(
  page: jsPDF,
  text: string,
  x: number,
  y: number,
  { size, colour, style = 'normal', align = 'left' }: TextLook,
): void {
  // Callers pass raw text: `paperText` replaces what the font lacks here, just before drawing.
  // With `align` set to right or center, `x` is the right edge or the middle of the text.
  page.setFont('helvetica', style).setFontSize(size).setTextColor(colour)
  page.text(paperText(text), x, y, { align })
}

export interface ReportLogo {
  dataUrl: string
  w: number
  h: number
}

function drawLogo(page: jsPDF, { dataUrl, w, h }: ReportLogo): void {
  const height = 16
  // Keeps the picture's proportions at a fixed height: 400 × 100 pixels become 64 × 16 mm, with
  // the left edge at 285 − 64 = 221.
  const width = (height * w) / h
  try {
    page.addImage(dataUrl, 'PNG', RIGHT - width, 7, width, height)
  } catch (error) {
    // A picture that jsPDF refuses costs the report its logo, not the whole document.
    console.warn('The logo could not be placed on the report:', error)
  }
}

function drawHeader(page: jsPDF, meta: ReportMeta, logo: ReportLogo | undefined): void {
  page.setFillColor(REPORT_COLORS.primary).rect(0, 0, PAPER.width, PAPER.header, 'F')
  write(page, meta.title, PAPER.margin, 13, { size: 18, style: 'bold', colour: '#ffffff' })
  if (meta.subtitle) write(page, meta.subtitle, PAPER.margin, 18, { size: 9, colour: '#ffffff' })
  // Absent or empty parts drop out before joining, so no separator is left dangling.
  const place = [meta.organisation, meta.branch, meta.period].filter(Boolean).join(BETWEEN)
  write(page, place, PAPER.margin, 26, { size: 8.5, colour: ON_BAND })
  if (logo) drawLogo(page, logo)
  write(page, `Generated  ${meta.generatedAt}`, RIGHT, 26, { size: 8, colour: ON_BAND, align: 'right' })
}

function drawFooter(page: jsPDF, from: string, pageText: string): void {
  // The line stands at 210 − 18 = 192, just below the 190 where content ends.
  const rule = PAPER.height - PAPER.footer
  page.setDrawColor(REPORT_COLORS.line).setLineWidth(0.2).line(PAPER.margin, rule, RIGHT, rule)
  const small = { size: 7.5, colour: REPORT_COLORS.muted }
  write(page, from, PAPER.margin, 197, small)
  write(page, pageText, RIGHT, 197, { ...small, align: 'right' })
  write(page, REPORT_COPYRIGHT_LINE, MIDDLE, 197, {
    size: 7.5,
    style: 'bold',
    colour: REPORT_COLORS.primaryDark,
    align: 'center',
  })
  write(page, REPORT_PROPERTY_NOTICE, MIDDLE, 202, {
    size: 6.5,
    style: 'italic',
    colour: REPORT_COLORS.muted,
    align: 'center',
  })
}

/** Heads and foots every page. It comes last, when their number is known. */
export function drawFrames(page: jsPDF, meta: ReportMeta, logo?: ReportLogo, generatedBy?: string): void {
  const from = [meta.organisation || OWNER, generatedBy].filter(Boolean).join(BETWEEN)
  // Read once before the loop, which adds no pages, so "of" shows the same count throughout.
  const pages = page.getNumberOfPages()
  for (let number = 1; number <= pages; number++) {
    // Drawing goes to the current page, so `setPage` has to come first. The white boxes cover
    // anything the content left in the two bands, and must therefore be drawn before the header
    // and footer.
    page.setPage(number).setFillColor('#ffffff')
    page.rect(0, 0, PAPER.width, PAPER.header, 'F')
    page.rect(0, PAPER.height - PAPER.footer, PAPER.width, PAPER.footer, 'F')
    drawHeader(page, meta, logo)
    drawFooter(page, from, `Page ${number} of ${pages}`)
  }
}
