import { AsyncLocalStorage } from 'node:async_hooks'
import { setMaxListeners } from 'node:events'
import 'fake-indexeddb/auto'
import { IDBFactory } from 'fake-indexeddb'
import { afterEach, expect, vi } from 'vitest'
import { WebSocket } from 'ws'
import * as serverFunctions from '../backend/functions/runtime/define'
import type { Backend } from '../backend/testing'
import type { Clock } from './clock'
import { keepTimeOfPages } from './pageTime'

/*
 * Tills in plain Node: the application's own modules on a store, a network line and a clock that a drill can break.
 * The tabs of a device are separate copies of the modules that share everything else, as windows do. What runs in no
 * tab meets the device that was made last.
 */

// Opening a tab loads all modules anew, the backend's functions too, and it must know their refusals as such.
vi.doMock('../backend/functions/runtime/define', () => serverFunctions)

/** What becomes of a request. */
export type Fate =
  | 'answered'
  /** Never leaves the device. */
  | 'cut'
  /** Reaches the backend, and the answer is lost. */
  | 'unheard'
  /** Given up on by the device, and lands a moment later, when the next attempt may be under way. */
  | 'late'
  /** Lost on the way, and nobody says so: the device has to stop waiting by itself. Needs a `Clock`. */
  | 'hanging'

export interface Device {
  hasLocks: boolean
  /** Decides over each request. */
  line: (request: { at: number; url: string }) => Fate
  /** How many requests have been made. */
  requests: number
  onLine: boolean
  /** By how much the device's clock is wrong. */
  clockOffsetMs: number
  /** A full store still reads and deletes; a broken one does nothing. */
  store: 'works' | 'full' | 'broken'
  /** Called before each request and each record that is written: the moments between which the power can fail. */
  onStep: () => void
  /** Loads more of the application into the tab when it is told to. */
  openTab: <More = object>(load?: () => Promise<More>) => Promise<Tab & More>
  /** Waits until requests that were given up on have landed. */
  settle: () => Promise<void>
  /** Browsers write local storage down late: after a power cut it is as it was then. */
  forgetSince: (time: number) => void
  /** An event of the window, such as "online". */
  tell: (event: string) => void
}

/** What pages of a device find in their window. */
interface Surroundings {
  storage: Storage
  stores: IDBFactory
  locks: ReturnType<typeof newLocks> | undefined
  window: PageEvents
  document: PageEvents
  fetch: typeof fetch
}

type Modules = {
  queue: typeof import('@/terminal/queue/offlineQueue')
  drain: typeof import('@/terminal/queue/drainAll')
  store: typeof import('@/core/offline/offlineStorage')
  client: typeof import('@/core/backendClient')
}

export interface Tab extends Modules {
  /** Runs something as this tab, by the device's clock. */
  run: <Result>(work: () => Promise<Result>) => Promise<Result>
  id: number
  /** The window closes or the power fails: nothing of the tab goes on, and its locks are free. */
  kill: () => void
  gone: Promise<void>
}

let tabs = 0

/** Of the tab that is at work; 0 outside of all. */
export const tabId = () => within.getStore()?.id ?? 0

interface TabState {
  id: number
  device: Device
  isDead: boolean
  die: Promise<void>
}

const within = new AsyncLocalStorage<TabState>()
const never = new Promise<never>(() => {})

const RealDate = Date
const { fetch: realFetch, setTimeout: realTimeout } = globalThis

let sharedClock: Clock | undefined
let latest: Device
const surroundings = new WeakMap<Device, Surroundings>()
const here = () => surroundings.get(within.getStore()?.device ?? latest)!

/** The backend runs in the same process, and keeps the right time. */
class DeviceDate extends RealDate {
  constructor(...args: unknown[]) {
    super(...((args.length > 0 ? args : [DeviceDate.now()]) as [number]))
  }

  static override now(): number {
    return (sharedClock ?? RealDate).now() + (within.getStore()?.device.clockOffsetMs ?? 0)
  }
}

interface DeviceOptions {
  hasLocks?: boolean
  /** Shared by all devices of a drill and their backend. Without it time passes by itself. */
  clock?: Clock
}

