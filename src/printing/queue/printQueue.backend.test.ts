/*
 * Runs the print queues of one or more tills against a test backend and loopback printers, and
 * compares the paper with the rows in `print_jobs`. The shared `net` object holds the current
 * client and the state of the line; the stubbed fetch reads it at each request, so a test can cut
 * the line midway. All tills live in one process, and an async context gives each its own storage.
 * The backend starts once, while each test gets a new tenant and has its printers closed
 * afterwards.
 */
import { AsyncLocalStorage } from 'node:async_hooks'
import { randomUUID } from 'node:crypto'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import { newDevice, signInTerminal } from '@/testing/device'
import {
  type Backend,
  type Client,
  clientFor,
  newTenant,
  startServerBackend,
  startTestBackend,
  type Tenant,
  trustDevice,
} from '../../../backend/testing'
import { cacheBranchPrinters } from '../branchPrinters'
import { reportPrintIssue } from '../kitchen/reportPrintIssue'
import { type LoopbackPrinter, startLoopbackPrinter } from '../testing/loopbackPrinter'
import { type PrintJobDescriptor, PrintQueue } from './printQueue'

/**
 * Hoisted because the mock factories run before the module's own constants exist. `cut` stops a
 * request before it is sent; `loses answers` lets the backend do its work and then drops the
 * reply.
 */
const net = vi.hoisted(() => ({
  client: null as unknown as Client,
  line: 'works' as 'works' | 'cut' | 'loses answers',
}))
// A getter, because the client is made anew before each test; a plain value would stay the initial
// null.
vi.mock('@/core/backendClient', () => ({
  get backendClient() {
    return net.client
  },
}))
const told = vi.hoisted(() => [] as string[])
/**
 * Keeps the latest notice's own dismissal, so that a notice left open by one test can be closed
 * before the next.
 */
let closeNotice = () => {}
vi.mock('@/ui/layers/toast', () => ({
  notify: {
    warning: (_: string, notice: { description: string; onDismiss: () => void }) => {
      told.push(notice.description)
      closeNotice = notice.onDismiss
    },
    dismiss: () => void told.push('taken away'),
  },
}))

let backend: Backend
let tenant: Tenant
const printers: LoopbackPrinter[] = []
/** Each till has a storage of its own, and takes it along through everything that it starts. */
const storages = new AsyncLocalStorage<Storage>()

