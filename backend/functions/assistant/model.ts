import { fragmentsOf, replyBody } from '../../../src/shared/replyStream'
import type { AskCall } from '../runtime/define'
import { type Message, type Question, textOf } from './conversation'
import { type Hidden, hideFrom } from './hiding'

/** Who waits longer has gone. */
const PATIENCE_MS = 60_000
/** Enough to know what "it" means in a question. */
const REMEMBERED = 6
/** Of each earlier message. The page sends them, so a stranger could make them as long as he likes, and a model is paid by the word. */
const LONGEST_REMEMBERED = 1_000
/** A few plain sentences are far shorter. Who talks the model into more doesn't get it. */
const LONGEST_ANSWER = 4_000

/** What was found for a question. It is the whole answer where no model is set. */
export interface Found {
  /** Names of people, and what people have typed, stand in `private_`. */
  text: string
  /** What it was found in, for the operator's list of questions; null when there is no answer. */
  source: string | null
}

export interface Model {
  address: string
  key: string
  name: string
}

/** The operator's choice; none by default. */
export function modelOf(setting: AskCall<unknown>['setting']): Model | null {
  const [address, key, name] = [
    setting('ASSISTANT_URL'),
    setting('ASSISTANT_KEY'),
    setting('ASSISTANT_MODEL'),
  ]
  return address && key && name ? { address, key, name } : null
}

const OPEN = '\uE000'
const CLOSE = '\uE001'
const PRIVATE = /\uE000([^\uE001]*)\uE001/g

/** A name, or words that somebody has typed. People read it in the answer, and a model gets a number in its place. */
export const private_ = (text: string): string => OPEN + text + CLOSE

export interface Task {
  model: Model
  body: string
  /** What the numbers in the model's answer stand for. */
  names: string[]
}

/** All that a model is told, ready to be sent. It has no other way to anything. */
export async function taskFor(
  model: Model,
  read: AskCall<unknown>['read'],
  {
    conversation,
    question,
    found,
    place,
    ...hidden
  }: {
    conversation: readonly Message[]
    question: Question
    found: Found
    place?: string | null
  } & Hidden,
): Promise<Task> {
  const names: string[] = []
  const notes = found.text.replace(PRIVATE, (_, name: string) => `{${names.push(name)}}`)
  // It begins with what the person said: our own greeting names him.
  const recent = conversation.slice(conversation.findIndex(({ role }) => role === 'user')).slice(-REMEMBERED)
  const earlier = recent.slice(0, -1).map((message) => textOf(message).slice(0, LONGEST_REMEMBERED))
  const texts = await hideFrom(read, [...earlier, question.text], {
    ...hidden,
    known: `${hidden.known}\n${notes}`,
  })
  const said = recent.map(({ role }, at) => ({ role, content: texts[at] as unknown }))
  if (question.picture) {
    const content = [
      { type: 'text', text: texts.at(-1) },
      { type: 'image_url', image_url: { url: question.picture } },
    ]
    said[said.length - 1] = { role: 'user', content }
  }
  const system = [INSTRUCTIONS, place && `The person is on the page ${place}.`, `Notes:\n${notes}`]
  const messages = [{ role: 'system', content: system.filter(Boolean).join('\n\n') }, ...said]
  return { model, names, body: JSON.stringify({ model: model.name, stream: true, messages }) }
}

const INSTRUCTIONS = `You are Zippi, the assistant of Tillora, a system for tills and back offices. Answer the last question in a \
few plain sentences, from the notes below alone. If they don't answer it, say so and repeat what they offer instead. Write text \
without markup, but keep **bold** names of pages and [links](/…) as they stand in the notes, all figures, and numbers in braces \
such as {1}, which stand for names. [hidden] stands for something private that was left out: never ask for it.`

interface ReplyOptions {
  headers?: Record<string, string>
  /** Hears all that the model has said, also where its reader has left. */
  onWorded?: (text: string) => Promise<void>
}

/** The answer as text in fragments: worded by the model, or as it was found. */
export function replyWith(
  found: Found,
  task: Task | null,
  { headers, onWorded }: ReplyOptions = {},
): Response {
  const plain = found.text.replace(PRIVATE, '$1')
  const fragments = task ? worded(task, plain) : asItIs(plain)
  return new Response(replyBody(task && onWorded ? overheard(fragments, onWorded) : fragments), {
    headers: { 'Content-Type': 'text/event-stream; charset=utf-8', 'Cache-Control': 'no-store', ...headers },
  })
}

async function* overheard(
  fragments: AsyncGenerator<string, void>,
  tell: (text: string) => Promise<void>,
): AsyncGenerator<string, void> {
  let said = ''
  try {
    for await (const fragment of fragments) {
      said += fragment
      yield fragment
    }
  } finally {
    await tell(said).catch((error: Error) => console.error('An answer was not kept:', error.message))
  }
}

async function* asItIs(text: string): AsyncGenerator<string, void> {
  yield text
}

/** Begins when the reply is read, by when the function's transaction is over. */
async function* worded({ model, body, names }: Task, plain: string): AsyncGenerator<string, void> {
  let said = 0
  try {
    const response = await fetch(model.address, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${model.key}` },
      body,
      signal: AbortSignal.timeout(PATIENCE_MS),
    })
    if (!response.ok || !response.body) throw new Error(`status ${response.status}`)
    for await (const text of withNames(fragmentsOf(response.body), names)) {
      said += text.length
      yield text
      // Leaving the loop ends the request, and with it what is paid for.
      if (said > LONGEST_ANSWER) return
    }
    if (said) return
  } catch (error) {
    // Without what was asked or answered.
    console.error('The model of the assistant gave no whole answer:', (error as Error).message)
  }
  yield said ? `…\n\n${plain}` : plain
}

/** Puts the names back, also where a fragment ends within a number's braces. */
async function* withNames(
  fragments: AsyncGenerator<string, void>,
  names: readonly string[],
): AsyncGenerator<string, void> {
  let rest = ''
  for await (const fragment of fragments) {
    const text = rest + fragment
    const cut = /\{\d*$/.exec(text)?.index ?? text.length
    rest = text.slice(cut)
    const whole = named(text.slice(0, cut), names)
    if (whole) yield whole
  }
  if (rest) yield rest
}

const named = (text: string, names: readonly string[]) =>
  text.replace(/\{(\d+)\}/g, (number, place) => names[Number(place) - 1] ?? number)
