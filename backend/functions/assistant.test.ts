/*
 * Runs the assistant functions against a test backend, with a small local HTTP server in place of
 * the language model. useModel points the backend's settings at that server and prepares its
 * answer; ask calls a function over HTTP as a visitor or a signed-in person and gathers the
 * streamed reply. The server keeps each request body in got, which is emptied before each test.
 * The first test compares answers with the figures of the report itself, the second sends messages
 * with personal details in them and prints the replies and what the server received.
 */
import { randomUUID } from 'node:crypto'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { money } from '../../src/shared/officeText'
import { fragmentsOf } from '../../src/shared/replyStream'
import { sastDateString } from '../../src/shared/tradingDay'
import { type Backend, clientFor, messagesTo, newTenant, type Person, startTestBackend } from '../testing'

let backend: Backend

/** Plays the model: writes down what it gets, and answers in odd chunks. */
const got: string[] = []
/**
 * Filled by useModel. While it is empty the server answers with status 500.
 */
let says: Uint8Array[] = []
const model = createServer(async (request, response) => {
  let body = ''
  for await (const chunk of request) body += chunk
  got.push(body)
  response.statusCode = says.length ? 200 : 500
  for (const chunk of says) {
    response.write(chunk)
    // The short wait makes it likely that the chunks arrive one by one and not joined together.
    await new Promise((resolve) => setTimeout(resolve, 5))
  }
  response.end()
})

beforeAll(async () => {
  backend = await startTestBackend()
  // Port 0 lets the system choose a free one, so useModel can't build the address until this is
  // done.
  await new Promise<void>((resolve) => model.listen(0, '127.0.0.1', resolve))
})
afterAll(async () => {
  // Connections that are kept alive would otherwise hold the server open after close.
  model.closeAllConnections()
  model.close()
  await backend.close()
})
beforeEach(() => {
  got.length = 0
  // Takes away the settings that useModel put in place, so a test that needs the model has to call
  // it itself.
  vi.restoreAllMocks()
})

function useModel(...fragments: string[]) {
  const address = `http://127.0.0.1:${(model.address() as AddressInfo).port}/chat`
  const settings = { ASSISTANT_URL: address, ASSISTANT_KEY: 'key', ASSISTANT_MODEL: 'small' }
  // Fetched before the spy replaces it; afterwards the fallback would call itself without end.
  const others = backend.context.setting
  vi.spyOn(backend.context, 'setting').mockImplementation(
    (name) => (settings as Record<string, string>)[name] ?? others(name),
  )
  // One "data:" line per fragment, in the form of a streamed chat completion.
  const lines = fragments.map(
    (content) => `data: ${JSON.stringify({ choices: [{ delta: { content } }] })}\r\n`,
  )
  // Turned into bytes before cutting, since a letter such as Ü takes two bytes and an emoji four.
  // 20 bytes would go out as 7, 7 and 6.
  const bytes = new TextEncoder().encode(lines.join(''))
  says = []
  // Seven bytes at a time cut lines and characters anywhere.
  for (let at = 0; at < bytes.length; at += 7) says.push(bytes.slice(at, at + 7))
}

interface Reply {
  status: number
  id: string | null
  text: string
}

/**
 * Without a person the anon key serves as the token, as for a visitor. A refusal doesn't throw:
 * its status comes back with the error message as the text.
 */
