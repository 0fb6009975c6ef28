/*
 * Draws the document on A4 pages with jsPDF and returns the file as base64. The parts from the
 * head to the terms share one Paper and its `y`: each begins where the one before left it and
 * moves it down, so the order of calls is the order on the page. Wording and number formats come
 * from documentText, as for the HTML page. The feet are drawn last, once the number of pages is
 * known.
 */
import { jsPDF } from 'jspdf'
import { autoTable, type RowInput, type UserOptions } from 'jspdf-autotable'
import { paperText } from '@/frame/output/paperText'
import type { A4Document, DocumentParty } from './a4Document'
import { accentOf } from './a4Page'
import {
  bankLines,
  columnsOf,
  contactLines,
  formatDocumentAmount,
  formatDocumentDate,
  formatDocumentQuantity,
  identifierNote,
  SIGNED_LINES,
  totalLines,
  unitChips,
} from './documentText'

/** In millimetres. */
const PAGE = { width: 210, height: 297, margin: 15, bottom: 20 }
const RIGHT = PAGE.width - PAGE.margin
const WIDTH = RIGHT - PAGE.margin
/**
 * Font sizes are in points and positions in millimetres; a point is 25.4 / 72 mm. A line of size
 * 10 is thus 10 × 0.3528 × 1.35 = 4.76 mm high.
 */
const MM_PER_POINT = 0.3528
const LINE_HEIGHT = 1.35
const GREY = '#666666'

/** Fits within the space that the page gives to it too. */
const LOGO = { width: 50, height: 20 }

interface TextLook {
  size?: number
  style?: 'normal' | 'bold' | 'italic'
  colour?: string
  align?: 'left' | 'right'
}

/** Draws with text, so that it can be searched and copied, and a row is never cut in two. */
class Paper {
  readonly pdf = new jsPDF({ format: 'a4' })
  /** Where the next thing begins. */
  y = PAGE.margin

  /** Writes a text of as many lines as it takes. */
  write(text: string, x: number, width: number, look: TextLook = {}): void {
    const { size = 10, style = 'normal', colour = '#000000', align = 'left' } = look
    // Font and size must be set before the text is split, because splitTextToSize measures with
    // the current ones.
    this.pdf.setFont('helvetica', style).setFontSize(size).setTextColor(colour)
    const height = size * MM_PER_POINT * LINE_HEIGHT
    for (const line of this.pdf.splitTextToSize(paperText(text), width) as string[]) {
      // jsPDF puts the baseline at the given height, not the top of the letters, hence the three
      // quarters of a line. Aligned right, it takes x as the right edge.
      this.pdf.text(line, align === 'right' ? x + width : x, this.y + height * 0.75, { align })
      this.y += height
    }
  }

  /**
   * Options replace the defaults whole, except `styles`, which are merged: a caller that sets only
   * a font size keeps the font and the padding.
   */
  table(body: RowInput[], options: UserOptions = {}): void {
    autoTable(this.pdf, {
      startY: this.y,
      theme: 'plain',
      margin: { left: PAGE.margin, right: PAGE.margin, top: PAGE.margin, bottom: PAGE.bottom },
      rowPageBreak: 'avoid',
      body,
      ...options,
      styles: {
        font: 'helvetica',
        fontSize: 9,
        textColor: '#000000',
        cellPadding: { vertical: 1.2, horizontal: 1.5 },
        overflow: 'linebreak',
        ...options.styles,
      },
      // Runs for each page the table fills, so the last call leaves `y` under its final row. It
      // stands after the spread, so options can't displace it.
      didDrawPage: ({ cursor }) => {
        this.y = cursor?.y ?? this.y
      },
    })
  }

  /** Begins a page where what belongs together would be torn apart. */
  keepTogether(height: number): void {
    // The limit is 297 - 20 = 277 mm. At y = 237 a height of 40 just fits; at 238 a page begins.
    // The height is the caller's estimate.
    if (this.y + height <= PAGE.height - PAGE.bottom) return
    this.pdf.addPage()
    this.y = PAGE.margin
  }
}