beforeAll(async () => {
  // Several connections, where there is a server, let the tills really meet.
  backend = await (process.env.DATABASE_URL ? startServerBackend() : startTestBackend())
  // Taken before the stub replaces it; otherwise the stub would call itself.
  const request = globalThis.fetch
  vi.stubGlobal('fetch', async (...call: Parameters<typeof fetch>) => {
    // Printers are in the shop, whatever its line does.
    if (!String(call[0]).startsWith(backend.url)) return request(...call)
    // The real request is awaited before the answer is thrown away, so the backend has already
    // stored whatever the till then believes lost.
    const reply = net.line === 'cut' ? null : await request(...call)
    if (!reply || net.line === 'loses answers') throw new TypeError('fetch failed')
    return reply
  })
  vi.stubGlobal('WebSocket', WebSocket)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterAll(() => backend.close())
/** With more, each test would wait for the retries. */
const allowAttempts = (count: number) =>
  backend.context.db.exec(`alter table print_jobs alter max_attempts set default ${count}`)

beforeEach(async () => {
  // Closed before `told` is emptied, so whatever the closing adds goes with it.
  closeNotice()
  told.length = 0
  // The column default outlives a test and counts only for rows inserted afterwards. So it is set
  // back here, and a test that wants more raises it before its first print.
  await allowAttempts(1)
  tenant = await newTenant(backend)
  net.client = await clientFor(backend)
})
afterEach(async () => {
  net.line = 'works'
  // `splice(0)` empties the shared list as it hands the printers over, so the next test doesn't
  // close them again.
  await Promise.all(printers.splice(0).map((printer) => printer.close()))
})

/**
 * The default parameter is read at each call and so follows the current tenant. A query without
 * `$1` for the branch has to bring its own parameters.
 */
async function rows<Row = Record<string, unknown>>(text: string, params: unknown[] = [tenant.branchId]) {
  return (await backend.context.db.query<Row>(text, params)).rows
}

/**
 * Tests call this before `newTill`, which caches the printers that the branch has at that moment.
 */
async function newPrinter(name: string, { type = 'kitchen', status = 'online' } = {}) {
  const device = await startLoopbackPrinter()
  printers.push(device)
  const [row] = await rows<{ id: string }>(
    `insert into branch_printers (branch_id, name, printer_type, connection_type, ip_address, status)
     values ($1, $2, $3, 'network', $4, $5) returning *`,
    [tenant.branchId, name, type, device.address, status],
  )
  return { id: row!.id, device, row }
}

/** A till on which nobody is signed in, with its own page and its own storage. */
async function newTill() {
  const identity = await trustDevice(backend, tenant)
  newDevice()
  // Taken before the stub below replaces the global, so sign-in and printer cache land in this
  // till's own storage.
  const storage = localStorage
  signInTerminal(identity)
  cacheBranchPrinters(
    tenant.branchId,
    (await rows('select * from branch_printers where branch_id = $1')) as never,
  )
  vi.stubGlobal(
    'localStorage',
    new Proxy(storage, {
      // Looks up the storage of whichever till started the running code. Outside such a call it
      // falls back to the till made last.
      get: (_, name) => Reflect.get(storages.getStore() ?? storage, name),
    }),
  )
  // A queue for each till, so page id, busy printers and timers are separate, as on two real
  // devices.
  const queue = new PrintQueue()
  return {
    storage,
    print: (printerId: string, payload: string, order: Partial<PrintJobDescriptor> = {}) =>
      storages.run(storage, () =>
        queue.enqueue({ branchId: tenant.branchId, printerId, jobType: 'kitchen_order', payload, ...order }),
      ),
    sendWaiting: () => storages.run(storage, () => queue.sendWaiting()),
    retry: (jobId: string, printerId?: string) =>
      storages.run(storage, () => queue.retry(tenant.branchId, [jobId], printerId)),
    // Resolves when the backend has no more to hand out, not when the slips are out; tests wait
    // for those separately.
    lookAround: () => storages.run(storage, () => queue.lookAround(tenant.branchId)),
  }
}

interface Job {
  id: string
  status: string
  payload: string
  attempts: number
  error_message: string | null
  printer_id: string
  created_at: string
}
const jobs = () => rows<Job>('select * from print_jobs where branch_id = $1 order by created_at, id')
const tickets = () =>
  rows(`select subject, description, created_by from support_tickets where subject like '%' || (
    select name from branches where id = $1)`)

/**
 * An empty table counts as settled too, so the jobs must have reached the backend before this is
 * called.
 */
const settled = (ms = 25_000) =>
  vi.waitFor(
    async () => {
      const open = (await jobs()).filter(({ status }) => !['printed', 'failed'].includes(status))
      expect(open).toEqual([])
    },
    { timeout: ms, interval: 100 },
  )

describe('a job of the print queue', () => {
  it('reaches the paper with every byte, and cut once', async () => {
    const kitchen = await newPrinter('Kitchen')
    const till = await newTill()
    await till.print(kitchen.id, `A\0B   \n${'\n'.repeat(11)}`)
    // The three spaces go and the twelve line feeds shrink to eight; the finish brings them to ten
    // and adds the cut. The NUL must survive its detour through JSON.
    expect(kitchen.device.prints).toEqual([`A\0B${'\n'.repeat(10)}\x1dVB\0`])
    // A busy backend hears of the slip once it is out.
    await vi.waitFor(
      async () =>
        expect(
          await rows('select status, last_heartbeat from branch_printers where branch_id = $1'),
        ).toMatchObject([{ status: 'online', last_heartbeat: expect.anything() }]),
      { timeout: 25_000, interval: 100 },
    )
  })

  it('goes to another printer of its kind when its own fails for good', async () => {
    const broken = await newPrinter('Kitchen 1')
    const bar = await newPrinter('Bar', { type: 'bar' })
    const spare = await newPrinter('Kitchen 2')
    broken.device.state = 'out of paper'
    const till = await newTill()
    await till.print(broken.id, 'one\n')
    // `print` returns once the slip was tried. The failure travels with the next request for a
    // job, so the backend has counted nothing yet.
    expect(await jobs()).toMatchObject([{ attempts: 0 }])
    await settled()
    // A single failure uses up the one attempt allowed. The bar is of another type and must stay
    // empty.
    expect(spare.device.prints).toHaveLength(1)
    expect(bar.device.prints).toEqual([])
    expect(await jobs()).toMatchObject([{ status: 'printed', printer_id: spare.id }])
    expect(await tickets()).toEqual([])
  })

  it('ends after three attempts when no printer is left, with one ticket for all slips of the printer', async () => {
    const broken = await newPrinter('Kitchen')
    broken.device.state = 'out of paper'
    await allowAttempts(3)
    const till = await newTill()
    // Only one of the three can reserve the printer; the others are recorded without being taken
    // and wait their turn.
    await Promise.all(
      ['one', 'two', 'three'].map((text) => till.print(broken.id, text, { orderNumber: `CPT-${text}` })),
    )
    await settled()
    const message = 'Printer error (code: 524288) — check paper/cover/cutter'
    const failed = { status: 'failed', attempts: 3, error_message: message }
    expect(await jobs()).toMatchObject([failed, failed, failed])
    // Every till shows its branch's failures for as long as they stand.
    expect(told).toEqual([])
    // A till without a person signed in has to raise it all the same.
    expect(await tickets()).toMatchObject([
      { created_by: null, description: expect.stringContaining(message) },
    ])

    broken.device.state = 'ready'
    const [first] = await jobs()
    // Two retries of the same job at once: either may be turned down, but together they must yield
    // one slip.
    await Promise.allSettled([till.retry(first!.id), till.retry(first!.id)])
    // The slip is out before the backend hears of it.
    await settled()
    expect(await till.retry(first!.id)).toEqual({
      retried: 0,
      refused: [{ jobId: first!.id, problem: 'It was printed in the meantime' }],
    })
    expect(broken.device.prints).toHaveLength(1)
  })

  it('prints without an answer of the backend, and on no second till that finds it there', async () => {
    const kitchen = await newPrinter('Kitchen')
    const [till, other] = [await newTill(), await newTill()]
    net.line = 'loses answers'
    await till.print(kitchen.id, 'lamb chops')
    net.line = 'works'
    // Even with nothing to print, this tells the backend which jobs are on paper already.
    await till.lookAround()
    // Makes the job look late and unclaimed, so the other till would take it if it still counted
    // as open.
    await rows(`update print_jobs set next_attempt_at = now() - interval '1 minute', claimed_until = null
      where branch_id = $1`)
    await other.lookAround()
    expect(await jobs()).toMatchObject([{ status: 'printed' }])
    expect(kitchen.device.prints).toHaveLength(1)
  })

  it('waits on its device without a line, and arrives with the time of its order', async () => {
    const [kitchen, removed] = [await newPrinter('Kitchen'), await newPrinter('Grill')]
    const till = await newTill()
    const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000)
    const order = (printerId: string, name: string, minutes = 0) =>
      till.print(printerId, name, {
        orderNumber: `CPT-${name}`,
        orderedAt: minutesAgo(minutes).toISOString(),
      })
    net.line = 'cut'
    kitchen.device.state = 'out of paper'
    removed.device.state = 'hangs up'
    // Without an answer the till prints by itself, and the printer's own fault is what the caller
    // gets.
    await expect(order(kitchen.id, 'soup', 20)).rejects.toThrow('check paper')
    await expect(order(kitchen.id, 'stew', 40)).rejects.toThrow('check paper')
    await expect(order(removed.id, 'steak')).rejects.toThrow('closed')
    await rows('delete from branch_printers where id = $1 returning id', [removed.id])
    kitchen.device.state = 'ready'
    // One failure, not three: the first unanswered request ends the round, and the rest stay
    // untried.
    expect(await till.sendWaiting()).toEqual({ synced: 0, failed: 1 })

    net.line = 'works'
    // The steak counts as handed over as well, because the backend took it and answered with a
    // problem instead of an error.
    expect(await till.sendWaiting()).toEqual({ synced: 3, failed: 0 })
    await settled()
    // Soup is 20 minutes old and still prints; stew, at 40, is too late. No copy mark precedes it,
    // since a printer out of paper printed nothing.
    expect(kitchen.device.prints).toEqual([expect.stringMatching(/^soup/)])
    // Sorted by order time, so stew comes first although soup was sent before it.
    const [stew, soup, steak] = await jobs()
    expect([stew, soup, steak]).toMatchObject([
      { payload: 'stew', status: 'failed' },
      { payload: 'soup', status: 'printed' },
      // Somebody can still have it printed elsewhere.
      { payload: 'steak', status: 'failed', printer_id: null },
    ])
    // 39 instead of 40 leaves a minute of slack between the two clock readings.
    expect(new Date(stew!.created_at).getTime()).toBeLessThan(minutesAgo(39).getTime())
    expect(told.at(-1)).toBe('Order steak — Its printer was removed')
    expect(await till.sendWaiting()).toEqual({ synced: 0, failed: 0 })
  })

  it('waits for a till that was signed out, and takes its notice along when it has gone', async () => {
    const kitchen = await newPrinter('Kitchen')
    const till = await newTill()
    // Chosen here, so that the notice and the waiting job can be tied together.
    const id = randomUUID()
    net.line = 'cut'
    kitchen.device.state = 'out of paper'
    await expect(till.print(kitchen.id, 'soup', { id })).rejects.toThrow('check paper')
    reportPrintIssue(['Kitchen: check paper'], 'CPT-12', [id])
    kitchen.device.state = 'ready'
    net.line = 'works'
    const session = till.storage.getItem('terminal_session')!
    // With no session the job's own branch is assumed, so the refusal counts as passing and the
    // job stays on the device.
    till.storage.removeItem('terminal_session')
    expect(await till.sendWaiting()).toEqual({ synced: 0, failed: 1 })
    expect(told).toEqual(['Order 12 — Kitchen: check paper'])

    till.storage.setItem('terminal_session', session)
    expect(await till.sendWaiting()).toEqual({ synced: 1, failed: 0 })
    await settled()
    expect(kitchen.device.prints).toEqual([expect.stringMatching(/^soup/)])
    // It may have gone before anybody was told.
    reportPrintIssue(['Kitchen: check paper'], 'CPT-12', [id])
    // The first handover took the notice away; the late report for the same id must not bring it
    // back.
    expect(told.slice(1)).toEqual(['taken away'])
  })

  it('that a till has left behind is taken over once, and says that it may be a copy', async () => {
    const kitchen = await newPrinter('Kitchen')
    // Both intervals are subtracted from now: `-30 seconds` is a claim that still holds, `1
    // second` one that has just run out, and null leaves no claim.
    const add = (text: string, late: string, claimed: string | null) =>
      rows(
        `insert into print_jobs (branch_id, printer_id, job_type, payload, next_attempt_at, claimed_by, claimed_until)
         values ($1, $2, 'kitchen_order', to_jsonb($3::text), now() - $4::interval, $5, now() - $6::interval)`,
        [tenant.branchId, kitchen.id, text, late, randomUUID(), claimed],
      )
    await add('never begun', '1 minute', null)
    await add('begun', '2 minutes', '1 second')
    await add('in work', '1 minute', '-30 seconds')
    await add('just queued', '1 second', null)
    await add('from yesterday', '1 day', null)
    const tills = [await newTill(), await newTill()]
    await Promise.all(tills.map((till) => till.lookAround()))
    await vi.waitFor(async () => {
      const printed = (await jobs()).filter(({ status }) => status === 'printed')
      // `settled` would never end here, since two of the five jobs are meant to stay queued.
      expect(printed).toHaveLength(2)
    })
    const paper = kitchen.device.prints.join()
    expect(paper).toContain('never begun')
    expect(paper).toMatch(/POSSIBLE COPY[\s\S]*begun/)
    // Only the job with the expired claim may have reached the paper before, so only it carries
    // the mark.
    expect(paper.match(/POSSIBLE COPY/g)).toHaveLength(1)
    const states = Object.fromEntries((await jobs()).map(({ payload, status }) => [payload, status]))
    expect(states).toEqual({
      'never begun': 'printed',
      begun: 'printed',
      'in work': 'queued',
      'just queued': 'queued',
      'from yesterday': 'failed',
    })
  })
})

it('loses none of 200 jobs and prints none twice, with two tills at work and one printer dead', async () => {
  const [dead, spare, bar] = [
    await newPrinter('Grill 1'),
    await newPrinter('Grill 2'),
    await newPrinter('Bar', { type: 'bar' }),
  ]
  dead.device.state = 'hangs up'
  // `1 + n % 3` deals the jobs out in turn: 1 goes to the spare, 2 to the bar, 3 to the dead
  // printer. Its 66 jobs have to end up on the spare.
  await rows(
    `insert into print_jobs (branch_id, printer_id, job_type, payload, next_attempt_at)
     select $1, (array[$2, $3, $4]::uuid[])[1 + n % 3], 'report', to_jsonb('<' || n || '>'), now() - interval '1 minute'
     from generate_series(1, 200) n`,
    [tenant.branchId, dead.id, spare.id, bar.id],
  )
  const tills = [await newTill(), await newTill()]
  await Promise.all(tills.map((till) => till.lookAround()))
  // Stays below the test's own 60 seconds, so a failure lists the open jobs instead of just timing
  // out.
  await settled(55_000)
  const numbers = [...spare.device.prints, ...bar.device.prints].flatMap(
    (print) => print.match(/\d+(?=>)/g) ?? [],
  )
  // A gap in the sorted numbers would be a lost job, a repeated one a double print.
  expect(numbers.map(Number).sort((a, b) => a - b)).toEqual(Array.from({ length: 200 }, (_, at) => at + 1))
}, 60_000)
