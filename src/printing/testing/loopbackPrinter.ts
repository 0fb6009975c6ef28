import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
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

const PATH = '/cgi-bin/epos/service.cgi'

/** The maker's manual knows posts alone. `speaks: 'sockets'` is the other kind, which takes none. */
export async function startLoopbackPrinter(
  port = 0,
  { speaks = 'posts' as 'posts' | 'sockets' } = {},
): Promise<LoopbackPrinter> {
  const server = createServer(async (request, response) => {
    const { pathname, searchParams } = new URL(request.url!, 'http://printer')
    if (speaks !== 'posts' || pathname !== PATH) return response.writeHead(404).end()
    // Its service is for pages of other sites, so it answers what browsers ask before they post.
    response.setHeader('Access-Control-Allow-Origin', '*')
    response.setHeader('Access-Control-Allow-Headers', 'Content-Type, SOAPAction, If-Modified-Since')
    if (request.method === 'OPTIONS') return response.end()
    if (request.method !== 'POST') return response.writeHead(405).end()
    const answer = print(await text(request), searchParams)
    if (answer) response.setHeader('Content-Type', 'text/xml; charset=utf-8').end(answer)
    else if (printer.state === 'hangs up') request.socket.destroy()
  })
  const sockets = new WebSocketServer({ noServer: true })
  server.on('upgrade', (request, socket, head) => {
    // A real one doesn't answer at all.
    if (speaks !== 'sockets') return socket.destroy()
    sockets.handleUpgrade(request, socket, head, (opened) => {
      const query = new URL(request.url!, 'http://printer').searchParams
      opened.on('message', (data) => {
        const answer = print(data.toString(), query)
        if (answer) opened.send(answer)
        else if (printer.state === 'hangs up') opened.terminate()
      })
    })
  })
  await new Promise<void>((resolve) => server.listen(port, '127.0.0.1', resolve))

  const printer: LoopbackPrinter = {
    address: `127.0.0.1:${(server.address() as AddressInfo).port}`,
    prints: [],
    complaints: [],
    state: 'ready',
    arrivals: [],
    async close() {
      for (const socket of sockets.clients) socket.terminate()
      server.closeAllConnections()
      await new Promise((resolve) => server.close(resolve))
    },
  }

  /** What it answers, or null where it has the bytes and says nothing more. */
  function print(message: string, query: URLSearchParams): string | null {
    if (query.get('devid') !== 'local_printer') return reply('DeviceNotFound')
    const arrivedAt = performance.timeOrigin + performance.now()
    try {
      const bytes = bytesOf(message)
      if (printer.state === 'out of paper') return reply('EPTR_REC_EMPTY', 524_288)
      // Without anything to print it is only asked how it is.
      if (!bytes) return reply('')
      if (printer.state !== 'ready') return null
      printer.prints.push(bytes)
      printer.arrivals.push(arrivedAt)
      return reply('')
    } catch (error) {
      printer.complaints.push((error as Error).message)
      return reply('SchemaError')
    }
  }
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
