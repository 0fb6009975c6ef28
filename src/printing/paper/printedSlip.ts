/*
 * Reads a stream of printer commands as a receipt printer does, so that tests and people see the slip. It stops at
 * every command that it doesn't know: a printer would put its letters on the paper.
 */

const DOTS_PER_CHARACTER = 12
/**
 * Indexed by code minus 0x80, so each character must keep its place: 0x9c is 28 places in, which
 * gives £.
 */
const UPPER_HALF_OF_PC437 =
  'ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜ¢£¥₧ƒáíóúñÑªº¿⌐¬½¼¡«»░▒▓│┤╡╢╖╕╣║╗╝╜╛┐└┴┬├─┼╞╟╚╔╩╦╠═╬╧╨╤╥╙╘╒╓╫╪┘┌█▄▌▐▀αßΓπΣσµτΦΘΩδ∞φε∩≡±≥≤⌠⌡÷≈°∙·√ⁿ²■\xa0'
const LATIN = new TextDecoder('windows-1252')

type Align = 'left' | 'center' | 'right'

export interface Character {
  text: string
  bold: boolean
  underline: boolean
  /** How many times as wide and as tall as usual. */
  wide: number
  tall: number
}

export type Piece = { align: Align; margin: number } & (
  | { kind: 'line'; characters: Character[] }
  | { kind: 'bar code'; digits: string; height: number; dots: number }
  | { kind: 'QR code'; text: string; dots: number; level: number }
  | { kind: 'image'; bytesPerRow: number; rows: number; data: string }
  | { kind: 'cut' }
  | { kind: 'drawer'; pin: number }
)

/** The narrow paper holds 384 dots, the wide one 576. */
export const paperDots = (columns: number): number => (columns === 32 ? 384 : 576)

/**
 * Walks the stream once with one cursor, at, which the helpers and handlers below move on. Each
 * character of the string stands for one byte. Text gathers in line until a line feed, a paper
 * feed, a cut or a full row pushes it as a piece.
 */
