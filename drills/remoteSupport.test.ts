/*
 * Lets several agents open support sessions on kiosks, tap at them and leave in different ways,
 * over real WebSockets to a test backend. Pages run in one process with a fake document and
 * recorder, and sockets are filed by page so that one kiosk's line can be cut alone. Each session
 * returns the taps that were acknowledged, and the sum has to equal what the fake tiles counted.
 * At the end the test waits until no kiosk mirrors, no recorder runs and no session is active.
 */
import type { RealtimeChannel } from '@supabase/supabase-js'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import {
  mirrorChannel,
  mirrorRequestChannel,
  type RemoteInputAck,
  sessionChannelConfig,
  watchOtherSide,
} from '@/core/support/remoteSupport'
import type { RunningMirror } from '@/terminal/remote-support/hostMirror'
import { signInTerminal } from '@/testing/device'
import {
  type Backend,
  type Client,
  clientFor,
  newPerson,
  newTenant,
  type Person,
  startTestBackend,
  trustDevice,
} from '../backend/testing'
import { isDead, newDevice, type Tab, tabId } from './device'
import { fork, type Random, randomFrom } from './random'
import { hushApplication, isLong, seedsToPlay } from './settings'

/*
 * Agents help at kiosks while lines break, pages are loaded anew and laptops are shut. In the end no kiosk streams to nobody,
 * and every session that began has ended.
 */
const SEEDS = seedsToPlay(1)
const KIOSKS = isLong ? 20 : 5
const AGENTS = 3
const SESSIONS = isLong ? 15 : 4
/** Half a minute, and what a line takes to come back. */
const ALL_OVER_WITHIN_MS = 60_000

let backend: Backend
/** Of each open page. */
const sockets = new Map<number, WebSocket[]>()
/** Pages that are being recorded. */
const recorded = new Set<number>()
/**
 * Counted by the tiles of all pages together, and set back for each seed.
 */
let taps = 0

vi.mock('@/core/support/pageRecorder', () => ({
  record({ emit }: { emit: (event: object) => void }) {
    // Kept from the start, so that stopping removes this page whichever one is running by then.
    const page = tabId()
    recorded.add(page)
    for (const type of [4, 2]) emit({ type })
    // A killed page falls silent by itself but stays in recorded, until its kiosk is closed.
    const timer = setInterval(() => (isDead() ? clearInterval(timer) : emit({ type: 3 })), 200)
    return () => {
      recorded.delete(page)
      clearInterval(timer)
    }
  },
}))

class Tile {
  closest = () => null
  click() {
    taps += 1
  }
}

beforeAll(async () => {
  backend = await startTestBackend()
  hushApplication()
  // It would write a style sheet if it found a page.
  await import('sonner')
  // With this class as HTMLElement, a found tile passes an instanceof check.
  vi.stubGlobal('HTMLElement', Tile)
  vi.stubGlobal(
    'MutationObserver',
    class {
      observe() {}
      disconnect() {}
    },
  )
  vi.stubGlobal('document', {
    addEventListener() {},
    // Only the selector that the agents send finds something. Each call makes a new tile, but all
    // of them count into taps.
    querySelector: (selector: string) => (selector === '#tile' ? new Tile() : null),
  })
})
afterAll(() => backend.close())

const load = async () => ({
  ...(await import('@/core/support/ownLine')),
  ...(await import('@/terminal/remote-support/hostMirror')),
  ...(await import('@/terminal/remote-support/supportSession')),
  ...(await import('@/terminal/session/tillLine')),
  ...(await import('@/terminal/terminalSession')),
})

/** Lines of pages, which can be cut one by one. */
function listenToLines(): void {
  vi.stubGlobal(
    'WebSocket',
    class extends WebSocket {
      /**
       * Runs in the page that opens the connection, so tabId files the socket under that page.
       */
      constructor(address: string, protocols?: string[]) {
        super(address, protocols)
        sockets.set(tabId(), [...(sockets.get(tabId()) ?? []), this])
      }
    },
  )
}

