/*
 * Round trips between the two halves of the reply stream: `fragmentsOf` has to find the text
 * however the bytes are cut, and `replyBody` has to write events that `fragmentsOf` reads back
 * unchanged. `read` joins the fragments, so the tests compare whole texts and not the cuts between
 * them.
 */
import { expect, it } from 'vitest'
import { fragmentsOf, replyBody } from './replyStream'

async function read(body: ReadableStream<Uint8Array>): Promise<string> {
  let text = ''
  for await (const fragment of fragmentsOf(body)) text += fragment
  return text
}

const says = (content: string) => `data: {"choices":[{"delta":{"content":"${content}"}}]}`

it.each([
  [
    'lines that end in both ways, and the last in none',
    `${says('a')}\r\n\n${says('b')}\n${says('é👍')}`,
    'abé👍',
  ],
  ['nothing behind the end', `${says('a')}\ndata:   [DONE]  \n${says('b')}\n`, 'a'],
  [
    'only what is text',
    `: alive\nevent: x\ndata:{"choices":[{"delta":{"content":"no"}}]}\ndata: {"usage":1}\ndata: {"choices":[{"delta":{"role":"assistant"}}]}\n${says('a')}\n`,
    'a',
  ],
  ['what follows a broken line', `data: {"choices":[{"del\n${says('a')}\n`, 'a'],
])('reads %s, wherever the network cuts them', async (_, sent, text) => {
  const bytes = new TextEncoder().encode(sent)
  // One byte at a time splits `é` over two reads and the emoji over four, so the decoder has to
  // keep half a character between reads.
  for (const size of [1, 5, bytes.length]) {
    const body = new ReadableStream({
      start(reply) {
        for (let at = 0; at < bytes.length; at += size) reply.enqueue(bytes.slice(at, at + size))
        reply.close()
      },
    })
    expect(await read(body)).toBe(text)
  }
})

it('writes what it reads, and asks for nothing that nobody reads', async () => {
  let asked = false
  async function* fragments() {
    asked = true
    yield 'one\n'
    yield '"two"'
  }
  const body = replyBody(fragments())
  // A turn of the event loop gives an eager stream its chance to pull; `asked` would be true by
  // then.
  await new Promise((resolve) => setTimeout(resolve))
  expect(asked).toBe(false)
  expect(await read(body)).toBe('one\n"two"')
})
