import { ESC_POS } from '../escpos/commands'

export const DEFAULT_EPOS_TIMEOUT_MS = 10_000

export interface EposPrinter {
  ipAddress: string
  /** Kept by the records of printers; the print service has its own. */
  port?: number | null
  model?: string | null
  timeout?: number
}

export class EposError extends Error {
  override readonly name = 'EposError'

  constructor(
    readonly reason: 'refused' | 'unreachable' | 'closed' | 'timeout',
    message: string,
    /** The printer's own number for what is wrong, such as an open cover. */
    readonly status?: string,
    /** The printer had the bytes already when it fell silent: they may come out all the same. */
    readonly mayHavePrinted = false,
  ) {
    super(message)
  }
}

/**
 * XML has no place for most of a printer's commands, so they travel as hexadecimal digits. A printer that cuts
 * twice, or after a drawer kick that printed no line, leaves an empty strip behind.
 */
export function eposRequest(commands: string): string {
  const digits = Array.from(commands, (character) =>
    (character.charCodeAt(0) & 0xff).toString(16).padStart(2, '0'),
  ).join('')
  const needsCut = commands.includes(ESC_POS.LINE_FEED) && !commands.includes(ESC_POS.CUT_PAPER_FEED)
  const cut = needsCut ? '<cut type="feed"/>' : ''
  return (
    '<s:Envelope xmlns:s="http://schemas.xmlsoap.org/soap/envelope/"><s:Body>' +
    '<epos-print xmlns="http://www.epson-pos.com/schemas/2011/03/epos-print">' +
    `<command>${digits}</command>${cut}</epos-print></s:Body></s:Envelope>`
  )
}

/**
 * Prints on a network printer's own print service, straight from the page. Who stops waiting earlier doesn't stop
 * the printer: what has been sent may still come out.
 */
export function sendToEpsonEpos(printer: EposPrinter, commands: string): Promise<void> {
  const { ipAddress, timeout = DEFAULT_EPOS_TIMEOUT_MS } = printer
  return new Promise((resolve, reject) => {
    const unreachable = () => new EposError('unreachable', `Cannot connect to printer at ${ipAddress}`)
    let socket: WebSocket
    try {
      socket = new WebSocket(
        `ws://${ipAddress}/cgi-bin/epos/service.cgi?devid=local_printer&timeout=${timeout}`,
      )
    } catch {
      // Thrown for an address that is none, and on pages that may only open encrypted connections.
      reject(unreachable())
      return
    }
    const settle = (error?: EposError) => {
      clearTimeout(timer)
      socket.close()
      if (error) reject(error)
      else resolve()
    }
    let isSent = false
    const silent = (reason: 'timeout' | 'closed', what: string) =>
      settle(new EposError(reason, `Printer at ${ipAddress} ${what}`, undefined, isSent))
    const timer = setTimeout(() => silent('timeout', `timed out after ${timeout}ms`), timeout)
    socket.onopen = () => {
      socket.send(eposRequest(commands))
      isSent = true
    }
    socket.onmessage = ({ data }) => {
      const reply = String(data)
      if (reply.includes('success="true"')) settle()
      else {
        const status = /status="(\d+)"/.exec(reply)?.[1]
        settle(new EposError('refused', 'Printer returned error response', status))
      }
    }
    socket.onerror = () => settle(unreachable())
    socket.onclose = () => silent('closed', 'closed the connection')
  })
}