async function newKiosk() {
  const tenant = await newTenant(backend)
  await backend.context.db.query(`update terminals set kind = 'kiosk' where id = $1`, [tenant.terminalId])
  const trusted = await trustDevice(backend, tenant)
  const device = newDevice(backend)
  signInTerminal(trusted)
  const deviceKey = `kiosk:${tenant.terminalId}`
  let tab: Tab & Awaited<ReturnType<typeof load>>
  let mirror: RunningMirror | null = null
  const hangUp = () => {
    // terminate drops the connection without a closing handshake, as a broken line would. The list
    // is then forgotten, and the next cut concerns only sockets opened since.
    for (const socket of sockets.get(tab.id) ?? []) socket.terminate()
    sockets.delete(tab.id)
  }
  return {
    deviceKey,
    cashier: tenant.people.cashier,
    mirror: () => mirror,
    async open() {
      mirror = null
      tab = await device.openTab(load)
      // The page this call opened. tab moves on when the kiosk is opened anew, and the comparison
      // below keeps a late report of the old page from overwriting the state of the new one.
      const own = tab
      await own.run(async () => {
        own.openTillLine(own.readTerminalSession()!)
        await vi.waitFor(() => expect(own.ownLine.current()).not.toBeNull(), 10_000)
        const line = own.ownLine.current()!
        // Needs the line that was waited for above, and comes before hostMirror, so what an
        // earlier page left behind is dealt with before this one starts hosting.
        own.endLeftOver(line)
        const identity = {
          deviceKey,
          deviceType: 'kiosk',
          label: '',
          tenantId: null,
          branchId: null,
        } as const
        own.hostMirror(line, identity, (shown) => {
          if (own === tab) mirror = shown
        })
      })
    },
    close() {
      tab.kill()
      // A killed page can't be counted on to stop its recorder, so its entry is removed here.
      recorded.delete(tab.id)
      hangUp()
    },
    async cut(ms: number) {
      // Offline is set before the sockets drop, so a page that looks when its line closes finds no
      // network. On the way back the flag is likewise set before the event.
      device.onLine = false
      hangUp()
      await sleep(ms)
      device.onLine = true
      device.tell('online')
    },
  }
}

type Kiosk = Awaited<ReturnType<typeof newKiosk>>

const sleep = (ms: number) => new Promise((done) => setTimeout(done, ms))

/**
 * Gives the channel once presence is tracked, or null if the server refuses. A later SUBSCRIBED,
 * after a reconnect, tracks again, though the promise has long settled.
 */
async function join(client: Client, topic: string, hear?: (event: string, payload: unknown) => void) {
  const channel = client.channel(topic, { config: sessionChannelConfig('agent') })
  channel.on('broadcast', { event: '*' }, ({ event, payload }) => hear?.(event, payload))
  return new Promise<RealtimeChannel | null>((done) => {
    channel.subscribe((status) => {
      if (status === 'SUBSCRIBED') void channel.track({}).then(() => done(channel))
      if (status === 'CHANNEL_ERROR') done(null)
    })
  })
}

