/*
 * Answers questions about the back office from the help that is found, worded by a model where one
 * is set up, and logs question and answer. `ask` finds the help, masks the question for the log
 * and prepares the task; `run` takes these from `call.answer`, checks the allowance, writes the
 * row and replies. The three actions ask nothing: `ask` returns at once, and `run` deals with them
 * before it looks at an answer.
 */
import { z } from 'zod'
import { noteAiCall } from '../runtime/aiCalls'
import { Refusal, serverFunction } from '../runtime/define'
import { messages, placeOf, questionIn } from './conversation'
import { findHelp } from './help'
import { hideFrom } from './hiding'
import { mayAskMore } from './limits'
import { type Found, modelOf, replyWith, type Task, taskFor } from './model'
import { mailTranscript, openTicket } from './transcripts'

const CANNOT_SEE = 'I can’t see pictures. Tell me in words what the page shows or says.'

/** Until the model has ended. */
const STREAMING = '(streaming...)'

interface Answer {
  /** The question as it is kept, without what may be private. */
  asked: string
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
    if (question instanceof Refusal) return question
    const { portal_type: portal, navigation_context: menu } = input
    const model = modelOf(setting)
    const found = await findHelp(read, { question: question.text, portal, menu })
    const tenantId = input.customer_id
    const known = `${menu ?? ''}\n${found.text}`
    const [masked] = await hideFrom(read, [question.text], { tenantId, known })
    // Where no words are left, as with a picture sent alone, the log gets these instead.
    const asked = masked || 'A picture'
    if (question.picture && !model) {
      const text = found.source ? `${CANNOT_SEE} About your words I found this:\n\n${found.text}` : CANNOT_SEE
      return { asked, found: { ...found, text }, task: null }
    }
    // A picture is worth a call to the model even if the words found nothing; the pages of the
    // menu then take the place of the help text.
    if (!model || !(found.source || question.picture)) return { asked, found, task: null }
    const notes = `Say what helps on the page that the picture shows. These pages there are:\n${menu ?? ''}`
    const task = await taskFor(model, read, {
      conversation: input.messages,
      question,
      found: found.source ? found : { ...found, text: notes },
      place: placeOf(input.page_context),
      tenantId,
      known: menu ?? '',
    })
    return { asked, found, task }
  },
  async run(call): Promise<Response | { ticket_number: string } | { ok: true } | { goesTo: string | null }> {
    const { sql, input, caller, setting } = call
    if (input.action === 'about_pictures') {
      const model = modelOf(setting)
      return { goesTo: model && new URL(model.address).hostname }
    }
    if (input.action === 'email_transcript') return mailTranscript(call)
    if (input.action === 'create_ticket') return openTicket(call)
    if (call.answer instanceof Refusal) throw call.answer
    const { asked, found, task } = call.answer as Answer
    // Comes before the insert, so that a question refused here is not logged.
    await mayAskMore(call)
    // Company and branch are named by the browser. Each is looked up among those that the caller
    // has access to, and any other becomes null instead of an error.
    const { rows } = await sql.query<{ id: string; customer_id: string | null }>(
      `insert into zippie_help_logs (user_id, customer_id, branch_id, question, answer, page_context)
       values (
         (select id from profiles where id = $1), (select id from customers where id = $2 and id = any (access.tenants())),
         (select id from branches where id = $3 and id = any (access.branches())), $4, $5, $6)
       returning id, customer_id`,
      [
        caller.userId,
        input.customer_id,
        input.branch_id,
        asked,
        task ? STREAMING : found.text,
        placeOf(input.page_context),
      ],
    )
    // From here on the company is the one that passed that check, not the one in the input.
    const { id, customer_id: tenantId } = rows[0]!
    if (task) await noteAiCall(call, 'zippie-help', tenantId)
    return replyWith(found, task, {
      // The full text is known only when the model has ended, so the row is completed then, by its
      // id.
      onWorded: (text) =>
        call.afterwards((later) =>
          later.query('update zippie_help_logs set answer = $2 where id = $1', [id, text]),
        ),
    })
  },
})
