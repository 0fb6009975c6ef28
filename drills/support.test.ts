/*
 * Lets agents open mirror sessions on kiosks, press tiles there and run into trouble, all against
 * one test backend. Recorder, player and document are fakes, while the session code between them
 * is the application's own: a press on an agent's stage travels to the kiosk, where the clicked
 * tile notes its selector in a shared list. Sockets and recordings are filed by page, so that one
 * page can be cut off or killed without touching the others. The socket class must be replaced
 * before the first page opens, or its lines could not be cut.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import { mirrorChannel } from '@/core/support/remoteSupport'
import type { MirrorState } from '@/platform-admin/remote-support/mirror'
import type { OnlineDevice } from '@/platform-admin/remote-support/onlineDevices'
import type { RunningMirror } from '@/terminal/remote-support/hostMirror'
import { signInTerminal } from '@/testing/device'
import {
  type Backend,
  clientFor,
  newPerson,
  newTenant,
  startTestBackend,
  trustDevice,
} from '../backend/testing'
import { isDead, newDevice, type Tab, tabId } from './device'
import { fork, type Random, randomFrom } from './random'
import { hushApplication, isLong, MOST_MS, seedsToPlay } from './settings'

/*
 * Agents help at kiosks while lines break, pages are loaded anew and laptops are shut. In the end no kiosk streams to nobody,
 * every session that began has ended, and the log tells of each press and of what the kiosk said to it.
 */
const SEEDS = seedsToPlay(1)
const KIOSKS = isLong ? 20 : 5
/**
 * Kiosks are dealt out by remainder, so there must be at least as many as agents, or one of them
 * would have none to pick from.
 */
const AGENTS = 3
const SESSIONS = isLong ? 15 : 4
/** Half a minute, and what a line takes to come back. */
const ALL_OVER_WITHIN_MS = 60_000
const DONE_WITHIN_MS = 20_000

let backend: Backend
/** Of each open page. */
const sockets = new Map<number, WebSocket[]>()
/** Pages that are being recorded. */
const recorded = new Set<number>()
/** What was tapped, once for each tap. */
const taps: string[] = []

vi.mock('@/core/support/pageRecorder', () => ({
  // Two events come at once and then one every 200 ms, so a stream that nobody stops stays
  // visible: its page remains in the set until the returned function runs.
  record({ emit }: { emit: (event: object) => void }) {
    const page = tabId()
    recorded.add(page)
    for (const type of [4, 2]) emit({ type })
    // A killed page no longer calls its stop function, so the timer looks for itself whether its
    // page is gone.
    const timer = setInterval(() => (isDead() ? clearInterval(timer) : emit({ type: 3 })), 200)
    return () => {
      recorded.delete(page)
      clearInterval(timer)
    }
  },
}))

/**
 * Stands in for an element on the kiosk. Whatever selector closest is asked for, only the door
 * finds itself, which makes it the one tile whose presses are to be blocked.
 */
class Tile {
  constructor(private readonly selector: string) {}
  closest = () => (this.selector === '#door' ? this : null)
  click() {
    taps.push(this.selector)
  }
}

/** Where an agent sees the copy of a page. He can press there once it is shown. */
interface Stage {
  press?: (id: string) => void
}

vi.mock('@/platform-admin/remote-support/mirrorPlayer', () => ({
  // Calls onPage with a page that can do no more than take a click listener. That listener becomes
  // stage.press, so before this point an agent has nothing to press.
  async playMirror(stage: Stage, _: number, onPage: (page: object) => void) {
    onPage({
      addEventListener(type: string, listener: (event: object) => void) {
        if (type !== 'click') return
        stage.press = (id) => {
          // The target finds itself under any selector, so code that checks whether an id leads
          // back to the pressed element gets a yes.
          const target: object = {
            id,
            getAttribute: () => null,
            ownerDocument: { querySelector: () => target },
          }
          listener({ isTrusted: true, preventDefault() {}, target })
        }
      },
    })
    return { add() {}, setInteractive() {}, close() {} }
  },
}))

beforeAll(async () => {
  backend = await startTestBackend()
  hushApplication()
  // It would write a style sheet if it found a page.
  await import('sonner')
  vi.stubGlobal('HTMLElement', Tile)
  vi.stubGlobal(
    'MutationObserver',
    class {
      observe() {}
      disconnect() {}
    },
  )
  // Each selector that starts with # gives a new tile, any other gives null. A press on the id
  // tile-7 therefore ends up in taps as #tile-7.
  vi.stubGlobal('document', {
    addEventListener() {},
    querySelector: (selector: string) => (selector.startsWith('#') ? new Tile(selector) : null),
  })
  // Leaves ids as they are, so that a tap reads exactly like the text that help filters by.
  vi.stubGlobal('CSS', { escape: String })
})
afterAll(() => backend.close())

