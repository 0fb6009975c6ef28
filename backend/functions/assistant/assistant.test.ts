/*
 * Tests the assistant's functions against a started backend, with a small HTTP server in the place
 * of the model. `useModel` points the settings at that server and fills `says` with the chunks it
 * will stream, while `got` collects the bodies it was sent. Before each test `got` is emptied and
 * the spies are taken away, so a test that doesn't call `useModel` runs with the backend's own
 * settings. Some tests ask over HTTP through `ask`; others call the finding functions directly,
 * with `rowsOf` as their `read`. The tests share one database, so rows that one of them leaves are
 * there for the next.
 */
import { randomUUID } from 'node:crypto'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { ANALYTICS_SUGGESTED_PROMPTS } from '../../../src/assistant/help/messages'
import { money } from '../../../src/shared/officeText'
import { fragmentsOf } from '../../../src/shared/replyStream'
import { addDays, sastDateString } from '../../../src/shared/tradingDay'
import { playFriday } from '../../schema/reports/friday'
import { TRAINING_TENANT_ID } from '../../seed/demonstration/training'
import { type Backend, clientFor, messagesTo, newTenant, type Person, startTestBackend } from '../../testing'
import type { AskCall } from '../runtime/define'
import type { Message } from './conversation'
import { findHelp } from './help'
import { modelOf, private_, replyWith, taskFor } from './model'
import { findForVisitor } from './visitors'

let backend: Backend

/** Plays the model: writes down what it gets, and answers in odd chunks. */
const got: string[] = []
/**
 * What the model will send, chunk by chunk. Empty means that it fails, with status 500. It isn't
 * emptied between tests; `useModel` fills it anew.
 */
let says: Uint8Array[] = []
const model = createServer(async (request, response) => {
  let body = ''
  for await (const chunk of request) body += chunk
  got.push(body)
  response.statusCode = says.length ? 200 : 500
  for (const chunk of says) {
    response.write(chunk)
    // The pause lets a chunk leave before the next is written, so that the reader gets pieces and
    // not one joined body.
    await new Promise((resolve) => setTimeout(resolve, 5))
  }
  response.end()
})

beforeAll(async () => {
  backend = await startTestBackend()
  // Port 0 has the system choose a free one, which `useModel` reads from `model.address()`.
  await new Promise<void>((resolve) => model.listen(0, '127.0.0.1', resolve))
})
afterAll(async () => {
  // Connections that are kept open would hold up the closing of the server, so they are cut first.
  model.closeAllConnections()
  model.close()
  await backend.close()
})
beforeEach(() => {
  // Emptied in place, because the server's handler writes to this same array.
  got.length = 0
  vi.restoreAllMocks()
})

/**
 * Called without fragments it leaves `says` empty, and so stands for a model that is configured
 * but fails.
 */
function useModel(...fragments: string[]) {
  const address = `http://127.0.0.1:${(model.address() as AddressInfo).port}/chat`
  const settings = { ASSISTANT_URL: address, ASSISTANT_KEY: 'key', ASSISTANT_MODEL: 'small' }
  const others = backend.context.setting
  vi.spyOn(backend.context, 'setting').mockImplementation(
    (name) => (settings as Record<string, string>)[name] ?? others(name),
  )
  // Each fragment becomes one `data:` line of a streamed chat reply, with its text in
  // `choices[0].delta.content`.
  const lines = fragments.map(
    (content) => `data: ${JSON.stringify({ choices: [{ delta: { content } }] })}\r\n`,
  )
  // Encoded before it is cut: 👍 takes four bytes, so a cut can fall inside it, and the reader has
  // to join bytes before it decodes them.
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
 * Without a person the call carries the anonymous key, otherwise the access token of a session of
 * that person. A reply that succeeds is a stream and is joined into one text; a refusal is JSON,
 * of which `error` becomes the text.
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
  // For a visitor whose question was passed on, this is also the id of his ticket, as a test below
  // checks.
  return { status, id: headers.get('X-Conversation-Id'), text }
}

/** A conversation in turns, ending with the question. */
const said = (...texts: string[]) => ({
  messages: texts.map((content, at) => ({ role: (texts.length - at) % 2 ? 'user' : 'assistant', content })),
})

/**
 * Asks the database directly and not as a signed-in person, so what it returns isn't narrowed to
 * what somebody may see.
 */