function writeParty(paper: Paper, party: DocumentParty, x: number, width: number, size: number): void {
  paper.write(party.name, x, width, { size, style: 'bold' })
  for (const line of contactLines(party)) paper.write(line, x, width)
  for (const identifier of party.identifiers) {
    paper.write(`${identifier.label}: ${identifier.value}${identifierNote(identifier)}`, x, width)
  }
}

function drawLogo(paper: Paper, logo: string): void {
  const { width, height } = paper.pdf.getImageProperties(logo)
  // The tighter side decides: an image of 800 × 200 gets min(0.0625, 0.1) and becomes 50 × 12.5
  // mm. A small one is enlarged.
  const scale = Math.min(LOGO.width / width, LOGO.height / height)
  paper.pdf.addImage(logo, 'JPEG', PAGE.margin, paper.y, width * scale, height * scale)
  paper.y += height * scale + 2
}

function drawHead(paper: Paper, document: A4Document, logo: string | undefined): void {
  const accent = accentOf(document)
  const half = WIDTH / 2 - 4
  if (logo) drawLogo(paper, logo)
  writeParty(paper, document.seller, PAGE.margin, half, 14)
  const below = paper.y

  // Back to the top for the right column, which stands beside the seller. `below` keeps the end of
  // the left one, and the longer of the two places the rule.
  paper.y = PAGE.margin
  const right = (text: string, look: TextLook = {}) =>
    paper.write(text, RIGHT - half, half, { ...look, align: 'right' })
  right(document.title.toUpperCase(), { size: 22, style: 'bold', colour: accent })
  right(document.number, { size: 14, style: 'bold' })
  if (document.is_void) right('CANCELLED', { style: 'bold' })
  right(`Date ${formatDocumentDate(document.date)}`)
  if (document.client_reference) right(`Your Ref ${document.client_reference}`)

  paper.y = Math.max(below, paper.y) + 3
  paper.pdf.setDrawColor(accent).setLineWidth(0.5).line(PAGE.margin, paper.y, RIGHT, paper.y)
  paper.y += 5
}

/**
 * The frame is drawn after its content, when the height is known, so both must be on one page.
 * `write` has to advance `paper.y`.
 */
function drawBox(paper: Paper, document: A4Document, title: string, write: (x: number) => void): void {
  const top = paper.y
  paper.y += 3
  paper.write(title.toUpperCase(), PAGE.margin + 3, WIDTH - 6, {
    size: 8.5,
    style: 'bold',
    colour: accentOf(document),
  })
  write(PAGE.margin + 3)
  paper.y += 3
  paper.pdf
    .setDrawColor('#cccccc')
    .setLineWidth(0.25)
    .rect(PAGE.margin, top, WIDTH, paper.y - top)
  paper.y += 5
}

function drawLines(paper: Paper, document: A4Document): void {
  const columns = columnsOf(document)
  const rows = document.lines.map((line, place) => {
    const cells = [
      String(place + 1),
      [line.description, ...unitChips(line, document)].join('\n'),
      line.code ?? '',
      formatDocumentQuantity(line.quantity),
      formatDocumentAmount(line.unit_price_excl),
      formatDocumentAmount(line.line_total_excl),
    ]
    // The cells follow the order of columnsOf; a delivery note has 4 heads, so the cut drops both
    // prices.
    return cells.slice(0, columns.length).map(paperText)
  })
  const amount = { halign: 'right', cellWidth: 28 } as const
  paper.table(rows.length > 0 ? rows : [[{ content: 'No lines', colSpan: columns.length }]], {
    head: [
      columns.map((content, place) => ({
        content,
        styles: { halign: place > 2 ? 'right' : 'left' } as const,
      })),
    ],
    headStyles: { fillColor: '#f1f1f1', fontSize: 8 },
    styles: { lineColor: '#dddddd', lineWidth: { bottom: 0.2 } },
    columnStyles: {
      0: { cellWidth: 'wrap' },
      2: { cellWidth: 25 },
      3: { halign: 'right', cellWidth: 'wrap' },
      4: amount,
      5: amount,
    },
  })
  paper.y += 5
}

