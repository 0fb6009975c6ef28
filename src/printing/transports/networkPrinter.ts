import { ESC_POS } from '../escpos/commands'
import { IN_THE_NETWORK, isSecurePage, networkHint } from './localNetwork'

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
  return envelope(`<command>${digits}</command>${cut}`)
}

const envelope = (elements: string) =>
  '<s:Envelope xmlns:s="http://schemas.xmlsoap.org/soap/envelope/"><s:Body>' +
  `<epos-print xmlns="http://www.epson-pos.com/schemas/2011/03/epos-print">${elements}</epos-print>` +
  '</s:Body></s:Envelope>'

/** Prints nothing: the printer only says how it is. */
const QUESTION = envelope('')

/**
 * Prints on a network printer's own print service, straight from the page. Who stops waiting earlier doesn't stop
 * the printer: what has been sent may still come out.
 */
export async function sendToEpsonEpos(printer: EposPrinter, commands: string): Promise<void> {
  const { ipAddress, timeout = DEFAULT_EPOS_TIMEOUT_MS } = printer
  const service = `${ipAddress}/cgi-bin/epos/service.cgi?devid=local_printer&timeout=${timeout}`
  const limit = AbortSignal.timeout(timeout)
  const post = (message: string) =>
    fetch(`http://${service}`, {
      method: 'POST',
      headers: { 'Content-Type': 'text/xml; charset=utf-8', SOAPAction: '""' },
      body: message,
      signal: limit,
      ...(isSecurePage() && IN_THE_NETWORK),
    })
  const silent = (reason: 'timeout' | 'closed', isSent: boolean) => {
    const what = reason === 'timeout' ? `timed out after ${timeout}ms` : 'closed the connection'
    return new EposError(reason, `Printer at ${ipAddress} ${what}`, undefined, isSent)
  }
  // A request that breaks off doesn't say how far it came. After this one it is known that the printer was there.
  const takesPosts = await post(QUESTION).then(
    ({ ok }) => ok,
    () => false,
  )
  if (limit.aborted) throw silent('timeout', false)
  const hint = takesPosts ? '' : await networkHint()
  const request = eposRequest(commands)
  const reply = takesPosts
    ? await post(request)
        .then((answer) => answer.text())
        .catch(() => {
          throw silent(limit.aborted ? 'timeout' : 'closed', true)
        })
    : await askThroughSocket(`ws://${service}`, request, limit, {
        unreachable: () =>
          new EposError('unreachable', `Cannot connect to printer at ${ipAddress}${hint && `. ${hint}`}`),
        silent,
      })
  if (reply.includes('success="true"')) return
  const status = /status="(\d+)"/.exec(reply)?.[1]
  throw new EposError('refused', 'Printer returned error response', status)
}

/** For printers that take no posts. */
function askThroughSocket(
  address: string,
  request: string,
  limit: AbortSignal,
  failures: {
    unreachable: () => EposError
    silent: (reason: 'timeout' | 'closed', isSent: boolean) => EposError
  },
): Promise<string> {
  return new Promise((resolve, reject) => {
    let socket: WebSocket
    try {
      socket = new WebSocket(address)
    } catch {
      // Thrown for an address that is none, and on pages that may only open encrypted connections.
      reject(failures.unreachable())
      return
    }
    let isSent = false
    // Only the first of these counts.
    const end = (settle: () => void) => {
      settle()
      socket.close()
    }
    limit.addEventListener('abort', () => end(() => reject(failures.silent('timeout', isSent))))
    socket.onopen = () => {
      socket.send(request)
      isSent = true
    }
    socket.onmessage = ({ data }) => end(() => resolve(String(data)))
    socket.onerror = () => end(() => reject(failures.unreachable()))
    socket.onclose = () => reject(failures.silent('closed', isSent))
  })
}
