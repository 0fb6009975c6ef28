import { z } from 'zod'
import { askModel, modelFor } from '../assistant/askModel'
import type { Model } from '../assistant/model'
import { noteAiCall } from '../runtime/aiCalls'
import { type AskCall, type FunctionCall, Refusal } from '../runtime/define'

export interface RefreshResult {
  status: 'ok' | 'created' | 'exists' | 'skipped' | 'error'
  title: string
  slug?: string
}

export interface RefreshReply {
  /** How many articles the whole run covers. */
  total: number
  results: RefreshResult[]
  done: boolean
  next_offset: number | null
}

/** Each call does a few articles, so that the page can show how far it is. */
export const REFRESH = {
  access: { roles: ['super_admin', 'global_admin'] },
  input: z.object({ batch_size: z.int().min(1).max(10), offset: z.int().min(0) }),
}

export const writerOf = (setting: AskCall<unknown>['setting']): Model =>
  modelFor(setting, 'no article was written')

const ARTICLE = z.object({
  summary: z.string().trim().min(1).max(300),
  content: z.string().trim().min(100).max(20_000),
})
export type Written = z.output<typeof ARTICLE>

/** The academy's pages show this dialect and no other. */
const INSTRUCTIONS = `You write for the learning academy of Tillora, a system for tills and back offices of restaurants and shops in South Africa. \
Its readers are busy people who want to get something done. Write short, plain sentences in British English. Use only what the facts say: \
never add a button, page, price or promise. The object has summary, one sentence, and content, the article. In content you may use \
headings ("## "), numbered steps ("1. "), bullets ("- "), **bold** for names of pages and buttons, tables with "|", and quotes ("> ") for \
advice. No links, no nested lists, no single asterisks. Don't repeat the title. Pictures such as ![Screenshot](address) stay as they are.`

/** Null when the model gave nothing that can be used: the others of the batch may still come out. */
export async function writeArticle(model: Model, title: string, facts: string): Promise<Written | null> {
  try {
    return await askModel(model, {
      instructions: INSTRUCTIONS,
      text: `Title: ${title}\n\nFacts:\n${facts}`,
      answer: ARTICLE,
    })
  } catch (error) {
    // Whoever has no credits left, or asks too often, gets nothing for the next one either.
    if (!(error instanceof Refusal) || error.more.errorType) throw error
    return null
  }
}

const WORDS_A_MINUTE = 180
export const minutesToRead = ({ content }: Written): number =>
  Math.ceil(content.split(/\s+/).length / WORDS_A_MINUTE)

export async function refreshed(
  call: FunctionCall<z.output<typeof REFRESH.input>>,
  { total, results, asked }: { total: number; results: RefreshResult[]; asked: number },
): Promise<RefreshReply> {
  const { offset, batch_size } = call.input
  for (let paid = 0; paid < asked; paid++) await noteAiCall(call, 'academy-refresh')
  const next = offset + batch_size
  return { total, results, done: next >= total, next_offset: next < total ? next : null }
}
