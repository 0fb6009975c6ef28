import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { JSDOM } from 'jsdom'
import { WebSocketServer } from 'ws'

/*
 * A network printer on the loopback address, as strict as a device: it takes nothing but a well-formed request of
 * elements that it knows, and keeps the bytes that it would print.
 */

const SOAP = 'http://schemas.xmlsoap.org/soap/envelope/'
const EPOS = 'http://www.epson-pos.com/schemas/2011/03/epos-print'
const CUTS = ['feed', 'no_feed', 'reserve']
const FEED_AND_CUT = '\x1dVB\0'

export interface LoopbackPrinter {
  /** With its port, as the address of a printer is typed in. */
  address: string
  /** What each accepted request prints, one character for each byte. */
  prints: string[]
  /** Why it refused a request. */
  complaints: string[]
  state: 'ready' | 'out of paper' | 'silent' | 'hangs up'
  /** When the last byte of each print had arrived. */
  arrivals: number[]
  close(): Promise<void>
}

export async function startLoopbackPrinter(port = 0): Promise<LoopbackPrinter> {
  const server = createServer((_, response) => response.writeHead(404).end())
  const sockets = new WebSocketServer({ server, path: '/cgi-bin/epos/service.cgi' })
  await new Promise<void>((resolve) => server.listen(port, '127.0.0.1', resolve))

  const printer: LoopbackPrinter = {
    address: `127.0.0.1:${(server.address() as AddressInfo).port}`,
    prints: [],
    complaints: [],
    state: 'ready',
    arrivals: [],
    async close() {
      for (const socket of sockets.clients) socket.terminate()
      await new Promise((resolve) => server.close(resolve))
    },
  }

  sockets.on('connection', (socket, request) => {
    const query = new URL(request.url!, 'http://printer').searchParams
    socket.on('message', (data) => {
      if (printer.state === 'silent') return
      if (printer.state === 'hangs up') return socket.terminate()
      if (query.get('devid') !== 'local_printer') return socket.send(reply('DeviceNotFound'))
      if (printer.state === 'out of paper') return socket.send(reply('EPTR_REC_EMPTY', 524_288))
      const arrivedAt = performance.timeOrigin + performance.now()
      try {
        printer.prints.push(bytesOf(data.toString()))
        printer.arrivals.push(arrivedAt)
        socket.send(reply(''))
      } catch (error) {
        printer.complaints.push((error as Error).message)
        socket.send(reply('SchemaError'))
      }
    })
  })
  return printer
}

const reply = (code: string, status = 251_658_262) =>
  `<soapenv:Envelope xmlns:soapenv="${SOAP}"><soapenv:Body>` +
  `<response success="${code === ''}" code="${code}" status="${status}" xmlns="${EPOS}"/>` +
  '</soapenv:Body></soapenv:Envelope>'

function bytesOf(request: string): string {
  // Throws for everything that XML doesn't allow, such as the bytes of printer commands.
  const { document } = new JSDOM(request, { contentType: 'text/xml' }).window
  const envelope = document.documentElement
  const print = envelope.firstElementChild?.firstElementChild
  if (envelope.namespaceURI !== SOAP || print?.localName !== 'epos-print' || print.namespaceURI !== EPOS) {
    throw new Error('No epos-print element in a SOAP envelope')
  }
  return [...print.children].map(bytesOfElement).join('')
}

function bytesOfElement(element: Element): string {
  const content = element.textContent ?? ''
  if (element.localName === 'text') return content
  if (element.localName === 'cut' && CUTS.includes(element.getAttribute('type') ?? '')) return FEED_AND_CUT
  if (element.localName === 'command' && /^([0-9a-f]{2})+$/i.test(content)) {
    return Buffer.from(content, 'hex').toString('latin1')
  }
  throw new Error(`The printer doesn't know <${element.localName}> with "${content.slice(0, 20)}"`)
}
