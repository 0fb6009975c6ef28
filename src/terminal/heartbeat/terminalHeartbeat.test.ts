/*
 * Runs the real TerminalHeartbeat on a fake clock and looks at what it would have sent. The mocked
 * calls write beats and tickets into one shared record, which is emptied before each test. A test
 * sets the line, the printers or the network, lets time pass and compares the record.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { TerminalHeartbeat } from './terminalHeartbeat'

/**
 * Hoisted because Vitest moves the vi.mock calls to the top of the file, ahead of ordinary
 * constants.
 */
const sent = vi.hoisted(() => ({
  beats: [] as { at: number; status: string; queue_depth: number; last_sync_at: string | null }[],
  lost: 0,
  tickets: [] as { ticketNumber: string; subject: string; description: string }[],
  printers: [] as object[],
}))
vi.mock('@/core/serverFunctions', async (original) => ({
  ...(await original<object>()),
  callServerFunction: async (_: string, { metrics }: { metrics: (typeof sent.beats)[number] }) => {
    // Recorded before the failure below, so a lost report also counts among the beats. With lost
    // at 0 none fails, as the length is at least 1 here.
    sent.beats.push({ ...metrics, at: Date.now() })
    if (sent.beats.length === sent.lost) throw new Error('no line')
    return { ok: true }
  },
}))
vi.mock('../queue/offlineQueue', () => ({ getOfflineSyncSummary: async () => ({ total: 3 }) }))
vi.mock('@/device/terminalProxy', () => ({
  selectWithProxyFallback: async () => sent.printers,
  askForBranch: async (_: string, __: string, ___: object, ticket: (typeof sent.tickets)[number]) => {
    sent.tickets.push(ticket)
  },
}))

let latency: number
let heartbeat: TerminalHeartbeat
const start = Date.parse('2027-01-04T07:00:00Z')
const onLine = vi.spyOn(navigator, 'onLine', 'get')

beforeEach(() => {
  // The clock must be fake before the heartbeat is made and started, since it notes its start time
  // and sets its timer then.
  vi.useFakeTimers({ now: start })
  // Refills the same object instead of replacing it: the mocks hold on to it.
  Object.assign(sent, { beats: [], lost: 0, tickets: [], printers: [] })
  localStorage.clear()
  latency = 80
  onLine.mockReturnValue(true)
  vi.stubGlobal(
    'fetch',
    (address: string) =>
      new Promise((resolve) => {
        // Only the line is slow here; what the terminal is called comes from elsewhere.
        setTimeout(() => resolve(new Response('[]')), address.includes('health') ? latency : 0)
      }),
  )
  localStorage.setItem(
    'terminal_session',
    JSON.stringify({ terminal_id: 't1', terminal_code: 'CPT-T1', branch_id: 'b1' }),
  )
  localStorage.setItem('terminal_device_trust', JSON.stringify({ v: 2, deviceId: 'd1', branchId: 'b1' }))
  heartbeat = new TerminalHeartbeat()
})
afterEach(() => {
  // Stopped while the timers are still fake, so that its clearTimeout meets the timer it set.
  heartbeat.stop()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/**
 * The async form also lets promises run between timers; a beat needs that to finish and schedule
 * the next.
 */
const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000)
/**
 * Rounding hides the 80 ms that each beat spends on the line.
 */
const minutes = () => sent.beats.map(({ at }) => Math.round((at - start) / 60_000))

it('beats ever more slowly while all is well, and reports the first and every fifth beat', async () => {
  heartbeat.start('t1', 'b1')
  await pass(3600)
  // Beats at 0, 1, 2, 4 and 8 minutes, then every 5.
  expect(minutes()).toEqual([0, 8, 33, 58])
  // The reports so far were beats 1, 5, 10 and 15. This one is not due, but beatNow sends it
  // regardless, which makes five.
  void heartbeat.beatNow()
  await pass(1)
  expect(sent.beats).toHaveLength(5)
  heartbeat.stop()
  await pass(3600)
  expect(sent.beats).toHaveLength(5)
})

it('repeats a lost report with the next beat, and takes a printer that had nothing to print for a good one', async () => {
  // The second report, at 8 minutes, fails. The beat at 13 is therefore sent though it is the
  // sixth; after it the rhythm returns with the tenth at 33.
  sent.lost = 2
  sent.printers = [
    {
      branch_id: 'b1',
      is_active: true,
      status: 'online',
      last_heartbeat: new Date(start - 660_000).toISOString(),
    },
  ]
  heartbeat.start('t1', 'b1')
  await pass(3600)
  expect(minutes()).toEqual([0, 8, 13, 33, 58])
})

it('tells what waits on the terminal, and when it last synced by the backend’s clock', async () => {
  const hourMs = 3_600_000
  // The device runs two hours ahead and synced one hour ago: backend time is start minus 2 hours,
  // less 1 hour gives the 3 expected below.
  localStorage.setItem('tillora.clockError', String(2 * hourMs))
  localStorage.setItem('tillora.sync.lastSuccessAt', String(start - hourMs))
  heartbeat.start('t1', 'b1')
  await pass(1)
  expect(sent.beats).toMatchObject([
    { queue_depth: 3, last_sync_at: new Date(start - 3 * hourMs).toISOString() },
  ])
})

it('reports trouble at once and often, with an alert while it is critical', async () => {
  heartbeat.start('t1', 'b1')
  await pass(30)
  latency = 6000
  // The beat at 60 s takes 6 s, the next follows 15 s later and takes 6 s again: it ends at 87 s,
  // and the clock stands at 88.
  await pass(30 + 6 + 15 + 6 + 1)
  expect(sent.beats.map(({ status }) => status)).toEqual(['healthy', 'critical', 'critical'])
  expect(sent.tickets).toHaveLength(2)
  expect(sent.tickets[0]).toMatchObject({
    ticketNumber: expect.stringMatching(/^AUTO-TRM-[0-9A-Z]+$/),
    subject: 'Terminal Alert: CPT-T1 — Unknown',
    description: expect.stringContaining('Network latency: 6000ms'),
  })
  latency = 80
  sent.printers = [{ branch_id: 'b1', is_active: true, status: 'paper out' }]
  // Covers the rest of the 15 second wait. A printer in trouble on a quick line is a warning,
  // which raises no ticket.
  await pass(16)
  expect(sent.beats.at(-1)!.status).toBe('warning')
  expect(sent.tickets).toHaveLength(2)
})

it('sends nothing without a network, and looks less and less often', async () => {
  onLine.mockReturnValue(false)
  heartbeat.start('t1', 'b1')
  // Offline looks fall at 0, 2 and 6 minutes and then every 5. The next after this hour comes at
  // 61 minutes, within the 300 seconds below.
  await pass(3600)
  expect(sent).toMatchObject({ beats: [], tickets: [] })
  onLine.mockReturnValue(true)
  await pass(300)
  expect(sent.beats).toHaveLength(1)
})
