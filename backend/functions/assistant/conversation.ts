import { z } from 'zod'
import { Refusal } from '../runtime/define'

/** Nobody types more into a line of one row. What is longer was pasted, and a model is paid by the word. */
const LONGEST_QUESTION = 2_000
/** A picture of 1 600 px is well below it, written as text. */
const LARGEST_PICTURE = 6_000_000

const part = z.union([
  z.object({ type: z.literal('text'), text: z.string() }),
  z.object({ type: z.literal('image_url'), image_url: z.object({ url: z.string() }) }),
])

const message = z.object({
  role: z.enum(['user', 'assistant']),
  content: z.union([z.string(), z.array(part)]),
})
export type Message = z.output<typeof message>

export const messages = z.array(message).max(1_000).default([])

export const textOf = ({ content }: Message): string =>
  typeof content === 'string'
    ? content
    : content.flatMap((part) => (part.type === 'text' ? part.text : [])).join(' ')

const pictureOf = ({ content }: Message): string | undefined =>
  typeof content === 'string'
    ? undefined
    : content.flatMap((part) => (part.type === 'image_url' ? part.image_url.url : []))[0]

export interface Question {
  text: string
  /** The address of a picture as data; only that of the question itself counts. */
  picture?: string
}

/** What is asked now. Refusals have a status that says so: the reader takes everything else for an answer. */
export function questionIn(conversation: readonly Message[]): Question | Refusal {
  const last = conversation.at(-1)
  if (last?.role !== 'user') return new Refusal('There is no question.', {}, 400)
  const question = { text: textOf(last).trim(), picture: pictureOf(last) }
  if (question.text.length > LONGEST_QUESTION) {
    return new Refusal(`Please ask in fewer than ${LONGEST_QUESTION} characters.`, {}, 413)
  }
  if (question.picture && !/^data:image\/(png|jpeg|webp|gif);base64,/.test(question.picture)) {
    return new Refusal('This picture can’t be read.', {}, 400)
  }
  if ((question.picture?.length ?? 0) > LARGEST_PICTURE) {
    return new Refusal('This picture is too large.', {}, 413)
  }
  return question
}

/** A page by its path and tab. What else its address holds may open something, such as the code in a link. */
export function placeOf(address: string | null | undefined): string | null {
  const [pathname, search] = address?.split(/[?#]/) ?? []
  if (!pathname?.startsWith('/')) return null
  const tab = new URLSearchParams(search).get('tab')
  return /^[\w-]+$/.test(tab ?? '') ? `${pathname}?tab=${tab}` : pathname
}