export function readSlip(commands: string, columns = 42): Piece[] {
  const pieces: Piece[] = []
  // Made anew for each reset, because the QR handler writes into state.qr; one shared object would
  // carry the old code's text past ESC @.
  const fresh = () => ({
    align: 'left' as Align,
    margin: 0,
    latin: false,
    style: { bold: false, underline: false, wide: 1, tall: 1 },
    barHeight: 162,
    barDots: 3,
    qr: { dots: 3, level: 0, text: '' },
  })
  let state = fresh()
  let line: Character[] = []
  let at = 0

  const place = () => ({ align: state.align, margin: state.margin })
  const take = () => {
    if (at >= commands.length) throw new Error('The stream ends inside a command')
    return commands.charCodeAt(at++)
  }
  // Low byte first, so the left take() has to run first: 0x40 0x02 gives 64 + 2 * 256 = 576.
  const takeTwo = () => take() + 256 * take()
  const takeText = (length: number) => {
    if (at + length > commands.length) throw new Error('The stream ends inside a command’s data')
    at += length
    return commands.slice(at - length, at)
  }
  const endLine = () => {
    pieces.push({ kind: 'line', characters: line, ...place() })
    line = []
  }
  // Wraps before a character that would pass the edge. On 576 dots without a margin 48 normal
  // characters fit, since a 49th needs 588; at double width it is 24.
  const print = (code: number) => {
    const width = line.reduce((sum, { wide }) => sum + wide, state.style.wide)
    if (width * DOTS_PER_CHARACTER > paperDots(columns) - state.margin) endLine()
    const byte = Uint8Array.of(code)
    const text = state.latin || code < 0x80 ? LATIN.decode(byte) : UPPER_HALF_OF_PC437[code - 0x80]!
    line.push({ text, ...state.style })
  }
  /** Takes effect only on a line that is still empty; in the middle of one it is a fault of ours. */
  const atLineStart = (what: string) => {
    if (line.length) throw new Error(`${what} inside a line`)
  }

  // Handlers by the letter after ESC. Each must take exactly the bytes that belong to its command,
  // or the loop would read the rest as text or as the next command.
  const afterEscape: Record<string, () => void> = {
    '@': () => {
      // Characters not yet fed are dropped here, not printed, and the code page returns to PC437
      // with the rest.
      line = []
      state = fresh()
    },
    t: () => {
      state.latin = take() === 16
    },
    E: () => {
      state.style = { ...state.style, bold: take() % 2 === 1 }
    },
    '-': () => {
      state.style = { ...state.style, underline: take() % 0x30 > 0 }
    },
    a: () => {
      atLineStart('Alignment')
      // The number may come as 1 or as the character '1': 0x31 % 0x30 is 1 as well, and both
      // centre. 3 finds nothing and throws.
      const align = (['left', 'center', 'right'] as const)[take() % 0x30]
      if (!align) throw new Error('Unknown alignment')
      state.align = align
    },
    d: () => {
      // The first round pushes the waiting text, so 3 after some text gives that line and two
      // empty ones; 0 leaves it waiting.
      for (let lines = take(); lines > 0; lines--) endLine()
    },
    p: () => {
      pieces.push({ kind: 'drawer', pin: take() === 0 ? 2 : 5, ...place() })
      take()
      take()
    },
    '2': () => {},
    '3': () => void take(),
  }

  const afterGroup: Record<string, () => void> = {
    '!': () => {
      const size = take()
      state.style = { ...state.style, wide: (size >> 4) + 1, tall: (size & 0xf) + 1 }
    },
    L: () => {
      atLineStart('Margin')
      state.margin = takeTwo()
    },
    V: () => {
      if (take() >= 65) take()
      if (line.length) endLine()
      pieces.push({ kind: 'cut', ...place() })
    },
    h: () => {
      state.barHeight = take()
    },
    w: () => {
      state.barDots = take()
    },
    H: () => void take(),
    k: () => {
      if (take() !== 2) throw new Error('Only EAN-13 bar codes are known')
      const end = commands.indexOf('\0', at)
      const digits = takeText(end - at)
      take()
      if (!/^\d{12,13}$/.test(digits)) throw new Error(`"${digits}" is no EAN-13 bar code`)
      const { barHeight: height, barDots: dots } = state
      pieces.push({ kind: 'bar code', digits, height, dots, ...place() })
    },
    '(': () => {
      if (takeText(1) !== 'k') throw new Error('Unknown command after GS (')
      // The length counts the two letters of the function too, so a dot size comes as 3 bytes.
      // Size, level and text are only stored; 1Q prints them, and so must come after them.
      const data = takeText(takeTwo())
      const [what, value] = [data.slice(0, 2), data.charCodeAt(2)]
      if (what === '1C') state.qr.dots = value
      else if (what === '1E') state.qr.level = value - 0x30
      else if (what === '1P') {
        const bytes = Uint8Array.from(data.slice(3), (character) => character.charCodeAt(0))
        state.qr.text = new TextDecoder('utf-8', { fatal: true }).decode(bytes)
      } else if (what === '1Q') pieces.push({ kind: 'QR code', ...state.qr, ...place() })
      else throw new Error('Unknown QR command')
    },
    v: () => {
      takeText(2)
      const [bytesPerRow, rows] = [takeTwo(), takeTwo()]
      const data = takeText(bytesPerRow * rows)
      pieces.push({ kind: 'image', bytesPerRow, rows, data, ...place() })
    },
  }

  while (at < commands.length) {
    const code = take()
    if (code === 0x0a) endLine()
    else if (code >= 0x20) print(code)
    else {
      // Control codes other than ESC and GS get an empty letter, which no handler has, and so end
      // in the error below.
      const letter = code === 0x1b || code === 0x1d ? takeText(1) : ''
      const run = (code === 0x1b ? afterEscape : code === 0x1d ? afterGroup : {})[letter]
      if (!run) throw new Error(`Unknown command 0x${code.toString(16)} "${letter}"`)
      run()
    }
  }
  // Text without a line feed behind it would stay in the printer's buffer, so a slip must end its
  // last line.
  if (line.length) throw new Error('The last line was never printed')
  return pieces
}

/** The slip as text, each line as the customer sees it. */
export function slipText(commands: string, columns = 42): string {
  return readSlip(commands, columns)
    .map((piece) => {
      if (piece.kind === 'bar code') return place(`[bar code ${piece.digits}]`, piece.align, columns)
      if (piece.kind === 'QR code') return place(`[QR code ${piece.text}]`, piece.align, columns)
      if (piece.kind === 'image')
        return place(`[image ${piece.bytesPerRow * 8} x ${piece.rows}]`, 'center', columns)
      if (piece.kind === 'drawer') return `[drawer, pin ${piece.pin}]`
      if (piece.kind === 'cut') return '[cut]'
      const text = piece.characters.map((character) => character.text).join('')
      return place(text, piece.align, columns)
    })
    .join('\n')
}

/**
 * Text longer than the row gets no indent and isn't cut. With 42 columns and 5 characters in the
 * centre, 37 are free and 18 go before.
 */
function place(text: string, align: Align, columns: number): string {
  const room = Math.max(0, columns - text.length)
  const before = align === 'left' ? 0 : align === 'right' ? room : Math.floor(room / 2)
  return (' '.repeat(before) + text).trimEnd()
}