const rowsOf = async <Row = Record<string, unknown>>(text: string, params: unknown[] = []) =>
  (await backend.context.db.query<Row>(text, params)).rows

/**
 * Finds a person of the seeded data, with his company as `tenant`. An address that isn't there
 * gives undefined, whatever the type says.
 */
async function seeded(email: string) {
  const [person] = await rowsOf<{ id: string; tenant: string }>(
    'select id, customer_id as tenant from profiles where email = $1',
    [email],
  )
  return person!
}

const VISITOR = { name: 'Thandeka Mokoena', email: 'thandeka@example.co.za', phone: '082 555 0199' }

// The sales are made in a second branch. The administrator of the company sees them, while the
// branch manager, who asks the same question about the same company, gets a total of nothing.
it('tells each person the figure of his own report', async () => {
  const tenant = await newTenant(backend)
  const [second] = await rowsOf<{ id: string }>(
    `insert into branches (customer_id, name, code) values ($1, 'Second', $2) returning id`,
    [tenant.id, randomUUID()],
  )
  await backend.context.db.transaction((sql) => playFriday(sql, { id: tenant.id, branchId: second!.id }))
  // Sales of a fixed Friday would drop out of "this month". Today is in it on whatever day the
  // test runs.
  await rowsOf('update sales set trading_date = $1 where branch_id = $2', [sastDateString(), second!.id])
  const answerTo = async (person: Person) =>
    (
      await ask(
        'ask-tillora',
        { ...said('What were the total sales this month?'), tenant_id: tenant.id },
        person,
      )
    ).text
  expect(await answerTo(tenant.people.customer_admin)).toContain(`**${money(397.5)}** in 4 orders`)
  expect(await answerTo(tenant.people.branch_manager)).toContain(`**${money(0)}** in 0 orders`)
})

it('tells who trains in the demonstration what was sold there', async () => {
  const owner = await seeded('owner@demo.tillora.test')
  const company = { _customer_id: TRAINING_TENANT_ID }
  const today = sastDateString()
  const client = await clientFor(backend, owner)
  // Six days back and today itself make the seven that `_days` names.
  const { data: sales } = await client
    .rpc('company_sales', { ...company, _from: addDays(today, -6), _to: today, _days: 7 })
    .throwOnError()
  expect((sales as { days: unknown[] }).days).not.toEqual([])
  expect((await client.rpc('day_end_status', { ...company, _days: 1 })).data).not.toEqual([])
  // "Sales from" begins the answer of the sales topic. Neither the list of what can be asked nor
  // the answer to somebody without rights contains it.
  const question = { ...said('What were the total sales this month?'), tenant_id: TRAINING_TENANT_ID }
  expect((await ask('ask-tillora', question, owner)).text).toContain('Sales from')
})

it('answers what its prompts ask, and nothing that only sounds like it', async () => {
  const { people, id } = await newTenant(backend)
  // Asks as the administrator about his own company, unless a test names another person or
  // company.
  const answerTo = async (
    question: string,
    person = people.customer_admin,
    tenant_id: string | undefined = id,
  ) => (await ask('ask-tillora', { ...said(question), tenant_id }, person)).text
  // The line with the link is added only after a report was read, so this shows that each
  // suggested prompt fits a topic and that its report can be read.
  for (const prompt of ANALYTICS_SUGGESTED_PROMPTS)
    expect(await answerTo(prompt)).toContain('From the report [')
  // The month's total would be a wrong answer.
  expect(await answerTo('What were burger sales last year?')).toContain('I can tell you')
  // Two ways to lack the right: a waiter in his own company, and an administrator who names a
  // company that isn't his. Both must get the sentence about rights and no figure.
  const other = await newTenant(backend)
  for (const [person, tenant] of [
    [people.waiter, id],
    [people.customer_admin, other.id],
  ] as const) {
    expect(await answerTo('What were the total sales this month?', person, tenant)).toContain('may not see')
  }
})