export function newDevice(backend: Backend, { hasLocks = true, clock }: DeviceOptions = {}): Device {
  const late = new Set<Promise<unknown>>()
  const { forgetSince, ...storage } = newStorage()
  const device: Device = {
    hasLocks,
    line: () => 'answered',
    requests: 0,
    onLine: true,
    clockOffsetMs: 0,
    store: 'works',
    onStep: () => {},
    openTab: (load) => openTab(device, load),
    async settle() {
      await Promise.all(late)
    },
    forgetSince,
    tell: (event) => surroundings.get(device)!.window.dispatchEvent(new Event(event)),
  }
  surroundings.set(device, {
    storage: storage.storage,
    stores: new IDBFactory(),
    locks: hasLocks ? newLocks() : undefined,
    window: new PageEvents(),
    document: new PageEvents(),
    fetch: clock ? slowFetch(backend, device, clock) : quickFetch(backend, device, late),
  })
  latest = device
  sharedClock = clock
  surround(backend)
  if (clock) {
    keepTimeOfPages(clock, () => within.getStore())
    showTills()
  }
  return device
}

const urlOf = (input: RequestInfo | URL) => String(input instanceof Request ? input.url : input)

/** Drills need no internet. */
const fateOf = (backend: Backend, device: Device, url: string): Fate =>
  device.onLine && url.startsWith(backend.url) ? device.line({ at: device.requests++, url }) : 'cut'

/** Printers stand in the shop, whatever its line does. */
const isPrinter = (url: string) => url.includes('/cgi-bin/epos/')

/** By the real clock. Any printer that is going to answer has done so by then. */
const PRINTER_ANSWERS_MS = 100

const serverErrors: string[] = []
// Tills take these for a bad moment and try again: a refusal that came so would go unnoticed.
afterEach(() => expect(serverErrors.splice(0), 'errors of the backend itself').toEqual([]))

function heard(fate: Fate, response: Response, init?: RequestInit): Response {
  if (fate === 'unheard') throw new TypeError('fetch failed')
  if (response.status >= 500) serverErrors.push(`${response.status} for ${init?.body}`)
  return response
}

const quickFetch =
  (backend: Backend, device: Device, late: Set<Promise<unknown>>): typeof fetch =>
  async (input, init) => {
    const tab = within.getStore()
    device.onStep()
    if (tab?.isDead) return never
    if (isPrinter(urlOf(input))) return within.exit(() => realFetch(input, init))
    const fate = fateOf(backend, device, urlOf(input))
    if (fate === 'cut') throw new TypeError('fetch failed')
    // The time limits of the device would end a request that a drill has already given up on.
    const sending = within.exit(() =>
      realFetch(input, { ...init, signal: fate === 'answered' ? init?.signal : null }),
    )
    if (fate === 'late') {
      late.add(sending.catch(() => {}))
      throw new DOMException('The operation timed out.', 'TimeoutError')
    }
    const response = await sending
    if (tab?.isDead) return never
    return heard(fate, response, init)
  }

const LATENCY_MS = 40
const LATE_MS = 8000

/** The same on a line where everything takes its time, and where some requests are never spoken of again. */
const slowFetch =
  (backend: Backend, device: Device, clock: Clock): typeof fetch =>
  (input, init) =>
    new Promise((resolve, reject) => {
      const tab = within.getStore()
      const { signal } = init ?? {}
      if (signal?.aborted) return reject(signal.reason)
      signal?.addEventListener('abort', () => reject(signal.reason))
      device.onStep()
      const fail = () => reject(new TypeError('fetch failed'))
      if (isPrinter(urlOf(input))) {
        if (tab?.isDead) return
        const answer = within.exit(() => answerOf(input, init))
        // One that stays silent doesn't stop the clock.
        const pause = new Promise((go) => void realTimeout(go, PRINTER_ANSWERS_MS))
        void clock.during(Promise.race([answer.catch(() => {}), pause]))
        answer.then((response) => tab?.isDead || resolve(response), fail)
        return
      }
      const fate = fateOf(backend, device, urlOf(input))
      if (fate === 'hanging' || tab?.isDead) return
      clock.ringAfter(fate === 'late' ? LATE_MS : LATENCY_MS, async () => {
        if (fate === 'cut') return fail()
        try {
          const response = await clock.during(within.exit(() => answerOf(input, init)))
          if (tab?.isDead) return
          resolve(heard(fate, response, init))
        } catch {
          fail()
        }
      })
    })

