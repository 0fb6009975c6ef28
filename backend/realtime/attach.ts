import type { IncomingMessage, Server } from 'node:http'
import type { Hono } from 'hono'
import { type WebSocket, WebSocketServer } from 'ws'
import type { BackendContext } from '../context'
import { broadcastRoutes } from './broadcastRoutes'
import { changeFeed } from './changes'
import { type Connection, LARGEST_MESSAGE, makeRooms, PREFIX, reply } from './channel'
import { type Broadcast, jsonBroadcast, type Message, readMessage } from './frames'
import { makeMembership } from './membership'

const PATH = '/realtime/v1/websocket'
const PING_MS = 30_000

export interface Realtime {
  /** What is sent by HTTP, below `/realtime/v1`. */
  routes: Hono
  close(): Promise<void>
}

/** Answers the client library's live channels: table changes, broadcasts and who is there. */
export function attachRealtime(server: Server, context: BackendContext): Realtime {
  const callerOf = (token: string) =>
    context.callerOf(new Request('http://backend/', { headers: { authorization: `Bearer ${token}` } }))
  const feed = changeFeed(context.db)
  const rooms = makeRooms()
  const membership = makeMembership(context, callerOf, feed, rooms)
  const sockets = new WebSocketServer({ noServer: true, maxPayload: LARGEST_MESSAGE })
  const hearing = context.db.listen('realtime_sent', (sent) => {
    const [topic, isPrivate, event, payload] = JSON.parse(sent)
    rooms.publish(PREFIX + topic, isPrivate, jsonBroadcast(event, payload))
  })

  server.on('upgrade', (request, socket, head) => {
    const url = urlOf(request)
    if (!url) return socket.destroy()
    if (url.pathname !== PATH) {
      // The development server has a socket of its own.
      if (server.listenerCount('upgrade') === 1) socket.destroy()
      return
    }
    const key = url.searchParams.get('apikey') ?? ''
    const accept = () => sockets.handleUpgrade(request, socket, head, (opened) => open(opened, key))
    const refuse = () =>
      socket.end('HTTP/1.1 401 Unauthorized\r\nConnection: close\r\nContent-Length: 0\r\n\r\n')
    socket.on('error', () => socket.destroy())
    if (key) callerOf(key).then(accept, refuse)
    else refuse()
  })

  function open(socket: WebSocket, key: string): void {
    const connection: Connection = { socket, key, channels: new Map() }
    let answered = Promise.resolve()
    socket.on('message', (data: Buffer, isBinary) => {
      let message: Message
      try {
        message = readMessage(data, isBinary)
      } catch {
        return socket.close(1007, 'Unreadable message')
      }
      if (message.broadcast) return relay(connection, message, message.broadcast)
      if (message.event === 'heartbeat') return reply(connection, message, 'ok')
      // A channel may be left and joined again before the database has answered the first time.
      answered = answered.then(() => membership.answer(connection, message))
    })
    socket.on('error', () => socket.terminate())
    socket.on('close', () => {
      answered = answered.then(() => {
        for (const channel of connection.channels.values()) membership.leave(channel)
      })
    })
    endWhenSilent(socket)
  }

  function relay(connection: Connection, message: Message, broadcast: Broadcast): void {
    const channel = connection.channels.get(message.topic)
    if (channel?.rights.sends.includes('broadcast')) {
      rooms.publish(channel.topic, channel.isPrivate, broadcast, channel)
      if (channel.wantsReceipts) reply(connection, message, 'ok')
    } else {
      const reason = 'You do not have permissions to write to this Channel topic'
      reply(connection, message, 'error', { reason })
    }
  }

  return {
    routes: broadcastRoutes(context, rooms),
    async close() {
      for (const socket of sockets.clients) socket.terminate()
      sockets.close()
      await (await hearing)()
      await feed.close()
    },
  }
}

/** Null for what is no address, such as `//`: nobody catches what is thrown here, so it would end the process. */
function urlOf({ url = '/' }: IncomingMessage): URL | null {
  return URL.canParse(url, 'http://backend') ? new URL(url, 'http://backend') : null
}

/** A browser answers pings by itself, also in a tab whose own heartbeat it has slowed down. */
function endWhenSilent(socket: WebSocket): void {
  let isAlive = true
  const pinging = setInterval(() => {
    if (!isAlive) return socket.terminate()
    isAlive = false
    socket.ping()
  }, PING_MS)
  socket.on('pong', () => {
    isAlive = true
  })
  socket.on('close', () => clearInterval(pinging))
}