it('finds passages and pages, and opens a ticket that is answered by mail', async () => {
  const { people, id } = await newTenant(backend)
  const person = people.branch_manager
  const place = { customer_id: id, branch_id: null, portal_type: 'customer' }
  // The menu as the page would send it, a heading and its pages on each line. The answer must find
  // Products in it and say that it is under Stock.
  const menu = { navigation_context: 'Stock: Products, Stock Takes\nSell: Orders' }
  const help = (question: string) => ask('zippie-help', { ...said(question), ...place, ...menu }, person)
  // The id is read by the slug, since the link in the answer has to carry the id of this very
  // database.
  const [article] = await rowsOf<{ id: string }>(
    `select id from academy_articles where slug = 'adding-product'`,
  )
  const found = await help('Good morning. How do I add a product?')
  expect(found.text).toContain(`(/dashboard?tab=academy&article=${article!.id})`)
  expect(found.text).toContain('**Products** (in the menu under Stock)')
  expect((await help('Will it rain in Paris?')).text).toContain('**Support Ticket**')

  const client = await clientFor(backend, person)
  const { data: session } = await client
    .from('zippie_help_sessions')
    .insert({ user_id: person.id })
    .select('id')
    .single()
  // Both the link in the transcript and the code in the address are there to be changed on the
  // way: the description is checked for them below.
  const sent = {
    session_id: session!.id,
    transcript: 'You: See [this](/dashboard?tab=pos)',
    page_context: '/dashboard?tab=pos&code=SECRET',
    ...place,
  }
  const { data } = await client.functions.invoke('zippie-help', {
    body: { action: 'create_ticket', ...sent },
  })
  // Joined through the session, so a row comes back only if the ticket was also written down in
  // the session it came from.
  const [ticket] = await rowsOf(
    `select source, email_from, description from support_tickets join zippie_help_sessions as session on support_ticket_id = support_tickets.id
     where session.id = $1 and ticket_number = $2`,
    [session!.id, data.ticket_number],
  )
  expect(ticket).toMatchObject({ source: 'email', email_from: person.email })
  // Of the address only path and tab are left: the line ends right after `tab=pos`, without the
  // code. The link has become plain words with a full address behind them.
  expect(ticket!.description).toMatch(/^Test \w+, \/dashboard\?tab=pos\n\nYou: See this \(http/)
  await client.functions.invoke('zippie-help', { body: { action: 'email_transcript', ...sent } })
  expect(await messagesTo(backend, person.email)).toMatchObject([{ subject: 'Your conversation with Zippi' }])
  // The two questions are logged in their order, and the two actions aren't. In the second, "rain"
  // and "Paris" are kept only as `[hidden]`.
  expect(
    await rowsOf('select question, answer from zippie_help_logs where user_id = $1 order by created_at', [
      person.id,
    ]),
  ).toEqual([
    { question: 'Good morning. How do I add a product?', answer: found.text },
    { question: 'Will it [hidden] in [hidden]?', answer: expect.stringContaining('I found nothing') },
  ])
})

// Each row is a test of its own: a question, and a pattern its answer must match. Prices are
// matched with `\s`, since the space between the thousands needn't be an ordinary one.
it.each([
  ['What does the Build plan cost per month?', /Build: R\s?1\s499\.00 a month/],
  ['How much for 2 tills?', /Starter: .*1 store, 2 terminals/],
  ['Is VAT included in the price?', /without VAT/],
  ['What does it cost for two shops?', /Our plans/],
  ['How much is it for a coffee shop?', /Our plans/],
  ['What is the monthly fee for one restaurant?', /Our plans/],
  ['Do you have a plan for two shops?', /Our plans/],
  ['Does it work when there is load shedding?', /keep selling without internet/],
  ['Can I use it when there is load shedding?', /keep selling without internet/],
  ['I have a coffee shop, is this for me?', /coffee shops, bakeries/],
  ['Can I run 3 shops?', /a chain of hundreds/],
  ['Do I need a credit card?', /no card/],
  // What only sounds like one of them.
  ['What are the sales of Padstal this month?', /That I don’t know/],
  ['Can I use my own card machine?', /That I don’t know/],
])('answers a visitor who asks: %s', async (question, answer) => {
  const found = await findForVisitor(rowsOf as AskCall<unknown>['read'], question)
  expect(found.text).toMatch(answer)
})

// The questions use other words than the titles: who wants to void a sale has to land at the
// article on refunds.
it.each([
  ['How do I do a stock take?', 'Counting your stock'],
  ['How do I void a sale?', 'Giving a refund'],
  ['How do I log in to the till?', 'Signing a till in'],
  ['How do I receive stock?', 'Receiving a delivery'],
  ['Where do I see my VAT?', 'The books and your VAT return'],
  ['How do I train my staff?', 'Practising without consequences'],
  ['How do I change my logo?', 'Your logo and details on the slip'],
  ['How do I add a supplier?', 'Receiving a delivery'],
  ['What happens if the internet goes down?', 'Selling without a network'],
])('finds the article for who asks in his own words: %s', async (question, title) => {
  const found = await findHelp(rowsOf as AskCall<unknown>['read'], { question, portal: 'customer' })
  expect(found.source).toBe(title)
})

it('takes any address and any character', async () => {
  const person = await seeded('owner@demo.tillora.test')
  // To a URL parser the first two begin a host that isn't valid, and a lone `%` is no valid
  // escape. None of them may keep the question from being answered.
  for (const page_context of ['//', '/\\[?tab=pos', '/%?#']) {
    expect((await ask('zippie-help', { ...said('Hi'), page_context }, person)).status).toBe(200)
  }
  // Postgres can't hold a null character in text, so the message has to be refused with a 400 that
  // speaks of a character.
  const visit = await ask('zippie-chat', { ...said('Does it pri\0nt?'), visitor_info: VISITOR })
  expect(visit).toMatchObject({ status: 400, text: expect.stringContaining('character') })
})

it('tells sales once of each visitor, and lets him change no other ticket', async () => {
  const asks = (question: string, email = VISITOR.email) =>
    ask('zippie-chat', { ...said(question), visitor_info: { ...VISITOR, email } })
  // He closes the page then. What comes too often is answered, and opens no further ticket.
  for (let chat = 0; chat < 6; chat++) await asks('What does it cost?', 'gone@example.co.za')
  // After six chats the limit is reached. A question with a known answer still gets it, while one
  // that would have to be passed on is refused with 429.
  expect((await asks('What does it cost?', 'gone@example.co.za')).text).toContain('Our plans')
  expect((await asks('Can you cater my wedding?', 'gone@example.co.za')).status).toBe(429)
  // The other address isn't held up by that limit, and its question becomes a ticket.
  const unknown = await asks('Can you cater my wedding?')
  expect(unknown.text).toContain('passed your question on')
  const end = (conversation_id: string, visitor_info = VISITOR) =>
    ask('zippie-chat', {
      action: 'end_conversation',
      ...said('Hi', 'What does it cost?', 'Little', 'Thanks'),
      conversation_id,
      visitor_info,
    })
  // Ended twice on purpose: the second time must not open another ticket, which the empty `others`
  // shows.
  await end(unknown.id!)
  await end(unknown.id!)
  const ticketsOf = (email: string) =>
    rowsOf<{ id: string; description: string }>(
      `select id, source, description from support_tickets where email_from = $1`,
      [email],
    )
  // Six chats and two more questions came from this address, and five tickets is where it stops.
  expect(await ticketsOf('gone@example.co.za')).toHaveLength(5)
  const [ticket, ...others] = await ticketsOf(VISITOR.email)
  expect(others).toEqual([])
  expect(ticket).toMatchObject({ id: unknown.id, source: 'email' })
  // The first question was about a wedding, so the price can only have come from the conversation
  // that was sent at the end.
  expect(ticket!.description).toContain('What does it cost?')

  // Knowing the id isn't enough. With another name and address the ticket has to stay exactly as
  // it was read above, description included.
  await end(ticket!.id, { ...VISITOR, name: 'Mallory', email: 'mallory@example.co.za' })
  expect(await ticketsOf(VISITOR.email)).toEqual([ticket])
})

it('lets a model word what was found, without anything private', async () => {
  useModel('Es', ' geht 👍')
  const person = await seeded('owner@demo.tillora.test')
  // Pieces rather than whole values, so that a name or number that is hidden only in part is found
  // too.
  const secrets = [
    'Thandeka',
    'Mokoena',
    '555',
    'thandeka@example.co.za',
    '4821',
    'sunshine',
    '00412',
    'Sipho',
    'Dlamini',
    'Naledi',
    'SECRET77',
    'sk_live_x1',
  ]
  // The phone number is written differently here than in the visitor's form, with the country
  // code, and must be recognised all the same.
  const typed = `I am Thandeka (thandeka@example.co.za, +27 82 555 0199), my PIN is 4821.`
  // An earlier answer that repeats the name: hiding has to cover the turns of the assistant as
  // well as those of the visitor.
  const greeting = 'Hi Thandeka! 👋 What would you like to know?'
  const visit = await ask('zippie-chat', {
    ...said(typed, greeting, 'Does Tillora work offline? Mokoena'),
    visitor_info: VISITOR,
  })
  expect(visit.text).toBe('Es geht 👍')
  // One name begins with a small letter, and others have nothing before them that says they are
  // names.
  const question = `How do I add a product? Member 00412, sipho Dlamini, isn't there. My password is sunshine, Naledi has the key sk_live_x1`
  const body = { ...said(typed, greeting, question), customer_id: person.tenant, portal_type: 'customer' }
  await ask('zippie-help', { ...body, page_context: '/dashboard?tab=products&code=SECRET77' }, person)
  expect(got).toHaveLength(2)
  // Hiding must leave the question itself readable, or the model would have nothing to answer.
  expect(got[0]).toContain('Does Tillora work offline?')
  expect(got[1]).toContain('How do I add a product?')
  // The log is held to the same rule as the model, so its question is searched for the secrets as
  // well.
  const kept = await rowsOf<{ question: string }>(
    `select question from zippie_help_logs where answer = 'Es geht 👍'`,
  )
  expect(kept).toEqual([{ question: expect.stringContaining('How do I add a product?') }])
  for (const secret of secrets) {
    // Compared in small letters, because a name may be typed or passed on in either case.
    expect((got.join() + kept[0]!.question).toLowerCase()).not.toContain(secret.toLowerCase())
  }

  // What nothing was found for is answered here, and costs nothing.
  await ask('zippie-help', { ...body, ...said('Will it rain in Paris?') }, person)
  expect(got).toHaveLength(2)
  // This reads the calls of all tests so far. A test that has the model answer a visitor or a help
  // question must therefore not be put before this one. The question about Paris adds no row, and
  // a visitor belongs to no company.
  const calls = await rowsOf(
    `select feature, tenant_id from subscription_usage_logs where feature like 'zippie%'`,
  )
  expect(calls).toEqual([
    { feature: 'zippie-chat', tenant_id: null },
    { feature: 'zippie-help', tenant_id: person.tenant },
  ])
})

it('pays for no longer conversation or answer than people have', async () => {
  // Sets the address of the model and empties `says`, so it has to come before `says` is filled by
  // hand.
  useModel()
  const line = `data: ${JSON.stringify({ choices: [{ delta: { content: 'word '.repeat(500) } }] })}\n`
  says = Array(20).fill(new TextEncoder().encode(line))
  // Six characters 50,000 times are 300,000, sent four times over. Less than 10,000 may reach the
  // model. Its answer is 20 lines of 2,500 characters, 50,000 in all, of which less than 8,000 may
  // reach the visitor.
  const flood = 'price '.repeat(50_000)
  const { text } = await ask('zippie-chat', {
    ...said(flood, flood, flood, flood, 'What does it cost?'),
    visitor_info: { ...VISITOR, email: 'flood@example.co.za' },
  })
  expect(got[0]!.length).toBeLessThan(10_000)
  expect(text.length).toBeLessThan(8_000)
})

it('puts the names back that a model got as numbers, and does without it when it fails', async () => {
  const found = { text: `Most has ${private_('Zola Maseko')}.`, source: 'Report' }
  const read = rowsOf as AskCall<unknown>['read']
  // Prepares the task anew for each call and reads the reply as a page would, without going
  // through a function.
  const answer = async () => {
    const given = {
      conversation: said('Who?').messages as Message[],
      question: { text: 'Who?' },
      found,
      known: '',
    }
    const task = await taskFor(modelOf(backend.context.setting)!, read, given)
    let text = ''
    for await (const fragment of fragmentsOf(replyWith(found, task).body!)) text += fragment
    return text
  }
  // The number 1 comes in three fragments and has to be put together before the name can replace
  // it. No name belongs to 7, and the last brace is never closed, so both stay as they are.
  useModel('It is {', '1', '}, {7} and {')
  expect(await answer()).toBe('It is Zola Maseko, {7} and {')
  expect(got.join()).not.toContain('Zola')
  // Now the model fails, and the text that was found is sent instead, with the name in its place.
  useModel()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  expect(await answer()).toBe('Most has Zola Maseko.')
})