/** With its whole text, so that nothing of it is still on the way when time goes on. */
async function answerOf(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
  const response = await realFetch(input, { ...init, signal: null })
  const body = await response.arrayBuffer()
  // Some answers must have none.
  return new Response(body.byteLength > 0 ? body : null, response)
}

/** The embedded database looks for it, and would take itself to be in a browser. */
const onlyInPages = (name: string, value: object) =>
  Object.defineProperty(globalThis, name, {
    configurable: true,
    get: () => (within.getStore() ? value : undefined),
  })

/** Gives each page the surroundings of its own device. */
function surround(backend: Backend) {
  breakStoresAtWill()
  const own = <Name extends keyof Surroundings>(name: Name) =>
    new Proxy({} as Surroundings[Name] & object, {
      get(_, field) {
        const target = here()[name] as object
        const value = Reflect.get(target, field)
        return typeof value === 'function' ? value.bind(target) : value
      },
    })
  const storage = own('storage')
  vi.stubGlobal('Date', DeviceDate)
  // Node's reaches all devices at once.
  vi.stubGlobal('BroadcastChannel', undefined)
  vi.stubGlobal('WebSocket', WebSocket)
  vi.stubGlobal('indexedDB', own('stores'))
  vi.stubGlobal('localStorage', storage)
  // No drill leads from page to page within a tab.
  vi.stubGlobal('sessionStorage', newStorage().storage)
  vi.stubGlobal('navigator', {
    get onLine() {
      return (within.getStore()?.device ?? latest).onLine
    },
    get locks() {
      return here().locks
    },
  })
  vi.stubGlobal('fetch', (input: RequestInfo | URL, init?: RequestInit) => here().fetch(input, init))
  const location = {
    origin: backend.url,
    href: `${backend.url}/`,
    hostname: '127.0.0.1',
    pathname: '/',
    protocol: 'http:',
    hash: '',
  }
  onlyInPages('location', location)
  onlyInPages('window', {
    location,
    localStorage: storage,
    ...eventsOf('window'),
    get fetch() {
      return globalThis.fetch
    },
    set fetch(_) {
      // The connectivity tracker listens in; the drill's line stays outermost.
    },
  })
}

/** For tills that are open while time passes: they listen to more than their window. */
const showTills = () =>
  onlyInPages('document', {
    // A till that has the whole screen asks for nothing.
    fullscreenElement: {},
    documentElement: {},
    visibilityState: 'visible',
    ...eventsOf('document'),
  })

/** Each listener hears as the page that it belongs to, and none whose page has gone. */
class PageEvents extends EventTarget {
  private readonly bound = new WeakMap<object, EventListener>()

  constructor() {
    super()
    // Those of pages that have gone stay, and are no leak.
    setMaxListeners(0, this)
  }

  override addEventListener(type: string, listener: EventListener, options?: AddEventListenerOptions) {
    const tab = within.getStore()
    const bound =
      this.bound.get(listener) ??
      AsyncLocalStorage.bind((event: Event) => {
        if (!tab?.isDead) listener(event)
      })
    this.bound.set(listener, bound)
    super.addEventListener(type, bound, options)
  }

  override removeEventListener(type: string, listener: EventListener, options?: EventListenerOptions) {
    super.removeEventListener(type, this.bound.get(listener) ?? listener, options)
  }
}

const eventsOf = (target: 'window' | 'document') => ({
  addEventListener: (...call: Parameters<PageEvents['addEventListener']>) =>
    here()[target].addEventListener(...call),
  removeEventListener: (...call: Parameters<PageEvents['removeEventListener']>) =>
    here()[target].removeEventListener(...call),
  dispatchEvent: (event: Event) => here()[target].dispatchEvent(event),
})

/** Whether the caller runs in a tab that has ended. Timers of such tabs still go off. */
export const isDead = () => within.getStore()?.isDead

