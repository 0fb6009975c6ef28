import { vi } from 'vitest'
import { WebSocket } from 'ws'
import type { Clock } from './clock'

/*
 * Gives pages the time of a clock: their timers ring by it, and it stands still while something works for them. Whatever
 * runs outside of pages, such as the backend, keeps its own timers.
 */

interface Page {
  isDead: boolean
}

const real = { setTimeout, setInterval, clearTimeout, clearInterval }
const realNow = performance.now.bind(performance)
const realLimit = AbortSignal.timeout.bind(AbortSignal)
const CRYPTO_WORK = ['digest', 'importKey', 'deriveBits', 'sign', 'verify'] as const
const realCrypto = CRYPTO_WORK.map((name) => crypto.subtle[name] as (...args: unknown[]) => Promise<unknown>)

/** A timer of a page, as Node's would be. */
class PageTimer {
  constructor(readonly stop: () => void) {}
  ref = () => this
  unref = () => this
  hasRef = () => true
}

export function keepTimeOfPages(clock: Clock, pageAtWork: () => Page | undefined): void {
  keepTimers(clock, pageAtWork)
  performance.now = () => (pageAtWork() ? clock.now() : realNow())
  AbortSignal.timeout = (ms) => {
    if (!pageAtWork()) return realLimit(ms)
    const limit = new AbortController()
    clock.ringAfter(ms, () => limit.abort(new DOMException('The operation timed out.', 'TimeoutError')))
    return limit.signal
  }
  waitForCrypto(clock)
  vi.stubGlobal('WebSocket', watchedSocket(clock))
}

function keepTimers(clock: Clock, pageAtWork: () => Page | undefined) {
  function ring(run: () => void, ms: number, repeats: boolean): PageTimer {
    const page = pageAtWork()
    let stop = () => {}
    const set = () => {
      stop = clock.ringAfter(ms, () => {
        if (page?.isDead) return
        if (repeats) set()
        run()
      })
    }
    set()
    return new PageTimer(() => stop())
  }
  const start =
    (realStart: typeof setTimeout, repeats: boolean) =>
    (run: (...args: unknown[]) => void, ms = 0, ...args: unknown[]) =>
      pageAtWork() ? ring(() => run(...args), ms, repeats) : realStart(run, ms, ...args)
  const stop = (realStop: typeof clearTimeout) => (timer: unknown) =>
    timer instanceof PageTimer ? timer.stop() : realStop(timer as number)
  vi.stubGlobal('setTimeout', start(real.setTimeout, false))
  vi.stubGlobal('setInterval', start(real.setInterval as typeof setTimeout, true))
  vi.stubGlobal('clearTimeout', stop(real.clearTimeout))
  vi.stubGlobal('clearInterval', stop(real.clearInterval))
}

function waitForCrypto(clock: Clock) {
  for (const [at, name] of CRYPTO_WORK.entries()) {
    const watched = (how: { iterations?: number }, ...args: unknown[]) =>
      // The codes of staff are slow to derive on purpose, for devices and backend alike.
      clock.during(
        realCrypto[at]!.call(crypto.subtle, how.iterations ? { ...how, iterations: 1 } : how, ...args),
      )
    Object.defineProperty(crypto.subtle, name, { value: watched, configurable: true })
  }
}

/** Time passes when the other side has said all that it had to say, or has hung up. */
const watchedSocket = (clock: Clock) =>
  class extends WebSocket {
    constructor(address: string | URL, protocols?: string | string[]) {
      super(address, protocols)
      this.waitFor('open')
    }

    override send(data: never) {
      super.send(data)
      // Whoever is silent still answers this, after all else.
      this.ping()
      this.waitFor('pong')
    }

    private waitFor(sign: 'open' | 'pong') {
      const heard = new Promise<void>((resolve) => {
        for (const event of [sign, 'close', 'error']) this.once(event, () => resolve())
      })
      void clock.during(heard)
    }
  }
