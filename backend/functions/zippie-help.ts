/*
 * Answers questions about the back office from found help, with a language model where one is set
 * up, and handles transcripts, tickets and a query about pictures. For a question, ask looks up
 * help and prepares the model's task, then run checks the limits, logs the question's place and
 * source, and replies. The other actions skip ask's work and return early in run, before any limit
 * or log.
 */
import { z } from 'zod'
import { messages, placeOf, questionIn } from './assistant/conversation'
import { findHelp } from './assistant/help'
import { mayAskMore } from './assistant/limits'
import { type Found, modelOf, replyWith, type Task, taskFor } from './assistant/model'
import { mailTranscript, openTicket } from './assistant/transcripts'
import { noteAiCall } from './runtime/aiCalls'
import { Refusal, serverFunction } from './runtime/define'

const CANNOT_SEE = 'I can’t see pictures. Tell me in words what the page shows or says.'

/**
 * A null task means that no model takes part and the found text stands alone.
 */
interface Answer {
  found: Found
  task: Task | null
}

/** Explains the back office to whoever works in it, and passes on what it can't answer. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({
    action: z.enum(['email_transcript', 'create_ticket', 'about_pictures']).optional(),
    messages,
    page_context: z.string().max(2_000).nullish(),
    customer_id: z.uuid().nullish(),
    branch_id: z.uuid().nullish(),
    portal_type: z.string().nullish(),
    navigation_context: z.string().max(20_000).nullish(),
    session_id: z.uuid().nullish(),
    transcript: z.string().max(200_000).default(''),
  }),
  async ask({ input, read, setting }): Promise<Answer | Refusal | undefined> {
    if (input.action) return
    const question = questionIn(input.messages)
    // The refusal is handed on as a value, and run throws it.
    if (question instanceof Refusal) return question
    const { portal_type: portal, navigation_context: menu } = input
    const model = modelOf(setting)
    const found = await findHelp(read, { question: question.text, portal, menu })
    // Without a model a picture can't be read, so the reply says so and adds whatever help the
    // words alone turned up.
    if (question.picture && !model) {
      const text = found.source ? `${CANNOT_SEE} About your words I found this:\n\n${found.text}` : CANNOT_SEE
      return { found: { ...found, text }, task: null }
    }
    // A model is used only if it has something to go on: a help text or a picture. Words that
    // found nothing get the plain answer.
    if (!model || !(found.source || question.picture)) return { found, task: null }
    const notes = `Say what helps on the page that the picture shows. These pages there are:\n${menu ?? ''}`
    // For a picture without matching help, the notes with the menu take the place of the text.
    // Only the task gets them; the returned found stays as it was, and so does what is logged.
    const task = await taskFor(model, read, {
      conversation: input.messages,
      question,
      found: found.source ? found : { ...found, text: notes },
      place: placeOf(input.page_context),
      tenantId: input.customer_id,
      known: menu ?? '',
    })
    return { found, task }
  },
  async run(call): Promise<Response | { ticket_number: string } | { ok: true } | { goesTo: string | null }> {
    const { sql, input, caller, setting } = call
    if (input.action === 'about_pictures') {
      const model = modelOf(setting)
      // Gives the host name alone, without path or query, or null if there is no model.
      return { goesTo: model && new URL(model.address).hostname }
    }
    if (input.action === 'email_transcript') return mailTranscript(call)
    if (input.action === 'create_ticket') return openTicket(call)
    if (call.answer instanceof Refusal) throw call.answer
    // The cast holds only here: the actions, for which ask gives undefined, have returned, and a
    // Refusal has been thrown.
    const { found, task } = call.answer as Answer
    // Comes before the log and the reply, so a throw here leaves neither.
    await mayAskMore(call)
    // Where people ask, and what was found for them. Their words stay in their own conversation.
    const { rows } = await sql.query<{ customer_id: string | null }>(
      `insert into zippie_help_logs (user_id, customer_id, branch_id, answer, page_context)
       values (
         (select id from profiles where id = $1), (select id from customers where id = $2 and id = any (access.tenants())),
         (select id from branches where id = $3 and id = any (access.branches())), $4, $5)
       returning customer_id`,
      [
        caller.userId,
        input.customer_id,
        input.branch_id,
        found.source ?? 'Nothing found',
        placeOf(input.page_context),
      ],
    )
    // The customer comes from the inserted row, not from the input. An id outside the caller's
    // tenants became null there, and the call is then noted without a customer.
    if (task) await noteAiCall(call, 'zippie-help', rows[0]!.customer_id)
    return replyWith(found, task)
  },
})