function newStorage() {
  const stored = new Map<string, string>()
  const changes: { at: number; key: string; before: string | undefined }[] = []
  const change = (key: string, value?: string) => {
    if (isDead()) return
    // Whoever cuts the power doesn't look at the clock of the device.
    changes.push({ at: (sharedClock ?? RealDate).now(), key, before: stored.get(key) })
    if (value === undefined) stored.delete(key)
    else stored.set(key, value)
  }
  const storage: Storage = {
    get length() {
      return stored.size
    },
    key: (at) => [...stored.keys()][at] ?? null,
    getItem: (key) => stored.get(key) ?? null,
    setItem: (key, value) => change(key, String(value)),
    removeItem: (key) => change(key),
    clear: () => {
      for (const key of [...stored.keys()]) change(key)
    },
  }
  return {
    storage,
    forgetSince(time: number) {
      while (changes.length > 0 && changes.at(-1)!.at >= time) {
        const { key, before } = changes.pop()!
        if (before === undefined) stored.delete(key)
        else stored.set(key, before)
      }
    },
  }
}

type Work = (lock: { name: string } | null) => Promise<unknown>

const { transaction } = IDBDatabase.prototype
const { put } = IDBObjectStore.prototype
const { open } = IDBFactory.prototype

const deviceHere = () => within.getStore()?.device ?? latest

function checkedTransaction(this: IDBDatabase, ...args: Parameters<typeof transaction>) {
  if (isDead()) throw new DOMException('The window is gone', 'AbortError')
  if (deviceHere().store === 'broken') throw new DOMException('The database is damaged', 'UnknownError')
  const begun = transaction.apply(this, args)
  void sharedClock?.during(ended(begun, 'complete', 'abort', 'error'))
  return begun
}

const ended = (work: EventTarget, ...events: string[]) =>
  new Promise<void>((resolve) => {
    for (const event of events) work.addEventListener(event, () => resolve())
  })

function breakStoresAtWill() {
  IDBDatabase.prototype.transaction = checkedTransaction
  IDBFactory.prototype.open = function (...args) {
    const request = open.apply(this, args)
    void sharedClock?.during(ended(request, 'success', 'error', 'blocked'))
    return request
  }
  IDBObjectStore.prototype.put = function (...args) {
    deviceHere().onStep()
    if (isDead()) throw new DOMException('The window is gone', 'AbortError')
    if (deviceHere().store === 'full') throw new DOMException('The disk is full', 'QuotaExceededError')
    return put.apply(this, args)
  }
}

/** As browsers have them: one holder of each name at a time, and a holder that dies lets go. */
function newLocks() {
  const last = new Map<string, Promise<unknown>>()
  return {
    request(name: string, ...rest: [Work] | [{ ifAvailable?: boolean }, Work]): Promise<unknown> {
      const work = rest.at(-1) as Work
      const holder = within.getStore()
      const before = last.get(name)
      if (before && rest.length === 2 && rest[0].ifAvailable) return work(null)
      const running = Promise.resolve(before).then(() => (holder?.isDead ? never : work({ name })))
      const released = Promise.race([running.catch(() => {}), holder?.die ?? never])
      last.set(name, released)
      void released.then(() => last.get(name) === released && last.delete(name))
      return running
    },
  }
}

async function openTab<More>(
  device: Device,
  load: () => Promise<More> = async () => ({}) as More,
): Promise<Tab & More> {
  let kill = () => {}
  const state: TabState = {
    id: ++tabs,
    device,
    isDead: false,
    die: new Promise((resolve) => {
      kill = () => {
        state.isDead = true
        resolve()
      }
    }),
  }
  vi.resetModules()
  const modules = await within.run(
    state,
    async (): Promise<Modules & More> => ({
      ...(await load()),
      client: await import('@/core/backendClient'),
      store: await import('@/core/offline/offlineStorage'),
      queue: await import('@/terminal/queue/offlineQueue'),
      drain: await import('@/terminal/queue/drainAll'),
    }),
  )
  return { ...modules, run: (work) => within.run(state, work), id: state.id, gone: state.die, kill }
}