const load = async () => ({
  ...(await import('@/core/support/ownLine')),
  ...(await import('@/terminal/remote-support/hostMirror')),
  ...(await import('@/terminal/remote-support/supportSession')),
  ...(await import('@/terminal/session/tillLine')),
  ...(await import('@/device/terminalSession')),
})

/** Lines of pages, which can be cut one by one. */
function listenToLines(): void {
  vi.stubGlobal(
    'WebSocket',
    class extends WebSocket {
      constructor(address: string, protocols?: string[]) {
        // The library goes on dialling when its page has gone.
        super(isDead() ? 'ws://127.0.0.1:1' : address, protocols)
        // Files the socket under the page whose code is running now. Sockets dialled after a cut
        // join the same page's list.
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
  // Drops the sockets without a closing handshake, as a broken line would. Needs an opened page,
  // since tab is unset before that.
  const hangUp = () => {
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
      // A later open replaces tab while callbacks of this page may still arrive, so each page
      // holds on to itself.
      const own = tab
      await own.run(async () => {
        own.openTillLine(own.readTerminalSession()!)
        await vi.waitFor(() => expect(own.ownLine.current()).not.toBeNull(), 10_000)
        const line = own.ownLine.current()!
        // Awaited before hosting starts, so that clearing up after the page before cannot touch a
        // session this one has begun.
        await own.endLeftOver(line)
        const identity = {
          deviceKey,
          deviceType: 'kiosk',
          label: '',
          tenantId: null,
          branchId: null,
        } as const
        own.hostMirror(line, identity, (shown) => {
          // A late report of a page that has been replaced must not overwrite what the new page
          // shows.
          if (own === tab) mirror = shown
        })
      })
    },
    close() {
      tab.kill()
      // The recorder's stop function does not run on a killed page, so its entry is removed by
      // hand. Otherwise a reload would look like a stream to nobody.
      recorded.delete(tab.id)
      hangUp()
    },
    async cut(ms: number) {
      // Set before the sockets fall, so that code which asks on losing its line finds the device
      // offline. The event after the pause tells the page that it may dial again.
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

const loadConsole = async () => ({
  ...(await import('@/platform-admin/remote-support/mirror')),
  ...(await import('@/platform-admin/remote-support/supportSessions')),
})

async function newAgent() {
  const person = await newPerson(backend, 'global_admin')
  const device = newDevice(backend)
  let tab: Tab & Awaited<ReturnType<typeof loadConsole>>
  const hangUp = () => {
    for (const socket of sockets.get(tab.id) ?? []) socket.terminate()
    sockets.delete(tab.id)
  }

  async function open(): Promise<void> {
    // The session comes from a client signed in outside the page and is planted in the page's own
    // client, so a laptop opened anew is signed in at once.
    const { data } = await (await clientFor(backend, person)).auth.getSession()
    tab = await device.openTab(loadConsole)
    await tab.run(() => tab.client.backendClient.auth.setSession(data.session!))
  }

  /** One session. Returns what the console has counted. */
  async function help(kiosk: Kiosk, random: Random): Promise<MirrorState> {
    const stage: Stage = {}
    let state: MirrorState = { isLive: false, events: 0, sent: 0, blocked: 0 }
    // The session stays with the page that began it, even after a shut laptop has put another one
    // into tab.
    const own = tab
    const asked = { deviceKey: kiosk.deviceKey } as OnlineDevice
    const session = await own.run(() =>
      own.openSession(asked, { id: person.id, name: person.fullName }, { remoteControl: true }),
    )
    let isOver = false
    const mirror = await own.run(async () =>
      own.watchMirror(session, stage as HTMLElement, {
        onChange: (changed) => {
          state = changed
        },
        onEnd: () => close(),
      }),
    )
    // Runs when the mirror ends by itself and again at the end of help. The flag keeps a mirror
    // from being closed twice.
    function close(): void {
      if (!isOver) mirror.close()
      isOver = true
    }
    mirror.control(true)

    // The cashier belongs to the kiosk's own tenant and asks while the session is open, so a
    // refusal cannot come from a foreign tenant or a finished session.
    const stranger = await clientFor(backend, kiosk.cashier)
    expect(await isLetIn(stranger, mirrorChannel(session.id)), 'a cashier gets in').toBe(false)
    await stranger.removeAllChannels()

    // Blocked presses count as sent too: four presses with one on the door give sent 4, blocked 1
    // and three taps.
    const pressed = { sent: 0, blocked: 0 }
    // Carries the session's id, because all agents share one list of taps.
    const tile = `tile-${session.id}`
    for (let step = random.upTo(6); step > 0; step--) {
      await sleep(random.upTo(500))
      const isDoor = random.chance(0.3)
      if (!stage.press) continue
      pressed.sent += 1
      if (isDoor) pressed.blocked += 1
      await own.run(async () => stage.press?.(isDoor ? 'door' : tile))
    }
    // The console's count, the log and the taps must agree before any trouble starts.
    await vi.waitFor(async () => {
      expect(state).toMatchObject(pressed)
      expect(await loggedOf(session.id)).toEqual(pressed)
      // What is still under way would be lost in the trouble.
      expect(taps.filter((tapped) => tapped === `#${tile}`)).toHaveLength(pressed.sent - pressed.blocked)
    }, DONE_WITHIN_MS)
    const trouble = random.pick(['none', 'kiosk', 'agent', 'reload', 'laptop', 'laptop'])
    if (trouble === 'kiosk') await kiosk.cut(random.upTo(3000))
    if (trouble === 'agent') hangUp()
    if (trouble === 'reload') {
      kiosk.close()
      await kiosk.open()
    }
    if (trouble === 'laptop') {
      // Whoever shuts it says no goodbye.
      own.kill()
      hangUp()
      await open()
    } else await own.run(async () => close())
    return state
  }

  return { open, help }
}

async function loggedOf(sessionId: string) {
  // A press counts as blocked only if a reason was logged with it, so a missing reason shows up as
  // a wrong number.
  const { rows } = await backend.context.db.query(
    `select count(*)::int as sent, count(*) filter (where blocked and block_reason is not null)::int as blocked
     from support_remote_input_log where session_id = $1`,
    [sessionId],
  )
  return rows[0]
}

const isLetIn = (client: Awaited<ReturnType<typeof clientFor>>, topic: string) =>
  new Promise<boolean>((done) => {
    // The first status decides, as a promise settles once. An error or a timeout therefore counts
    // as not let in.
    client.channel(topic, { config: { private: true } }).subscribe((status) => done(status === 'SUBSCRIBED'))
  })

it.each(SEEDS)(
  'no kiosk streams to nobody, whoever has gone (seed %i)',
  async (seed) => {
    const random = randomFrom(seed)
    taps.length = 0
    const kiosks: Kiosk[] = []
    for (let at = 0; at < KIOSKS; at++) kiosks.push(await newKiosk())
    const agents: Awaited<ReturnType<typeof newAgent>>[] = []
    for (let at = 0; at < AGENTS; at++) agents.push(await newAgent())
    listenToLines()
    for (const screen of [...kiosks, ...agents]) await screen.open()
    const work = agents.map(async ({ help }, at) => {
      // Agents work at the same time, so draws from one common source would depend on who is
      // faster. Each fork is taken before the agent first waits, hence in a fixed order.
      const own = fork(random)
      const sessions: MirrorState[] = []
      // A kiosk that is loaded anew belongs to one agent at a time.
      const mine = kiosks.filter((_, kiosk) => kiosk % AGENTS === at)
      for (let session = 0; session < SESSIONS; session++) sessions.push(await help(own.pick(mine), own))
      return sessions
    })
    const sessions = (await Promise.all(work)).flat()
    const sumOf = (what: 'sent' | 'blocked') => sessions.reduce((sum, state) => sum + state[what], 0)
    expect(taps).not.toEqual([])
    expect(taps).toHaveLength(sumOf('sent') - sumOf('blocked'))
    await vi.waitFor(async () => {
      expect(kiosks.map(({ mirror }) => mirror())).toEqual(kiosks.map(() => null))
      expect([...recorded]).toEqual([])
      const { rows } = await backend.context.db.query(
        `select status, decline_reason from support_screen_sessions where status = 'active'`,
      )
      expect(rows).toEqual([])
    }, ALL_OVER_WITHIN_MS)
    // Only after the checks, since closing removes a page from the recorded set and would hide a
    // stream that went on.
    for (const kiosk of kiosks) kiosk.close()
    process.stdout.write(`Remote support ${seed}: ${taps.length} taps\n`)
  },
  MOST_MS,
)