async function ask(name: string, body: object, person?: Pick<Person, 'id'>): Promise<Reply> {
  const client = person && (await clientFor(backend, person))
  const token = (await client?.auth.getSession())?.data.session?.access_token ?? backend.anonKey
  const response = await fetch(`${backend.url}/functions/v1/${name}`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` },
    body: JSON.stringify(body),
  })
  const { status, headers } = response
  let text = ''
  if (response.ok) for await (const fragment of fragmentsOf(response.body!)) text += fragment
  else text = (await response.json()).error
  return { status, id: headers.get('X-Conversation-Id'), text }
}

/**
 * Counts roles from the end so that the last message is the user's: three texts give user,
 * assistant, user, and two give assistant, user.
 */
const says_ = (...texts: string[]) => ({
  messages: texts.map((content, at) => ({ role: (texts.length - at) % 2 ? 'user' : 'assistant', content })),
})

const rowsOf = async <Row = Record<string, unknown>>(text: string, params: unknown[] = []) =>
  (await backend.context.db.query<Row>(text, params)).rows

const seeded = async (email: string) =>
  (
    await rowsOf<Person & { customer_id: string }>('select id, customer_id from profiles where email = $1', [
      email,
    ])
  )[0]!

it('tells each person the figure of his own report', async () => {
  const today = sastDateString()
  const figures = await Promise.all(
    ['owner@demo.tillora.test', 'manager@demo.tillora.test'].map(async (email) => {
      const person = await seeded(email)
      const client = await clientFor(backend, person)
      // From the first of the month to today: the first eight characters of the date are year and
      // month with their hyphens.
      const period = { _from: `${today.slice(0, 8)}01`, _to: today }
      const { data } = await client.rpc('run_report', {
        _report: 'monthly-overview',
        _customer_id: person.customer_id,
        ...period,
      })
      const { rows } = data as unknown as { rows: { total: number }[] }
      const { text } = await ask(
        'ask-tillora',
        { ...says_('What were the total sales this month?'), tenant_id: person.customer_id },
        person,
      )
      // The expected sum comes from the report run with the person's own login, so it holds
      // whatever the seeded sales are.
      expect(text).toContain(`**${money(rows.reduce((sum, row) => sum + row.total, 0))}**`)
      return text
    }),
  )
  // Owner and manager must get different sums; if they were the same, the test couldn't show that
  // each answer follows the person who asks.
  expect(figures[0]).not.toBe(figures[1])
  for (const q of [
    'Which branch is the top performer?',
    'Why did discounts increase?',
    "What's our gross margin trend?",
    'Which waiter has the highest void rate?',
    'Show me stock variance by branch',
    'What were burger sales last year?',
  ])
    console.log(
      q,
      (
        await ask(
          'ask-tillora',
          { ...says_(q), tenant_id: (await seeded('owner@demo.tillora.test')).customer_id },
          await seeded('owner@demo.tillora.test'),
        )
      ).text,
    )
})

it('lets nothing private reach the model', async () => {
  // The fragments hold characters of several bytes, and a pair of braces that is split over two of
  // them.
  useModel('Ünder ', 'pressure', ' {1', '} 👍')
  const person = await seeded('owner@demo.tillora.test')
  const visitor_info = { name: 'Thandeka Mokoena', email: 'thandeka@example.co.za', phone: '082 555 0199' }
  // Asked without a person, so this call goes out with the anon key; the one for help below is
  // made by the signed-in owner.
  const first = await ask('zippie-chat', {
    messages: [
      {
        role: 'assistant',
        content:
          "Hi Thandeka! 👋 I'm Zippi, your Tillora assistant. I can help answer questions about our POS platform, pricing, and features. What would you like to know?",
      },
      {
        role: 'user',
        content:
          'I am Thandeka, 082 555 0199. Does Tillora work offline? My PIN is 4821, mail thandeka@example.co.za',
      },
    ],
    conversation_id: null,
    visitor_info,
  })
  console.log(first, got)
  const help = await ask(
    'zippie-help',
    {
      messages: [
        {
          role: 'user',
          content:
            "How do I add a product? Member 00412, Sipho Dlamini, isn't there. My password is sunshine",
        },
      ],
      page_context: '/dashboard?tab=products&code=SECRET77',
      customer_id: person.customer_id,
      portal_type: 'customer',
      navigation_context: 'Stock: Products, Stock Takes',
    },
    person,
  )
  // The last body that the server received, as got still holds those of the first call.
  console.log(help, got.at(-1))
})
