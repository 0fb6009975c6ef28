/** Plays the service of a language model for tests: the same addresses, the same refusals, answers that a test has chosen. */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'

interface Asked {
  model: string
  stream?: boolean
  response_format?: { type: string }
  messages: { role: string; content: string | { type: string; text?: string }[] }[]
  prompt?: string
}

/** Gives what the model says, as text or as an object; a number is a refusal with that status. */
type Answer = (asked: Asked) => object | string | number

const PIXEL =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

/**
 * Port 0 lets the system pick a free one, so several can run side by side. Until a test calls
 * answers, each request that passes faultOf is refused with 503.
 */
export async function startStandInModel(port = 0) {
  const asked: Asked[] = []
  let answer: Answer = () => 503
  const server = createServer(async (request, response) => {
    const body = await read(request)
    // Faulty requests are turned away before they are recorded, so asked holds only those that
    // reached the answer, including the ones it then refuses with a number.
    const fault = faultOf(request, body)
    if (fault) return refuse(response, ...fault)
    asked.push(body)
    const said = answer(body)
    if (typeof said === 'number') return refuse(response, said, 'The service refuses.')
    // For a picture the answer only decides between a refusal and PIXEL; its text is not used.
    if (request.url === '/v1/images/generations') return send(response, { data: [{ b64_json: PIXEL }] })
    const content = typeof said === 'string' ? said : JSON.stringify(said)
    if (!body.stream) {
      const message = { role: 'assistant', content, refusal: null }
      return send(response, {
        object: 'chat.completion',
        choices: [{ index: 0, message, finish_reason: 'stop' }],
      })
    }
    // The whole content comes in one event, followed by the closing [DONE]; a blank line ends each
    // server-sent event.
    response.setHeader('Content-Type', 'text/event-stream')
    const choices = [{ index: 0, delta: { content }, finish_reason: null }]
    response.end(`data: ${JSON.stringify({ object: 'chat.completion.chunk', choices })}\n\ndata: [DONE]\n\n`)
  })
  // The port is known only once the server listens, so reading the address has to wait for it.
  await new Promise<void>((resolve) => server.listen(port, '127.0.0.1', resolve))
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1/chat/completions`
  return {
    asked,
    // The list is emptied in place, since the test holds this same array; a new one would go
    // unseen there.
    answers: (next: Answer) => {
      answer = next
      asked.length = 0
    },
    settings: {
      ASSISTANT_URL: address,
      ASSISTANT_KEY: 'stand-in',
      ASSISTANT_MODEL: 'reads',
      ASSISTANT_PICTURE_MODEL: 'draws',
    },
    // Connections that are still open would otherwise keep the server from closing.
    close() {
      server.closeAllConnections()
      server.close()
    },
  }
}

async function read(request: IncomingMessage): Promise<Asked> {
  let body = ''
  for await (const chunk of request) body += chunk
  return JSON.parse(body)
}

/**
 * Gives the first fault found, or undefined for a request that passes: key, then address, then
 * model. Asking for text with the model draws gets 400, as does asking for a picture with reads.
 */
function faultOf({ url, headers }: IncomingMessage, body: Asked): [number, string] | undefined {
  if (headers.authorization !== 'Bearer stand-in') return [401, 'Incorrect API key provided']
  if (url === '/v1/images/generations') {
    return body.model === 'draws' && body.prompt ? undefined : [400, 'This model draws nothing.']
  }
  if (url !== '/v1/chat/completions') return [404, 'Unknown request URL']
  if (body.model !== 'reads' || !body.messages?.length) return [400, 'A model and messages are required.']
  const isOfJson = body.response_format?.type === 'json_object'
  // JSON mode is refused unless the messages say json somewhere, in capitals or not; the search
  // runs over them as serialized, so text within parts counts too.
  if (isOfJson && !JSON.stringify(body.messages).toLowerCase().includes('json')) {
    return [400, "'messages' must contain the word 'json' in some form"]
  }
}

function send(response: ServerResponse, body: object, status = 200) {
  response.writeHead(status, { 'Content-Type': 'application/json' })
  response.end(JSON.stringify(body))
}

const refuse = (response: ServerResponse, status: number, message: string) =>
  send(response, { error: { message, type: 'invalid_request_error', code: null } }, status)
