/*
 * Runs the print queue, terminal printer and activity log actions against a test backend and
 * checks both their replies and the rows they leave. One backend serves all tests, while each test
 * gets a shop of its own, so the database checks filter by that shop's branch or by a printer made
 * in the test. Printers and jobs are mostly written straight into the tables, which lets a test
 * choose age, status and claim. The actions are then called as a till would call them.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { type Backend, startTestBackend } from '../../../testing'
import { openShop, type Shop } from '../fixtures'

let backend: Backend
let shop: Shop

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
beforeEach(async () => {
  shop = await openShop(backend)
})

/**
 * Also runs the inserts and deletes here, which have to end in "returning" to give rows. The row
 * type is the caller's word and is not checked.
 */
const rows = async <Row = Record<string, unknown>>(text: string, params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

/**
 * Two receipt copies are set on purpose: the test of a terminal's own printer expects that number
 * to be carried over.
 */
async function newPrinter(name: string, type = 'kitchen'): Promise<string> {
  const [printer] = await rows<{ id: string }>(
    `insert into branch_printers (branch_id, name, printer_type, connection_type, receipt_copies)
     values ($1, $2, $3, 'qz', 2) returning id`,
    [shop.tenant.branchId, name, type],
  )
  return printer!.id
}

/**
 * Fields in "more" come last and so replace the defaults. The database turns the JSON into typed
 * columns, so times can be passed as ISO strings.
 */
async function newJob(printerId: string, status: string, more: object = {}): Promise<string> {
  const job = { branch_id: shop.tenant.branchId, printer_id: printerId, payload: status, status, ...more }
  // Only these columns are named in the insert, joined by commas. Naming the whole record would
  // write null into the others instead of their defaults.
  const names = Object.keys(job)
  const [row] = await rows<{ id: string }>(
    `insert into print_jobs (${names}) select ${names} from jsonb_populate_record(null::print_jobs, $1) returning id`,
    [JSON.stringify(job)],
  )
  return row!.id
}

/**
 * A negative number gives a time to come: ago(-1) is one minute from now.
 */
const ago = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString()

/** A job that its till is printing, one that waits for a till that is off, and one of each other end. */
async function newJobs() {
  const printer = await newPrinter('Kitchen')
  // The claim runs for another minute and belongs to a random page that no test uses, so this job
  // counts as being printed throughout.
  const until = { claimed_by: randomUUID(), claimed_until: ago(-1) }
  return {
    printer,
    failed: await newJob(printer, 'failed', { created_at: ago(9) }),
    late: await newJob(printer, 'queued', { created_at: ago(8), next_attempt_at: ago(8) }),
    busy: await newJob(printer, 'retrying', { created_at: ago(7), next_attempt_at: ago(7), ...until }),
    fresh: await newJob(printer, 'queued', { created_at: ago(0), next_attempt_at: ago(0) }),
    printed: await newJob(printer, 'printed', { created_at: ago(6) }),
  }
}

it('shows people what failed or is late, and begins again with what nobody is printing', async () => {
  const { printer, failed, late, busy, fresh, printed } = await newJobs()
  // Busy is 7 minutes old but claimed, and fresh has not waited yet, so neither is trouble. The
  // late job is 8 minutes old and the failed one 9, so the expected order puts the younger first.
  const { jobs } = await shop.ask('list_print_jobs', { troubled: true })
  expect(jobs.map(({ id }) => id)).toEqual([late, failed])
  expect(jobs[0]).toMatchObject({ printer_name: 'Kitchen', is_late: true })

  // A label printer takes no slips. The whole request is refused before a job is changed, so the
  // next one finds all four as they were.
  const labels = await newPrinter('Labels', 'label')
  const jobIds = [failed, late, busy, printed]
  expect(await shop.ask('retry_print_jobs', { jobIds, printerId: labels })).toMatchObject({ ok: false })
  // A bar printer does take slips. Failed and late move to it, which makes 2, while busy and
  // printed are refused one by one. The refusals come in the order of random ids, so their order
  // is left open.
  const bar = await newPrinter('Bar', 'bar')
  expect(await shop.ask('retry_print_jobs', { jobIds, printerId: bar })).toMatchObject({
    retried: 2,
    refused: expect.arrayContaining([
      { jobId: busy, problem: 'It is being printed right now' },
      { jobId: printed, problem: 'It was printed in the meantime' },
    ]),
  })
  // One request both reports what the page has printed and asks for its next job.
  const take = (pageId: string, done: string[]) =>
    shop.ask('next_print_job', { pageId, printerIds: [bar], printed: done })
  const [page, other] = [randomUUID(), randomUUID()]
  // Two devices that were called: the oldest first, and to one of them.
  expect((await take(page, [])).job?.id).toBe(failed)
  expect((await take(other, [])).job?.id).toBe(late)
  // Failed is now reported as printed and late is held by the other page, so nothing is left for
  // this one.
  expect((await take(page, [failed])).job).toBeNull()
  // A retry moves the job itself and makes no copy: of the five in the kitchen, busy, fresh and
  // printed remain.
  expect(await rows('select id from print_jobs where printer_id = $1', [printer])).toHaveLength(3)
  expect(fresh).toBeTruthy()
})

it('cancels by a manager’s word alone, and nothing that may still come out', async () => {
  const jobs = await newJobs()
  const managerId = shop.tenant.people.branch_manager.id
  // The printer's id is among these values too. It matches no job and so adds nothing to the
  // count.
  const jobIds = Object.values(jobs)
  const cancel = (approvalId: string) =>
    shop.ask('cancel_print_jobs', { jobIds, approval: { managerId, approvalId } })
  expect(await cancel(randomUUID())).toMatchObject({ code: 'APPROVAL_NEEDED' })
  // The approval is tied to this manager, branch, terminal and permission, and holds for one
  // minute.
  const [approval] = await rows<{ id: string }>(
    `insert into internal.manager_approvals (manager_id, branch_id, terminal_id, permission, expires_at)
     values ($1, $2, $3, 'cancel_print_jobs', now() + interval '1 minute') returning id`,
    [managerId, shop.tenant.branchId, shop.tenant.terminalId],
  )
  // Failed and late are the two. Fresh is spared although it is still queued, because it may come
  // out at any moment.
  expect(await cancel(approval!.id)).toMatchObject({ cancelled: 2 })
  const left = await rows<{ id: string }>(
    `select id from print_jobs where branch_id = $1 and status <> 'cancelled'`,
    [shop.tenant.branchId],
  )
  expect(left.map(({ id }) => id).sort()).toEqual([jobs.busy, jobs.fresh, jobs.printed].sort())
})

it('leaves no order waiting for a printer that was removed, and forgets what was printed a month ago', async () => {
  const { printer, failed, late, busy, fresh } = await newJobs()
  // In minutes, as ago() takes them: 31 days are 44,640.
  const month = 31 * 24 * 60
  await newJob(printer, 'printed', { created_at: ago(month) })
  // Just as old as the printed one above, but nobody has printed it, so it has to stay.
  const kept = await newJob(printer, 'failed', { created_at: ago(month) })
  await rows('delete from branch_printers where id = $1 returning id', [printer])
  const known = await newJob(await newPrinter('Bar'), 'queued')
  // With no printers named the page can get no job, yet its report about the known one still
  // counts.
  await shop.ask('next_print_job', { pageId: randomUUID(), printerIds: [], printed: [known] })
  const found = await rows<{ id: string }>(
    `select id from print_jobs where branch_id = $1 and status = 'failed'`,
    [shop.tenant.branchId],
  )
  // Late, busy and fresh have turned to failed with the loss of their printer, and join the two
  // that had failed before.
  expect(found.map(({ id }) => id).sort()).toEqual([failed, late, busy, fresh, kept].sort())
  const printed = await rows(`select id from print_jobs where branch_id = $1 and status = 'printed'`, [
    shop.tenant.branchId,
  ])
  // The job printed 6 minutes ago and the one just reported. The one from 31 days ago is gone.
  expect(printed).toHaveLength(2)
})

it('gives a terminal a printer of its own without touching the branch’s', async () => {
  await newPrinter('Front counter', 'thermal_slip')
  const save = async (name: string) => {
    const printer = {
      name,
      connection_type: 'qz' as const,
      qz_printer_name: name,
      client_kind: 'web' as const,
    }
    const body = { ...shop.identity, action: 'save', printerType: 'thermal_slip', printer }
    return (await shop.client.functions.invoke('terminal-printer-config', { body })).data.printer
  }
  const first = await save('EPSON')
  // Who had a merchant's copy still gets one.
  expect(first).toMatchObject({ assigned_terminal_id: shop.tenant.terminalId, receipt_copies: 2 })
  // The second save changes the terminal's own row, so the id stays and only the name is new.
  expect(await save('Star')).toMatchObject({ id: first.id, name: 'Star', receipt_copies: 2 })
  const names = await rows('select name from branch_printers where branch_id = $1 order by name', [
    shop.tenant.branchId,
  ])
  expect(names).toEqual([{ name: 'Front counter' }, { name: 'Star' }])
})

it('keeps a till’s own log for support once', async () => {
  const entry = (level: string) => ({ ts: new Date().toISOString(), category: 'print', level, message: 'x' })
  // Both uploads below share this id, which marks the second as a repeat. The blank note is
  // expected to be stored as null.
  const report = { id: randomUUID(), entries: [entry('info'), entry('error')], note: '  ' }
  const staffId = shop.tenant.people.branch_manager.id
  for (const _ of [1, 2]) {
    expect(await shop.ask('upload_activity_log', { ...report, staffId })).toMatchObject({ entryCount: 2 })
  }
  expect(
    await rows('select error_count, note, uploaded_by from terminal_activity_reports where branch_id = $1', [
      shop.tenant.branchId,
    ]),
  ).toEqual([{ error_count: 1, note: null, uploaded_by: staffId }])
})
