import { z } from 'zod'
import { type AskCall, Refusal } from '../runtime/define'
import { type Model, modelOf } from './model'

const PDF = 'application/pdf'

/** Pages wait two minutes for the whole reply. */
const PATIENCE_MS = 100_000

/** The operator's model. Whoever needs one says by `purpose` what isn't done without it. */
export function modelFor(setting: AskCall<unknown>['setting'], purpose: string): Model {
  const model = modelOf(setting)
  if (!model) throw noModel(purpose)
  return model
}

export const noModel = (purpose: string) =>
  new Refusal(`No AI model is connected to this platform, so ${purpose}.`, { not_configured: true })

export interface Work<Answer extends z.ZodType> {
  /** What to do, and how the JSON of the answer is built. */
  instructions: string
  text: string
  /** A photo, or a paper as PDF, in base64. */
  file?: string
  answer: Answer
  patienceMs?: number
}

/** Has the model do a piece of work, and waits for the whole answer. What isn't of the form that was asked for is refused. */
export async function askModel<Answer extends z.ZodType>(
  model: Model,
  { instructions, text, file, answer, patienceMs }: Work<Answer>,
): Promise<z.output<Answer>> {
  const content = file ? [{ type: 'text', text }, partOf(file)] : text
  const reply = await post(model, model.address, patienceMs, {
    model: model.name,
    response_format: { type: 'json_object' },
    messages: [
      { role: 'system', content: `${instructions}\nAnswer with one JSON object and nothing else.` },
      { role: 'user', content },
    ],
  })
  const said = reply?.choices?.[0]?.message?.content
  const read = answer.safeParse(jsonIn(said))
  if (read.success) return read.data
  // Without what was asked or answered.
  console.error('The model gave no answer of the form that was asked for:', z.prettifyError(read.error))
  throw new Refusal('The AI model gave no answer that could be used. Please try again.', {
    upstream_error: true,
  })
}

/** Has a model draw. It stands beside the one that answers, and has a name of its own. */
export async function drawByModel(model: Model, prompt: string): Promise<Blob> {
  const address = new URL('../images/generations', model.address).href
  const reply = await post(model, address, PATIENCE_MS, {
    model: model.name,
    prompt,
    n: 1,
    size: '1024x1024',
  })
  const { b64_json: base64, url } = reply?.data?.[0] ?? {}
  const bytes = base64
    ? new Uint8Array(Buffer.from(String(base64), 'base64'))
    : url && new Uint8Array(await (await answered(fetch(url, { signal: limit(PATIENCE_MS) }))).arrayBuffer())
  const type = bytes && pictureType(bytes)
  if (!type) throw new Refusal('The AI model drew no picture.', { upstream_error: true })
  return new Blob([bytes], { type })
}

/** How files begin that models can read, in base64. What a browser calls a file says less. */
const READABLE: [begins: string, type: string][] = [
  ['/9j/', 'image/jpeg'],
  ['iVBORw0K', 'image/png'],
  ['UklGR', 'image/webp'],
  ['R0lGOD', 'image/gif'],
  ['JVBERi0', PDF],
]

export const readableType = (base64: string): string | undefined =>
  READABLE.find(([begins]) => base64.startsWith(begins))?.[1]

const partOf = (base64: string) => {
  const type = readableType(base64)
  const url = `data:${type};base64,${base64}`
  return type === PDF
    ? { type: 'file', file: { filename: 'paper.pdf', file_data: url } }
    : { type: 'image_url', image_url: { url } }
}

async function post(model: Model, address: string, patienceMs = PATIENCE_MS, body: object) {
  const response = await answered(
    fetch(address, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${model.key}` },
      body: JSON.stringify(body),
      signal: limit(patienceMs),
    }),
  )
  // biome-ignore lint/suspicious/noExplicitAny: somebody else's reply, of which each part is looked for
  return (await response.json().catch(() => null)) as any
}

const limit = (patienceMs: number) => AbortSignal.timeout(patienceMs)

/** Pages tell these refusals apart: with one of them nothing else will be answered either. */
async function answered(asked: Promise<Response>): Promise<Response> {
  const response = await asked.catch((error: Error) => {
    console.error('The AI model can’t be reached:', error.message)
    throw new Refusal('The AI model gave no answer. Please try again later.', { upstream_error: true })
  })
  if (response.ok) return response
  console.error('The AI model refused with status', response.status)
  if (response.status === 402) {
    const text = 'AI credits exhausted. Please top up to continue.'
    throw new Refusal(text, { errorType: 'PAYMENT_REQUIRED', credits_exhausted: true })
  }
  if (response.status === 429) {
    const text = 'The AI model is asked too often. Please try again in a few moments.'
    throw new Refusal(text, { errorType: 'RATE_LIMIT', upstream_error: true })
  }
  throw new Refusal('AI provider temporarily unavailable. Please try again.', { upstream_error: true })
}

/** Some put their JSON between marks, or a sentence before it. */
function jsonIn(text: unknown): unknown {
  if (typeof text !== 'string') return undefined
  try {
    return JSON.parse(text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1))
  } catch {
    return undefined
  }
}

const PICTURES: [type: string, begins: string][] = [
  ['image/png', '\x89PNG'],
  ['image/jpeg', '\xff\xd8\xff'],
  ['image/webp', 'RIFF'],
]

const pictureType = (bytes: Uint8Array) => {
  const begins = String.fromCharCode(...bytes.subarray(0, 4))
  return PICTURES.find(([, first]) => begins.startsWith(first))?.[0]
}

/** Models leave out what a paper doesn't say, write null or nothing for it, and write numbers as text. */
export const readText = z.preprocess(
  (value) => (typeof value === 'number' ? String(value) : value || undefined),
  z.string().trim().max(2_000).optional(),
)
export const readNumber = z.preprocess((value) => {
  if (typeof value !== 'string') return value ?? undefined
  const number = Number(
    value
      .replace(/[R\s]/g, '')
      .replace(/,(?=\d{1,2}$)/, '.')
      .replaceAll(',', ''),
  )
  return value.trim() && Number.isFinite(number) ? number : undefined
}, z.number().optional())
export const readFlag = z.preprocess((value) => value === true || value === 'true', z.boolean())
export const readList = <Item extends z.ZodType>(item: Item) =>
  z.preprocess((value) => value ?? [], z.array(item).max(2_000))
