/*
 * Asks a language model to judge a part of the system by figures read from the database, and
 * stores its verdict. `ask` picks the model, gathers the facts for the chosen type and hands over
 * REPORT as the shape of the answer; `run` then takes that answer from `call.answer`, inserts it
 * and notes the AI call. The scope only changes the wording of the prompt, while the type also
 * decides which facts are read.
 */
import { z } from 'zod'
import { askModel, modelFor, readList } from '../assistant/askModel'
import { noteAiCall } from '../runtime/aiCalls'
import { serverFunction } from '../runtime/define'
import { factsFor } from './facts'

/**
 * Null or undefined becomes '' before the string check, so one field left blank does not cost the
 * whole report. More than 4,000 characters after trimming still fail.
 */
const text = z.preprocess((value) => value ?? '', z.string().trim().max(4_000))

/**
 * An unknown category falls back to 'logic', but an unknown status or severity makes the report
 * invalid.
 */
const REPORT = z.object({
  status: z.enum(['pass', 'warning', 'fail']),
  summary: text,
  issues: readList(
    z.object({
      /** Tells issues apart: the same words in two runs are one issue. */
      title: text,
      severity: z.enum(['critical', 'high', 'medium', 'low']),
      category: z.enum(['security', 'data', 'ui', 'performance', 'logic']).catch('logic'),
      location: text,
      description: text,
      recommendation: text,
    }),
  ),
  coverage: z.object({ tested: readList(z.string()), skipped: readList(z.string()) }),
})

export type AiTestReport = z.output<typeof REPORT>

const SCOPES = {
  global: 'the console of the platform’s own operators',
  customer: 'the back office of companies with several stores',
  branch: 'a single store: its back office, tills, kitchen screens and printers',
  all: 'the whole system',
}

const TYPES = {
  all: 'security, speed, user interface, hardware and logic',
  security: 'security alone',
  performance: 'speed alone',
  ui: 'the user interface alone',
  hardware: 'terminals and printers alone',
}

const INSTRUCTIONS = `You review Tillora, a system for tills and back offices of many companies on one Postgres database, by the facts below, \
which were read from it just now. Tell only of problems that these facts show, and name the fact. The object has:
- status: "fail" with a critical or high issue, "warning" with any other, "pass" without one.
- summary: one paragraph.
- issues: [{ title, severity, category, location, description, recommendation }]. severity is critical, high, medium or low; category is \
security, data, ui, performance or logic; location is a table, function, page or job. Give the same problem the same short title each time.
- coverage: { tested, skipped }, lists of features: those that the facts say something about, and those of the chosen part that they don't.`

/** Pages wait ten minutes. */
const PATIENCE_MS = 540_000

/** Has the operator's model review what the database knows of a part of the system, and keeps the report. */
export default serverFunction({
  access: { roles: ['super_admin', 'global_admin'] },
  input: z.object({
    testScope: z.enum(['global', 'customer', 'branch', 'all']),
    testType: z.enum(['all', 'security', 'performance', 'ui', 'hardware']),
    manual: z.boolean(),
  }),
  // For 'branch' and 'ui' the text opens with "Review a single store: its back office, tills,
  // kitchen screens and printers. Look for the user interface alone.", then a blank line and the
  // facts.
  async ask({ input: { testScope, testType }, read, setting }): Promise<AiTestReport> {
    const model = modelFor(setting, 'nothing was reviewed')
    return askModel(model, {
      instructions: INSTRUCTIONS,
      text: `Review ${SCOPES[testScope]}. Look for ${TYPES[testType]}.\n\n${await factsFor(testType, read)}`,
      answer: REPORT,
      patienceMs: PATIENCE_MS,
    })
  },
  async run(call): Promise<{ results: AiTestReport }> {
    const { sql, input } = call
    // The cast rests on `ask` above returning an AiTestReport: change the two together.
    const results = call.answer as AiTestReport
    // The status is copied out of the report into a column of its own, so the two agree.
    await sql.query(
      'insert into ai_test_results (test_scope, test_type, status, results) values ($1, $2, $3, $4)',
      [input.testScope, input.testType, results.status, JSON.stringify(results)],
    )
    // Comes after the insert: if that throws, the call is not noted here.
    await noteAiCall(call, 'ai-tester')
    return { results }
  },
})
