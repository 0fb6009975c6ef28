/*
 * Lets callers broadcast over HTTP without holding a socket: one route takes a JSON list of
 * messages, the other a single raw body with its topic and event in the path. Both find out who is
 * calling, then hand each broadcast to one shared step that checks the lengths of the names and,
 * for private channels, the right to send. Only then does it go to the room, with no sender named,
 * so no member is left out as the one who sent it.
 */
import { Hono } from 'hono'
import { type BackendContext, HttpError } from '../context'
import type { Caller } from '../identity'
import { PREFIX, type Rooms } from './channel'
import { type Broadcast, jsonBroadcast, LONGEST_NAME } from './frames'
import { rightsOn } from './rights'

interface SentMessage {
  topic: string
  event: string
  payload?: unknown
  private?: boolean
}

/**
 * Payload and flag stay unchecked: a missing payload becomes an empty object later, and only a
 * literal true makes a message private.
 */
function isSendable(message: unknown): message is SentMessage {
  const { topic, event } = (message ?? {}) as Partial<SentMessage>
  return typeof topic === 'string' && typeof event === 'string'
}

/** Broadcasts from those who have not joined the channel. */
export function broadcastRoutes(context: BackendContext, rooms: Rooms): Hono {
  async function publish(caller: Caller, name: string, isPrivate: boolean, broadcast: Broadcast) {
    const topic = PREFIX + name
    // The prefix takes 9 of the 255 bytes, which leaves 246 for the name; bytes count, so "é"
    // costs two.
    if (Buffer.byteLength(topic) > LONGEST_NAME || Buffer.byteLength(broadcast.event) > LONGEST_NAME) {
      throw new HttpError(422, { message: 'The name of the channel or event is too long' })
    }
    if (isPrivate && !(await rightsOn(context.db, caller, name)).sends.includes('broadcast')) {
      throw new HttpError(403, { message: 'You do not have permissions to write to this Channel topic' })
    }
    rooms.publish(topic, isPrivate, broadcast)
  }

  return new Hono()
    .post('/api/broadcast', async (c) => {
      const caller = await context.callerOf(c.req.raw)
      const body: { messages?: unknown } | null = await c.req.json().catch(() => null)
      if (!Array.isArray(body?.messages) || !body.messages.every(isSendable)) {
        throw new HttpError(422, { message: 'Each message needs a topic and an event' })
      }
      for (const { topic, event, payload, private: isPrivate } of body.messages) {
        await publish(caller, topic, isPrivate === true, jsonBroadcast(event, payload))
      }
      return c.body(null, 202)
    })
    .post('/api/broadcast/:topic/events/:event', async (c) => {
      const caller = await context.callerOf(c.req.raw)
      const { topic, event } = c.req.param()
      // Anything but this exact type counts as JSON, a missing header included.
      const isJson = c.req.header('content-type') !== 'application/octet-stream'
      const body = Buffer.from(await c.req.arrayBuffer())
      if (isJson && !isValidJson(body)) {
        throw new HttpError(400, { message: 'The payload is not valid JSON' })
      }
      await publish(caller, topic, c.req.query('private') === 'true', { event, isJson, body })
      return c.body(null, 202)
    })
}

function isValidJson(body: Buffer): boolean {
  try {
    JSON.parse(body.toString())
    return true
  } catch {
    return false
  }
}
