/*
 * A reply that is read while it is being written: events of a server, each with the next fragment of the text where
 * chat-completion interfaces have it.
 */

const DATA = 'data: '
const END = '[DONE]'

/** The fragments of the text as they arrive, however the network has cut them. */
export async function* fragmentsOf(body: ReadableStream<Uint8Array>): AsyncGenerator<string, void> {
  const reader = body.getReader()
  const decoder = new TextDecoder()
  let rest = ''
  try {
    for (;;) {
      const { done, value } = await reader.read()
      rest += done ? `${decoder.decode()}\n` : decoder.decode(value, { stream: true })
      const lines = rest.split('\n')
      rest = lines.pop()!
      for (const line of lines) {
        if (!line.startsWith(DATA)) continue
        const payload = line.slice(DATA.length).trim()
        if (payload === END) return
        const fragment = fragmentIn(payload)
        if (fragment) yield fragment
      }
      if (done) return
    }
  } finally {
    // Whoever wrote it may stop. A line that has broken has nothing left to cancel.
    reader.cancel().catch(() => {})
  }
}

/** A line that says nothing readable will say nothing later: the ones behind it still count. */
function fragmentIn(payload: string): string {
  try {
    const fragment = JSON.parse(payload)?.choices?.[0]?.delta?.content
    return typeof fragment === 'string' ? fragment : ''
  } catch {
    return ''
  }
}

/** The same form, for who writes such a reply. */
export function replyBody(fragments: AsyncGenerator<string, void>): ReadableStream<Uint8Array> {
  const encoder = new TextEncoder()
  const event = (payload: string) => encoder.encode(`${DATA}${payload}\n\n`)
  return new ReadableStream(
    {
      async pull(controller) {
        const { done, value } = await fragments.next()
        if (!done)
          return controller.enqueue(event(JSON.stringify({ choices: [{ delta: { content: value } }] })))
        controller.enqueue(event(END))
        controller.close()
      },
      cancel: () => fragments.return().then(() => {}),
    },
    // Nothing is written before somebody reads.
    { highWaterMark: 0 },
  )
}
