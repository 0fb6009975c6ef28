/** Everything a printer gets is a text in which each character stands for one byte. */
const byte = String.fromCharCode
const twoBytes = (number: number) => byte(number & 0xff, (number >> 8) & 0xff)

/** The printers' own commands, ready to be joined with text that has passed `printerText`. */
export const ESC_POS = {
  INIT: '\x1b@',
  /**
   * Windows-1252, whose upper half equals that of our texts. Without it printers show the characters of the
   * first PC there: "Θ" for "é".
   */
  CODE_PAGE_LATIN: '\x1bt\x10',

  BOLD_ON: '\x1bE1',
  BOLD_OFF: '\x1bE0',
  UNDERLINE_ON: '\x1b-1',
  UNDERLINE_OFF: '\x1b-0',
  DOUBLE_HEIGHT_ON: '\x1d!\x01',
  DOUBLE_WIDTH_ON: '\x1d!\x10',
  DOUBLE_SIZE_ON: '\x1d!\x11',
  DOUBLE_HEIGHT_OFF: '\x1d!\0',
  DOUBLE_WIDTH_OFF: '\x1d!\0',

  ALIGN_LEFT: '\x1ba0',
  ALIGN_CENTER: '\x1ba1',
  ALIGN_RIGHT: '\x1ba2',
  LINE_SPACING_DEFAULT: '\x1b2',
  LINE_SPACING_NARROW: '\x1b3\x10',
  /** In dots. */
  LEFT_MARGIN: (dots: number) => `\x1dL${twoBytes(dots)}`,

  LINE_FEED: '\n',
  FEED_LINES: (lines: number) => `\x1bd${byte(lines)}`,
  CUT_PAPER: '\x1dV\x01',
  CUT_PAPER_FEED: '\x1dVB\0',

  /** 50 ms on and 500 ms off. Drawers are wired to either pin. */
  CASH_DRAWER_KICK: '\x1bp\0\x19\xfa',
  CASH_DRAWER_KICK_PIN5: '\x1bp\x01\x19\xfa',

  BARCODE_HEIGHT: (dots: number) => `\x1dh${byte(dots)}`,
  BARCODE_WIDTH: (dots: number) => `\x1dw${byte(dots)}`,
  /** Of the digits for people: 2 is below. */
  BARCODE_POSITION: (position: number) => `\x1dH${byte(position)}`,
  BARCODE_EAN13: (digits: string) => `\x1dk\x02${digits}\0`,

  QR_CODE_SIZE: (dots: number) => `\x1d(k\x03\x001C${byte(dots)}`,
  /** 0 to 3: levels L, M, Q and H. */
  QR_CODE_ERROR: (level: number) => `\x1d(k\x03\x001E${byte(0x30 + level)}`,
  QR_CODE_STORE: (text: string) => {
    const data = byte(...new TextEncoder().encode(text))
    return `\x1d(k${twoBytes(data.length + 3)}1P0${data}`
  },
  QR_CODE_PRINT: '\x1d(k\x03\x001Q0',
} as const

/**
 * The commands whose data may hold any bytes. What follows them is no text, and whoever changes a text on its way
 * to a printer must leave it alone.
 */
export function* commandsWithData(commands: string): Generator<{ start: number; end: number }> {
  for (let at = commands.indexOf('\x1d'); at >= 0; at = commands.indexOf('\x1d', at + 1)) {
    const end = endOfData(commands, at)
    if (end === null) continue
    yield { start: at, end }
    at = end - 1
  }
}

function endOfData(commands: string, at: number): number | null {
  const number = (from: number) => commands.charCodeAt(from) + 256 * commands.charCodeAt(from + 1)
  if (commands.startsWith('(k', at + 1)) return at + 5 + number(at + 3)
  if (commands.startsWith('v0', at + 1)) return at + 8 + number(at + 4) * number(at + 6)
  if (commands[at + 1] !== 'k') return null
  const end = commands.indexOf('\0', at + 3)
  return end < 0 ? commands.length : end + 1
}
