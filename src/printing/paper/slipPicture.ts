/*
 * Turns a stream of printer commands into one SVG picture of the paper. The pieces come from
 * readSlip in printing order; draw picks a drawing for each, made from its own corner at 0, 0, and
 * slipPicture shifts it to its alignment and stacks it below the last. The width that a drawing
 * reports decides where it stands, its height where the next one begins. Errors from reading the
 * stream pass through, so a faulty slip gives no picture.
 */
import { create } from 'qrcode'
import { escapeHtml } from '@/shared/html'
import { type Piece, paperDots, readSlip } from './printedSlip'

/*
 * Draws the paper that comes out of the printer, one unit for each dot of the print head.
 */

const LINE_DOTS = 30
/**
 * The width has to match the dots for each character in printedSlip.ts, where lines are wrapped; a
 * larger one here would run full lines off the paper.
 */
const CHARACTER = { width: 12, height: 24 }
const CUT = 'stroke="#888" stroke-dasharray="8 6"'

interface Drawing {
  svg: string
  width: number
  height: number
}

export function slipPicture(commands: string, columns = 42): string {
  const paper = paperDots(columns)
  let y = 20
  let svg = ''
  for (const piece of readSlip(commands, columns)) {
    const drawing = draw(piece, paper)
    // What is free beside the drawing. One of 150 dots on 576 without a margin leaves 426 and
    // starts at 213 when centred; one that is too wide starts at the margin.
    const room = Math.max(0, paper - piece.margin - drawing.width)
    const x = piece.margin + { left: 0, center: room / 2, right: room }[piece.align]
    svg += `<g transform="translate(${x} ${y})">${drawing.svg}</g>`
    y += drawing.height
  }
  return (
    `<svg xmlns="http://www.w3.org/2000/svg" width="${paper + 40}" height="${y + 20}" viewBox="-20 0 ${paper + 40} ${y + 20}">` +
    `<rect x="-20" width="100%" height="100%" fill="#fff"/>${svg}</svg>`
  )
}

function draw(piece: Piece, paper: number): Drawing {
  if (piece.kind === 'line') return drawLine(piece)
  if (piece.kind === 'image') return drawImage(piece)
  if (piece.kind === 'QR code') return drawQrCode(piece)
  if (piece.kind === 'bar code') return drawBarCode(piece)
  if (piece.kind === 'cut') return { svg: `<path d="M0 10H${paper}" ${CUT}/>`, width: paper, height: 20 }
  const note = `<text y="14" font-size="14" fill="#888">drawer opens, pin ${piece.pin}</text>`
  return { svg: note, width: paper, height: 20 }
}

const rect = (x: number, y: number, width: number, height: number) =>
  `<path d="M${x} ${y}h${width}v${height}h-${width}z"/>`

function drawLine({ characters }: Extract<Piece, { kind: 'line' }>): Drawing {
  const tall = Math.max(1, ...characters.map((character) => character.tall))
  const height = CHARACTER.height * tall
  let x = 0
  const letters = characters.map(({ text, bold, underline, ...size }) => {
    const place = `translate(${x} ${height - 6 * size.tall}) scale(${size.wide} ${size.tall})`
    x += CHARACTER.width * size.wide
    const look = `${bold ? ' font-weight="bold"' : ''}${underline ? ' text-decoration="underline"' : ''}`
    return text.trim()
      ? `<text transform="${place}" font-family="monospace" font-size="20"${look}>${escapeHtml(text)}</text>`
      : ''
  })
  return { svg: letters.join(''), width: x, height: height + LINE_DOTS - CHARACTER.height }
}

function drawImage({ bytesPerRow, rows, data }: Extract<Piece, { kind: 'image' }>): Drawing {
  const width = bytesPerRow * 8
  // The highest bit is the leftmost dot: dot 10 is in byte 1 under the mask 0x20.
  const isBlack = (dot: number) => data.charCodeAt(dot >> 3) & (0x80 >> (dot & 7))
  let svg = ''
  for (let dot = 0; dot < width * rows; dot++) {
    if (!isBlack(dot)) continue
    const start = dot
    // Joins neighbouring black dots into one bar, but not past the row's end, where the next dot
    // lies on the left edge again.
    while ((dot + 1) % width > 0 && isBlack(dot + 1)) dot++
    svg += `M${start % width} ${Math.floor(start / width)}h${dot - start + 1}v1h-${dot - start + 1}z`
  }
  return { svg: `<path d="${svg}"/>`, width, height: rows }
}

function drawQrCode({ text, dots, level }: Extract<Piece, { kind: 'QR code' }>): Drawing {
  const errorCorrectionLevel = (['L', 'M', 'Q', 'H'] as const)[level]
  const { modules } = create(text, { errorCorrectionLevel })
  let svg = ''
  modules.data.forEach((black, at) => {
    const [x, y] = [at % modules.size, Math.floor(at / modules.size)]
    if (black) svg += rect(x * dots, y * dots, dots, dots)
  })
  const side = modules.size * dots
  return { svg, width: side, height: side + 10 }
}

const DIGITS = [
  '0001101',
  '0011001',
  '0010011',
  '0111101',
  '0100011',
  '0110001',
  '0101111',
  '0111011',
  '0110111',
  '0001011',
]
/** The first digit isn't drawn: it stands in which of the next six are mirrored. */
const MIRRORED = [
  '',
  '001011',
  '001101',
  '001110',
  '010011',
  '011001',
  '011100',
  '010101',
  '010110',
  '011010',
]

const inverted = (bars: string) => bars.replace(/./g, (bar) => (bar === '1' ? '0' : '1'))
const reversed = (bars: string) => [...bars].reverse().join('')

function drawBarCode({ digits, height, dots }: Extract<Piece, { kind: 'bar code' }>): Drawing {
  const half = (from: number) => [...digits.slice(from, from + 6)].map((digit) => DIGITS[Number(digit)]!)
  // A first digit of 4 picks 010011, so the second, fifth and sixth of these digits are mirrored;
  // 0 picks the empty text and mirrors none.
  const left = half(1).map((bars, at) =>
    MIRRORED[Number(digits[0])]![at] === '1' ? reversed(inverted(bars)) : bars,
  )
  // With 13 digits this is 3 + 42 + 5 + 42 + 3 = 95 bars and gaps, 285 dots wide at 3 dots each.
  const bars = `101${left.join('')}01010${half(7).map(inverted).join('')}101`
  const svg = [...bars].map((bar, at) => (bar === '1' ? rect(at * dots, 0, dots, height) : '')).join('')
  const text = `<text y="${height + 20}" font-family="monospace" font-size="20">${digits}</text>`
  return { svg: svg + text, width: bars.length * dots, height: height + 30 }
}
