/** What travels over the socket: JSON lists, but binary frames for broadcasts, whose content the server never reads. */
export interface Message {
  joinRef: string | null
  ref: string | null
  topic: string
  event: string
  payload: Record<string, unknown>
  /** Set in place of `payload` when `event` is "broadcast". */
  broadcast?: Broadcast
}

export interface Broadcast {
  event: string
  isJson: boolean
  body: Uint8Array
}

const CLIENT_BROADCAST = 3
const SERVER_BROADCAST = 4
/** A binary frame counts the bytes of its names in one byte. */
export const LONGEST_NAME = 255

export const jsonBroadcast = (event: string, payload: unknown): Broadcast => ({
  event,
  isJson: true,
  body: Buffer.from(JSON.stringify(payload ?? {})),
})

/** Throws for anything that the client library doesn't send. */
export function readMessage(data: Buffer, isBinary: boolean): Message {
  if (isBinary) return readBinary(data)
  const parts: unknown = JSON.parse(data.toString())
  if (!Array.isArray(parts)) throw new Error('A message is a list of five parts')
  const [joinRef, ref, topic, event, payload] = parts
  if (typeof topic !== 'string' || typeof event !== 'string')
    throw new Error('A message names its topic and event')
  const message = { joinRef: joinRef ?? null, ref: ref ?? null, topic, event, payload: payload ?? {} }
  if (event !== 'broadcast') return message
  return { ...message, broadcast: jsonBroadcast(String(message.payload.event), message.payload.payload) }
}

function readBinary(data: Buffer): Message {
  const [kind, ...sizes] = data.subarray(0, 6)
  if (kind !== CLIENT_BROADCAST) throw new Error('Unknown kind of binary message')
  let at = 7
  const [joinRef = '', ref = '', topic = '', event = ''] = sizes.map((size) => {
    at += size
    return data.toString('latin1', at - size, at)
  })
  const broadcast = { event, isJson: data[6] === 1, body: data.subarray(at) }
  return { joinRef, ref, topic, event: 'broadcast', payload: {}, broadcast }
}

export function writeBroadcast(topic: string, { event, isJson, body }: Broadcast): Buffer {
  const names = [Buffer.from(topic), Buffer.from(event)] as const
  const head = [SERVER_BROADCAST, names[0].length, names[1].length, 0, isJson ? 1 : 0]
  return Buffer.concat([Buffer.from(head), ...names, body])
}
