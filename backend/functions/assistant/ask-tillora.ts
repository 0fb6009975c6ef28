/*
 * Answers a question about a company's sales figures in two steps. `ask` takes the question from
 * the last message and looks up its figures; if a model is set and a report was read, it also
 * prepares the task of wording them. `run` throws the refusal that `ask` handed back, checks the
 * limit, notes the model's work and sends the reply.
 */
import { z } from 'zod'
import { noteAiCall } from '../runtime/aiCalls'
import { Refusal, serverFunction } from '../runtime/define'
import { messages, questionIn } from './conversation'
import { findFigures } from './figures'
import { mayAskMore } from './limits'
import { type Found, modelOf, replyWith, type Task, taskFor } from './model'

interface Answer {
  found: Found
  task: Task | null
}

/** Answers from the figures of the reports, as whoever asks may see them. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({ messages, branch_id: z.uuid().nullish(), tenant_id: z.uuid().nullish() }),
  async ask({ input, read, setting }): Promise<Answer | Refusal> {
    const question = questionIn(input.messages)
    if (question instanceof Refusal) return question
    const tenantId = input.tenant_id
    const found = await findFigures(read, question.text, { tenantId, branchId: input.branch_id })
    const model = modelOf(setting)
    // A hint or a lack of rights has no `source`, so it goes out as it stands, without a model.
    if (!model || !found.source) return { found, task: null }
    const conversation = input.messages
    const task = await taskFor(model, read, {
      conversation,
      question: { text: question.text },
      found,
      tenantId,
      known: '',
    })
    return { found, task }
  },
  async run(call): Promise<Response> {
    if (call.answer instanceof Refusal) throw call.answer
    const { found, task } = call.answer as Answer
    await mayAskMore(call)
    if (task) await noteAiCall(call, 'ask-tillora', call.input.tenant_id)
    return replyWith(found, task)
  },
})
