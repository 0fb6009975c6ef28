import { askAboutPayments } from './billing/agreementPayments'
import { collectSubscriptions } from './billing/collect'
import { mailBillPapers } from './billing/mailPapers'
import type { BackendContext } from './context'
import type { Database } from './db/database'
import { makeBackups } from './functions/backups/make'
import { writeLargeRestores } from './functions/backups/restore'
import { removeDiscardedFiles } from './functions/client-documents/discardedFiles'
import { deleteDiscardedDemonstrations } from './functions/demonstration/deletion'
import { openEndedBlocks } from './functions/firewall/openEndedBlocks'
import { sendTrialMails } from './marketing/trialMails'
import { sendPartnerEvents } from './partner/events'
import { sendDueReports } from './reportMails/sendDueReports'
import { sendDueStatements } from './settlementMails/sendDueStatements'
import { type FileStore, filesOf } from './storage/files'
import { workForShops } from './storefront/work'
import { tellSupportDesk } from './supportMails/tellDesk'
import { countLongWindows } from './visitCounts'

/*
 * What happens by the clock and not because somebody asks. A local start runs it; beside the hosted service something else
 * has to, as often.
 */

type Setting = BackendContext['setting']

export type TimedJob = { everyMinutes: number } & (
  | {
      /** A procedure that says how many things it has done. It does some at a time, and is called until there are none. */
      procedure: string
    }
  /** What takes more than the database. */
  | { name: string; run: (db: Database, setting: Setting, files: () => FileStore) => Promise<void> }
)

export const TIMED_JOBS: readonly TimedJob[] = [
  { procedure: 'internal.apply_due_prices', everyMinutes: 1 },
  { procedure: 'internal.delete_given_up_company', everyMinutes: 60 },
  { procedure: 'internal.send_due_campaign', everyMinutes: 1 },
  { procedure: 'internal.forget_member', everyMinutes: 60 },
  { procedure: 'internal.note_unproven_mails', everyMinutes: 5 },
  { procedure: 'internal.post_next_noted', everyMinutes: 10 },
  { procedure: 'internal.empty_sent_messages', everyMinutes: 60 },
  // Whoever tries a schedule waits for its mail.
  { name: 'report mails', run: (db) => sendDueReports(db), everyMinutes: 0.1 },
  { name: 'settlement statements', run: (db) => sendDueStatements(db), everyMinutes: 15 },
  { name: 'new tickets', run: tellSupportDesk, everyMinutes: 0.5 },
  // A guest waits for what a lost notice would have told.
  { name: 'web shops', run: workForShops, everyMinutes: 0.05 },
  { name: 'events for the partner site', run: sendPartnerEvents, everyMinutes: 0.1 },
  { name: 'visits of long windows', run: countLongWindows, everyMinutes: 30 },
  { name: 'discarded documents', run: removeDiscardedFiles, everyMinutes: 5 },
  { name: 'discarded demonstrations', run: (db) => deleteDiscardedDemonstrations(db), everyMinutes: 1 },
  { name: 'ended blocks at the firewall', run: openEndedBlocks, everyMinutes: 1 },
  { name: 'subscriptions', run: (db, setting) => collectSubscriptions(db, setting), everyMinutes: 10 },
  // Whoever issues an invoice waits for its mail.
  { name: 'subscription invoices', run: mailBillPapers, everyMinutes: 0.1 },
  { name: 'online payments', run: (db, setting) => askAboutPayments(db, setting), everyMinutes: 10 },
  { procedure: 'internal.move_paid_agreements', everyMinutes: 10 },
  { name: 'backups', run: (db, _, files) => makeBackups(db, files), everyMinutes: 0.05 },
  { name: 'large restores', run: writeLargeRestores, everyMinutes: 0.1 },
  // Whoever restored something may have closed his page.
  { procedure: 'internal.settle_restored_documents', everyMinutes: 1 },
  { name: 'trial mails', run: (db) => sendTrialMails(db), everyMinutes: 5 },
  // Close enough for what was written within the last hour.
  { procedure: 'internal.note_usage', everyMinutes: 10 },
  { procedure: 'internal.watch_terminals', everyMinutes: 1 },
]

const MINUTE_MS = 60_000

/**
 * The embedded database works on the thread that answers tills: without a pause none is heard before thousands of prices are
 * written. It is as long as a few requests take.
 */
const PAUSE_MS = 50

/** Calls it until nothing is left. Two of these at the same time do each thing once. */
export async function runTimedJob(
  db: Database,
  job: TimedJob,
  setting: Setting = () => undefined,
  files: () => FileStore = () => {
    throw new Error('This job was started without a place for its files.')
  },
): Promise<void> {
  if ('run' in job) return job.run(db, setting, files)
  let done: number
  do {
    const { rows } = await db.query<{ done: number }>(`select ${job.procedure}() as done`)
    done = rows[0]!.done
    if (done > 0) await new Promise((resolve) => setTimeout(resolve, PAUSE_MS))
  } while (done > 0)
}

const nameOf = (job: TimedJob) =>
  'run' in job ? job.name : job.procedure.replace('internal.', '').replaceAll('_', ' ')

/** The operator reads how often each job runs, and whether it fails. */
async function noteRun(db: Database, job: TimedJob, failed: boolean, ms: number): Promise<void> {
  await db.query('select internal.note_job_run($1, $2, $3, $4)', [
    nameOf(job),
    job.everyMinutes,
    failed,
    Math.round(ms),
  ])
}

/** Runs each job now, for what fell due while nobody was there, and then by its interval. Gives the way to end that. */
export function startTimedJobs(context: BackendContext, jobs = TIMED_JOBS): () => Promise<void> {
  const { db, setting } = context
  const timers = new Map<TimedJob, ReturnType<typeof setTimeout>>()
  const running = new Map<TimedJob, Promise<void>>()
  let isStopped = false
  function run(job: TimedJob) {
    const startedAt = performance.now()
    const note = (failed: boolean) => noteRun(db, job, failed, performance.now() - startedAt)
    const work = runTimedJob(db, job, setting, () => filesOf(context))
      .then(
        () => note(false),
        (error) => {
          // The next round tries again.
          console.error(`The timed job ${nameOf(job)} failed:`, error)
          return note(true)
        },
      )
      .catch((error) => console.error(`A run of the timed job ${nameOf(job)} could not be noted:`, error))
      .finally(() => {
        if (!isStopped) timers.set(job, setTimeout(run, job.everyMinutes * MINUTE_MS, job))
      })
    running.set(job, work)
  }
  for (const job of jobs) run(job)
  return async () => {
    isStopped = true
    for (const timer of timers.values()) clearTimeout(timer)
    await Promise.all(running.values())
  }
}