const TOTALS_WIDTH = 75

function drawMoney(paper: Paper, document: A4Document): void {
  const totals = totalLines(document)
  paper.keepTogether(7 * totals.length)
  paper.table(
    totals.map((cells) => cells.map(paperText)),
    {
      startY: paper.y,
      margin: { left: RIGHT - TOTALS_WIDTH, right: PAGE.margin, bottom: PAGE.bottom },
      styles: { fontSize: 10 },
      columnStyles: { 1: { halign: 'right' } },
      didParseCell: ({ row, cell }) => {
        // Only the last row, the total, is made bold. This happens before the table is laid out,
        // so the larger font counts in the row's height.
        if (row.index < totals.length - 1) return
        Object.assign(cell.styles, { fontStyle: 'bold', fontSize: 12, lineColor: '#000000' })
        cell.styles.lineWidth = { top: 0.5 }
      },
    },
  )
  paper.y += 5
  const bank = bankLines(document)
  if (bank.length === 0) return
  // Five lines of 4.76 mm, the title, the padding and the gap below come to about 39 mm, if no
  // value wraps.
  paper.keepTogether(40)
  drawBox(paper, document, 'Banking details', (x) => {
    for (const [label, value] of bank) paper.write(`${label} ${value}`, x, WIDTH - 6)
  })
}

function drawSignatures(paper: Paper): void {
  // Each of the three lines takes 14 + 4.3 mm, and 5 follow: just under 60.
  paper.keepTogether(60)
  for (const label of SIGNED_LINES) {
    paper.y += 14
    const end = label === 'Date' ? PAGE.margin + 60 : RIGHT
    paper.pdf.setDrawColor('#000000').setLineWidth(0.25).line(PAGE.margin, paper.y, end, paper.y)
    paper.write(label, PAGE.margin, WIDTH, { size: 9 })
  }
  paper.y += 5
}

/** More would run off the page. */
const FOOT_LINES = 2

function drawFeet({ pdf }: Paper, { title, number, layout }: A4Document): void {
  const y = PAGE.height - 13
  for (let page = 1; page <= pdf.getNumberOfPages(); page++) {
    pdf.setPage(page).setDrawColor('#cccccc').setLineWidth(0.2).line(PAGE.margin, y, RIGHT, y)
    pdf.setFont('helvetica', 'normal').setFontSize(8.5).setTextColor(GREY)
    // At most 60% of the width, 108 mm, which leaves room for the title and number on the right.
    const note = pdf.splitTextToSize(paperText(layout.footer_note ?? ''), WIDTH * 0.6) as string[]
    pdf.text(note.slice(0, FOOT_LINES), PAGE.margin, y + 4)
    pdf.text(paperText(`${title} ${number}`), RIGHT, y + 4, { align: 'right' })
  }
}

/**
 * The document as a PDF in base64. Its logo comes as the data address of a JPEG, for whoever draws can't fetch it everywhere.
 */
export function renderA4DocumentPdf(document: A4Document, logo?: string): string {
  const paper = new Paper()
  const { header_note, terms_text } = document.layout
  drawHead(paper, document, logo)
  drawBox(paper, document, 'Bill To', (x) => writeParty(paper, document.buyer, x, WIDTH - 6, 12))
  if (header_note) {
    paper.write(header_note, PAGE.margin, WIDTH, { style: 'italic' })
    paper.y += 3
  }
  drawLines(paper, document)
  if (document.doc_type === 'delivery_note') drawSignatures(paper)
  else drawMoney(paper, document)
  if (terms_text) {
    // One row for each line of the terms lets a long text run on to the next page between lines.
    const terms = terms_text.split('\n').map((line) => [paperText(line)])
    paper.table(terms, {
      head: [['Terms & conditions']],
      showHead: 'firstPage',
      styles: { cellPadding: { vertical: 0.4, horizontal: 0 } },
    })
  }
  drawFeet(paper, document)
  // What follows the comma of the data address is the base64, which has no commas itself.
  return paper.pdf.output('datauristring').split(',')[1] ?? ''
}
