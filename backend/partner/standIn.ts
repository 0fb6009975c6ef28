import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { type PartnerEvent, signatureOf } from './events'

/*
 * The partner's site on this machine, for tests and for trying things out (`scripts/partner-site.ts`). It claims a code that
 * somebody types in, takes events that are signed, and knows each company by an id of its own.
 */

export interface StandInSite {
  /** For the setting `TQ_ONLINE_EVENTS_URL`. */
  eventsUrl: string
  received: PartnerEvent[]
  /** Answers nothing while it is away. */
  isAway: boolean
  claim(code: string): Promise<{ status: number; reply: Record<string, string> }>
  /** Tells of something that has happened there. */
  tell(event: { event_id: string; event_type: string; payload: object }): Promise<number>
  close(): Promise<void>
}

export async function startStandInSite({
  backendUrl,
  port = 0,
  onEvent,
}: {
  backendUrl: () => string
  port?: number
  onEvent?: (event: PartnerEvent) => void
}): Promise<StandInSite> {
  let keys = { api_key: '', signing_secret: '' }
  const post = (name: string, body: object) =>
    fetch(`${backendUrl()}/functions/v1/${name}`, {
      method: 'POST',
      headers: { 'content-type': 'application/json', 'x-api-key': keys.api_key },
      body: JSON.stringify(body),
    })

  const server = createServer(async (request, response) => {
    if (site.isAway) return void request.socket.destroy()
    const parts: Buffer[] = []
    for await (const part of request) parts.push(part as Buffer)
    const body = Buffer.concat(parts).toString()
    if (request.headers['x-tillora-signature'] !== (await signatureOf(body, keys.signing_secret || '-'))) {
      return void response.writeHead(401).end()
    }
    const event = JSON.parse(body) as PartnerEvent
    site.received.push(event)
    onEvent?.(event)
    response.writeHead(200, { 'content-type': 'application/json' })
    response.end(JSON.stringify({ entity_id: event.entity_id && `company-${event.entity_id.slice(0, 8)}` }))
  })

  const site: StandInSite = {
    eventsUrl: '',
    received: [],
    isAway: false,
    async claim(code) {
      const response = await post('integration-pair', { action: 'claim', code })
      const reply = await response.json()
      if (response.ok) keys = reply
      return { status: response.status, reply }
    },
    tell: async (event) => (await post('tqonline-events', event)).status,
    close: () => new Promise((resolve) => void server.close(() => resolve()).closeAllConnections()),
  }
  await new Promise<void>((resolve) => server.listen(port, '127.0.0.1', resolve))
  site.eventsUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}/events`
  return site
}