/** One session, as the console has it. Returns how many taps the kiosk has taken. */
async function help(agent: Person, kiosk: Kiosk, random: Random): Promise<number> {
  const client = await clientFor(backend, agent)
  const { data } = await client
    .from('support_screen_sessions')
    .insert({
      device_key: kiosk.deviceKey,
      agent_user_id: agent.id,
      mode: 'mirror',
      remote_control_enabled: true,
    })
    .select('id')
    .single()
  const sessionId = data!.id
  let applied = 0
  // Joined before the kiosk is asked, so that no acknowledgement can come before somebody listens.
  const channel = await join(client, mirrorChannel(sessionId), (event, payload) => {
    if (event === 'input_ack' && (payload as RemoteInputAck).applied) applied += 1
  })
  // The filter on status leaves a session alone that has already ended. Such a query is sent only
  // when awaited or given a then, which is why the watcher's call below has an empty one.
  const end = () =>
    client
      .from('support_screen_sessions')
      .update({ status: 'ended', ended_at: new Date().toISOString() })
      .eq('id', sessionId)
      .in('status', ['requested', 'active'])
  const stopWatching = watchOtherSide(
    'agent',
    () => channel,
    () => void end().then(),
  )
  const request = await join(client, mirrorRequestChannel(kiosk.deviceKey))
  const payload = { sessionId, agentName: '', remoteControl: true }
  await request?.send({ type: 'broadcast', event: 'request', payload })

  // The cashier of the kiosk's own shop is the nearest outsider, and still has to be refused while
  // the session exists.
  const stranger = await clientFor(backend, kiosk.cashier)
  expect(await join(stranger, mirrorChannel(sessionId)), 'a cashier gets in').toBeNull()
  await stranger.removeAllChannels()

  // From no tap to four, each after a pause of less than half a second.
  for (let step = random.upTo(5); step > 0; step--) {
    await sleep(random.upTo(500))
    const input = { kind: 'click', selector: '#tile', ts: Date.now() }
    await channel?.send({ type: 'broadcast', event: 'input', payload: input })
  }
  // Gives the last acknowledgement time to arrive. Once the line is cut, a tap could be counted by
  // the tile and not here, and the totals would differ.
  await sleep(300)
  // The laptop stands twice, so two sessions in five end without a word from the agent, and the
  // row is not ended here.
  const trouble = random.pick(['none', 'cut', 'reload', 'laptop', 'laptop'])
  if (trouble === 'cut') await kiosk.cut(random.upTo(3000))
  if (trouble === 'reload') {
    kiosk.close()
    await kiosk.open()
  }
  // Whoever shuts a laptop says no goodbye.
  if (trouble !== 'laptop') {
    await channel?.send({ type: 'broadcast', event: 'bye', payload: {} })
    await end()
  }
  // Stopped before the channels go, so that the agent's watcher does not end the session of a shut
  // laptop after all.
  stopWatching()
  await client.removeAllChannels()
  return applied
}

it.each(SEEDS)(
  'no kiosk streams to nobody, whoever has gone (seed %i)',
  async (seed) => {
    const random = randomFrom(seed)
    taps = 0
    const kiosks: Kiosk[] = []
    for (let at = 0; at < KIOSKS; at++) kiosks.push(await newKiosk())
    // Of the agents, whose line holds.
    newDevice(backend)
    // Before the kiosks open, as only sockets made from here on are filed and can be cut.
    listenToLines()
    for (const kiosk of kiosks) await kiosk.open()
    const work = Array.from({ length: AGENTS }, async (_, at) => {
      // Runs before the first await, so the agents fork in the order of their index and a seed
      // gives each the same draws.
      const own = fork(random)
      const agent = await newPerson(backend, 'global_admin')
      let applied = 0
      // A kiosk that is loaded anew belongs to one agent at a time.
      const mine = kiosks.filter((_, kiosk) => kiosk % AGENTS === at)
      for (let session = 0; session < SESSIONS; session++) applied += await help(agent, own.pick(mine), own)
      return applied
    })
    const applied = (await Promise.all(work)).reduce((sum, count) => sum + count, 0)
    // Without this, a run in which no tap arrived would pass the next comparison with 0 on both
    // sides.
    expect(applied).toBeGreaterThan(0)
    expect(taps).toBe(applied)
    // Asked again and again until all three hold at once, since a kiosk needs time to notice that
    // its agent has gone.
    await vi.waitFor(async () => {
      expect(kiosks.map(({ mirror }) => mirror())).toEqual(kiosks.map(() => null))
      expect([...recorded]).toEqual([])
      const { rows } = await backend.context.db.query(
        `select status, decline_reason from support_screen_sessions where status = 'active'`,
      )
      expect(rows).toEqual([])
    }, ALL_OVER_WITHIN_MS)
    // Only after the checks: close removes the page from recorded and would hide a recorder that
    // still runs.
    for (const kiosk of kiosks) kiosk.close()
    process.stdout.write(`Remote support ${seed}: ${applied} taps\n`)
  },
  10 * 60_000,
)
