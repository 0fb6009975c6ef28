import { WebSocket } from 'ws'
import type { Listener, Subscription } from './changes'
import { type Broadcast, type Message, writeBroadcast } from './frames'
import type { Presence } from './presence'
import type { ChannelRights } from './rights'

/** A recorded page of a customer display is the largest thing that clients send each other. */
export const LARGEST_MESSAGE = 4 * 1024 * 1024
/** A client this far behind has stopped reading; it is cut off, connects again and reads what it missed. */
const LARGEST_BACKLOG = 4 * LARGEST_MESSAGE

export const PREFIX = 'realtime:'

export interface Connection {
  socket: WebSocket
  /** The key of the deployment that it was opened with. */
  key: string
  /** By topic. */
  channels: Map<string, Channel>
}

/** One client's place in a channel. */
export interface Channel extends Listener {
  connection: Connection
  topic: string
  isPrivate: boolean
  rights: ChannelRights
  hearsItself: boolean
  wantsReceipts: boolean
  subscriptions: Subscription[]
  /** The name under which the others see who is here; several members may share one. */
  presenceKey: string
  watchesPresence: boolean
  /** What it has told the others of itself. */
  presence?: Presence
  expiry?: NodeJS.Timeout
}

export function send({ socket }: Connection, message: unknown[] | Buffer): void {
  if (socket.readyState !== WebSocket.OPEN) return
  if (socket.bufferedAmount > LARGEST_BACKLOG) socket.terminate()
  else socket.send(Buffer.isBuffer(message) ? message : JSON.stringify(message))
}

export function reply(
  connection: Connection,
  { joinRef, ref, topic }: Pick<Message, 'joinRef' | 'ref' | 'topic'>,
  status: 'ok' | 'error',
  response: Record<string, unknown> = {},
): void {
  send(connection, [joinRef, ref, topic, 'phx_reply', { status, response }])
}

export function tellSystem(
  channel: Channel,
  extension: string,
  status: 'ok' | 'error',
  message: string,
): void {
  channel.tell('system', { extension, status, message, channel: channel.topic.slice(PREFIX.length) })
}

/** Public and private channels of one name are two rooms, so that nobody slips past a rule by its name. */
export function makeRooms() {
  const rooms = new Map<string, Set<Channel>>()
  const keyOf = (topic: string, isPrivate: boolean) => `${isPrivate ? 'private' : 'public'} ${topic}`

  return {
    enter(channel: Channel): void {
      const key = keyOf(channel.topic, channel.isPrivate)
      rooms.set(key, (rooms.get(key) ?? new Set()).add(channel))
    },
    leave(channel: Channel): void {
      const key = keyOf(channel.topic, channel.isPrivate)
      const room = rooms.get(key)
      room?.delete(channel)
      if (room?.size === 0) rooms.delete(key)
    },
    /** Everybody in the channel's room. */
    membersWith: ({ topic, isPrivate }: Channel): Channel[] => [
      ...(rooms.get(keyOf(topic, isPrivate)) ?? []),
    ],
    publish(topic: string, isPrivate: boolean, broadcast: Broadcast, sender?: Channel): void {
      const room = rooms.get(keyOf(topic, isPrivate))
      if (!room) return
      const frame = writeBroadcast(topic, broadcast)
      for (const channel of room) {
        if (channel !== sender || channel.hearsItself) send(channel.connection, frame)
      }
    },
  }
}

export type Rooms = ReturnType<typeof makeRooms>
