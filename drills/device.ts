import { AsyncLocalStorage } from 'node:async_hooks'
import 'fake-indexeddb/auto'
import { IDBFactory } from 'fake-indexeddb'
import { vi } from 'vitest'
import { WebSocket } from 'ws'
import type { Backend } from '../backend/testing'

/*
 * A till in plain Node: the application's own modules on a store, a network line and a clock that a drill can break.
 * One device at a time. Its tabs are separate copies of the modules that share everything else, as windows do.
 */

/** What becomes of a request. */
export type Fate =
  | 'answered'
  /** Never leaves the device. */
  | 'cut'
  /** Reaches the backend, and the answer is lost. */
  | 'unheard'
  /** Given up on by the device, and lands a moment later, when the next attempt may be under way. */
  | 'late'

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
  /** The window closes or the power fails: nothing of the tab goes on, and its locks are free. */
  kill: () => void
}

interface TabState {
  device: Device
  isDead: boolean
  die: Promise<void>
}

const within = new AsyncLocalStorage<TabState>()
const never = new Promise<never>(() => {})

const RealDate = Date
const realFetch = globalThis.fetch

/** The backend runs in the same process, and keeps the right time. */
class DeviceDate extends RealDate {
  constructor(...args: unknown[]) {
    super(...((args.length > 0 ? args : [DeviceDate.now()]) as [number]))
  }

  static override now(): number {
    return RealDate.now() + (within.getStore()?.device.clockOffsetMs ?? 0)
  }
}

export function newDevice(backend: Backend, { hasLocks = true } = {}): Device {
  const late = new Set<Promise<unknown>>()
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
  }

  breakStoreAtWill(device)
  const storage = newStorage()
  const events = new EventTarget()
  vi.stubGlobal('Date', DeviceDate)
  vi.stubGlobal('WebSocket', WebSocket)
  vi.stubGlobal('indexedDB', new IDBFactory())
  vi.stubGlobal('localStorage', storage)
  vi.stubGlobal('navigator', {
    get onLine() {
      return device.onLine
    },
    locks: hasLocks ? newLocks() : undefined,
  })
  vi.stubGlobal('fetch', async (input: RequestInfo | URL, init?: RequestInit) => {
    const tab = within.getStore()
    device.onStep()
    if (tab?.isDead) return never
    const url = String(input instanceof Request ? input.url : input)
    // Drills need no internet.
    const fate =
      device.onLine && url.startsWith(backend.url) ? device.line({ at: device.requests++, url }) : 'cut'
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
    if (fate === 'unheard') throw new TypeError('fetch failed')
    return response
  })
  vi.stubGlobal('window', {
    location: { origin: backend.url, href: `${backend.url}/`, pathname: '/', protocol: 'http:', hash: '' },
    localStorage: storage,
    addEventListener: events.addEventListener.bind(events),
    removeEventListener: events.removeEventListener.bind(events),
    dispatchEvent: events.dispatchEvent.bind(events),
    get fetch() {
      return globalThis.fetch
    },
    set fetch(_) {
      // The connectivity tracker listens in; the drill's line stays outermost.
    },
  })
  return device
}

/** Whether the caller runs in a tab that has ended. Timers of such tabs still go off. */
export const isDead = () => within.getStore()?.isDead

function newStorage(): Storage {
  const stored = new Map<string, string>()
  return {
    get length() {
      return stored.size
    },
    key: (at) => [...stored.keys()][at] ?? null,
    getItem: (key) => stored.get(key) ?? null,
    setItem: (key, value) => void (isDead() || stored.set(key, String(value))),
    removeItem: (key) => void (isDead() || stored.delete(key)),
    clear: () => stored.clear(),
  }
}

type Work = (lock: { name: string } | null) => Promise<unknown>

const { transaction } = IDBDatabase.prototype
const { put } = IDBObjectStore.prototype

function breakStoreAtWill(device: Device) {
  IDBDatabase.prototype.transaction = function (...args) {
    if (isDead()) throw new DOMException('The window is gone', 'AbortError')
    if (device.store === 'broken') throw new DOMException('The database is damaged', 'UnknownError')
    return transaction.apply(this, args)
  }
  IDBObjectStore.prototype.put = function (...args) {
    device.onStep()
    if (isDead()) throw new DOMException('The window is gone', 'AbortError')
    if (device.store === 'full') throw new DOMException('The disk is full', 'QuotaExceededError')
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
  return { ...modules, run: (work) => within.run(state, work), kill }
}
