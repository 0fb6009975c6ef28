/** `events` on the channel of a mirror: as they were recorded, or a large page in less space. */
type EventsMessage = { batch: unknown[] } | { packed: string }

/** The hosted service takes messages of up to 256 kB; the rest is for their envelope. */
const LARGEST_MESSAGE_BYTES = 250_000

/** Many kiosks have a mobile line, and get their page through several times a session. */
const PACKED_FROM_BYTES = 32_000

const sizeOf = (text: string) => new Blob([text]).size

/** Null for what no message can hold. */
export async function packEvents(batch: unknown[]): Promise<EventsMessage | null> {
  const text = JSON.stringify(batch)
  const size = sizeOf(text)
  if (size < PACKED_FROM_BYTES) return { batch }
  if (typeof CompressionStream === 'undefined') return size <= LARGEST_MESSAGE_BYTES ? { batch } : null
  // A page is mostly its style sheet, which shrinks to a sixth.
  const packed = toBase64(await through(new CompressionStream('gzip'), new TextEncoder().encode(text)))
  return packed.length <= LARGEST_MESSAGE_BYTES ? { packed } : null
}

/** Takes the payloads of `events` and hands on what was recorded, in its order. */
export function readEvents(take: (batch: unknown[]) => void): (payload: unknown) => void {
  let queue = Promise.resolve()
  return (payload) => {
    const message = payload as Partial<{ batch: unknown[]; packed: string }> | null
    queue = queue
      .then(async () => take(message?.packed ? await unpack(message.packed) : (message?.batch ?? [])))
      .catch((error) => console.warn('[remote support] events that can not be read:', error))
  }
}

async function unpack(packed: string): Promise<unknown[]> {
  const bytes = Uint8Array.from(atob(packed), (letter) => letter.charCodeAt(0))
  return JSON.parse(new TextDecoder().decode(await through(new DecompressionStream('gzip'), bytes)))
}

const through = async (way: CompressionStream | DecompressionStream, bytes: Uint8Array<ArrayBuffer>) =>
  new Uint8Array(await new Response(new Blob([bytes]).stream().pipeThrough(way)).arrayBuffer())

function toBase64(bytes: Uint8Array): string {
  // A call takes only so many arguments.
  const step = 8192
  let text = ''
  for (let at = 0; at < bytes.length; at += step)
    text += String.fromCharCode(...bytes.subarray(at, at + step))
  return btoa(text)
}
