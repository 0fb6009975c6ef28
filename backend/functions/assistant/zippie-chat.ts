/*
 * Answers a visitor's question from the frequent questions and the price list, lets a model word
 * the answer where one is set up, and keeps the conversation as a ticket. `ask` comes first: it
 * finds the passage and prepares the task. `run` gets both as `call.answer`, counts the question,
 * writes the ticket and replies. The id sent back in the header lets the next request add to the
 * same ticket.
 */
import { z } from 'zod'
import { problemOf } from '../../../src/assistant/public/visitor'
import { normalizePhoneE164 } from '../../../src/shared/phone'
import { noteAiCall } from '../runtime/aiCalls'
import { Refusal, serverFunction } from '../runtime/define'
import { isWithinLimit } from '../runtime/limits'
import { messages, type Question, questionIn } from './conversation'
import { type Found, modelOf, replyWith, type Task, taskFor } from './model'
import { findForVisitor, noteVisitor, WHAT_VISITORS_ASK } from './visitors'

/** All of an office shares one network address, and strangers can spend the operator's money here. */
const QUESTIONS = { most: 60, minutes: 60 }

const tooManyMessages = () =>
  new Refusal('Too many messages were sent today. Please try again tomorrow.', {}, 429)

interface Answer {
  found: Found
  task: Task | null
}

/** Answers visitors of the public site, and tells the sales team of them. */
export default serverFunction({
  access: 'anyone',
  input: z.object({
    action: z.literal('end_conversation').optional(),
    messages,
    conversation_id: z.uuid().nullish(),
    visitor_info: z
      .object({ name: z.string().max(100), email: z.string().max(254), phone: z.string().max(40) })
      .refine((visitor) => !problemOf(visitor), 'These details can’t be used.')
      .transform(({ name, email, phone }) => ({
        name: name.trim(),
        email: email.toLowerCase(),
        phone: normalizePhoneE164(phone),
      })),
  }),
  async ask({ input, read, setting }): Promise<Answer | Refusal | undefined> {
    if (input.action) return
    const question = questionIn(input.messages)
    if (question instanceof Refusal) return question
    const found = await findForVisitor(read, question.text)
    const model = modelOf(setting)
    // Without a source there is nothing to word, so the fixed sentence goes out as it is.
    if (!model || !found.source) return { found, task: null }
    const withoutPicture: Question = { text: question.text }
    const known = WHAT_VISITORS_ASK.map(({ title, text }) => `${title} ${text}`).join('\n')
    const names = [input.visitor_info.name]
    const task = await taskFor(model, read, {
      conversation: input.messages,
      question: withoutPicture,
      found,
      known,
      names,
    })
    return { found, task }
  },
  async run(call): Promise<Response | { ok: true }> {
    const { sql, input, address } = call
    const { visitor_info: visitor, messages: conversation } = input
    const id = input.conversation_id ?? crypto.randomUUID()
    if (input.action) {
      // A single message is not noted when the chat ends, and so can't meet the daily limit
      // either.
      if (conversation.length > 1 && !(await noteVisitor(sql, { id, visitor, conversation, address }))) {
        throw tooManyMessages()
      }
      return { ok: true }
    }
    if (call.answer instanceof Refusal) throw call.answer
    const { found, task } = call.answer as Answer
    // Counted before the ticket is written, so that a refused question leaves none.
    if (!(await isWithinLimit(sql, `questions from ${address}`, QUESTIONS))) {
      throw new Refusal('Too many questions were asked from here. Please try again in an hour.', {}, 429)
    }
    // Whoever leaves without a word has left his details all the same.
    const isNoted = await noteVisitor(sql, { id, visitor, conversation, address })
    // With the day's tickets used up, a found answer still goes out. Without a source the text
    // promises that the team has the question, which would be untrue without a ticket.
    if (!isNoted && !found.source) throw tooManyMessages()
    if (task) await noteAiCall(call, 'zippie-chat')
    return replyWith(found, task, { headers: { 'X-Conversation-Id': id } })
  },
})
