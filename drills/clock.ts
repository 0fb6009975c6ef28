import { AsyncLocalStorage } from 'node:async_hooks'
import { vi } from 'vitest'

const { setImmediate: afterOthers, setTimeout: realTimeout } = globalThis
const realDate = Date

/** More rounds of the event loop than any chain of the simulated database takes between two of its signs of life. */
const QUIET_ROUNDS = 12

interface Alarm {
  due: number
  ring: () => void
}

/**
 * Time that passes only while everybody waits. An evening of hours takes seconds, every time limit holds to the
 * millisecond, and a machine that stands still delays nobody in it: nothing that is really being worked on can time out.
 */
export class Clock {
  private alarms = new Set<Alarm>()
  private readonly work = new Set<Promise<unknown>>()
  private signs = 0

  constructor(private time: number) {}

  readonly now = (): number => this.time

  /** Time stands still until this has ended. */
  during<Result>(work: Promise<Result>): Promise<Result> {
    const end = () => void this.work.delete(ended)
    const ended: Promise<void> = work.then(end, end)
    this.work.add(ended)
    this.signs++
    return work
  }

  /** Rings within the context in which it was set, as timers do. Gives the way to take it back. */
  ringAfter(ms: number, ring: () => void): () => void {
    const within = AsyncLocalStorage.snapshot()
    const alarm: Alarm = { due: this.time + Math.max(0, Number(ms) || 0), ring: () => within(ring) }
    this.alarms.add(alarm)
    return () => void this.alarms.delete(alarm)
  }

  readonly sleep = (ms: number): Promise<void> => new Promise((resolve) => void this.ringAfter(ms, resolve))

  /** Lets time pass until the play is over. */
  async run<Result>(play: Promise<Result>): Promise<Result> {
    let isOver = false
    const over = () => {
      isOver = true
    }
    play.then(over, over)
    for (;;) {
      await this.quiet()
      if (isOver) return play
      const due = Math.min(...[...this.alarms].map((alarm) => alarm.due))
      if (due === Number.POSITIVE_INFINITY) throw new Error('Everybody waits for what never comes')
      this.time = Math.max(this.time, due)
      for (const alarm of [...this.alarms]) {
        // One may take back another.
        if (alarm.due <= due && this.alarms.delete(alarm)) alarm.ring()
      }
    }
  }

  /** Until nothing goes on but waiting. */
  private async quiet(): Promise<void> {
    for (;;) {
      while (this.work.size > 0) await Promise.all(this.work)
      const { signs } = this
      await idle()
      const isLoading = await modulesLoad()
      if (!isLoading && this.signs === signs && this.work.size === 0) return
    }
  }
}

/** Waits for modules that are being imported. False when there were none. */
async function modulesLoad(): Promise<boolean> {
  let isLoading = true
  const loaded = vi.dynamicImportSettled().then(() => {
    isLoading = false
  })
  // It takes one such turn to see that there is nothing to wait for.
  await new Promise((resolve) => void realTimeout(resolve))
  const wasLoading = isLoading
  await loaded
  return wasLoading
}

async function idle() {
  for (let round = 0; round < QUIET_ROUNDS; round++) await new Promise((resolve) => afterOthers(resolve))
}

/** Five in the afternoon of the next Friday, by the shop's time. */
export function nextFriday(): number {
  const day = new realDate()
  day.setUTCDate(day.getUTCDate() + ((12 - day.getUTCDay()) % 7 || 7))
  return day.setUTCHours(15, 0, 0, 0)
}
