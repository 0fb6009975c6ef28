/*
 * Keeps one shared record per branch of what failed to print, and sounds the alarm for it. The
 * first subscriber starts a timer and the change listener; both lead to refresh, which reads the
 * jobs, and take compares them with the last list. Each change goes through one method that stores
 * the state, sets the repeating bell and tells the listeners. React parts join through
 * usePrintFailures, and the last to leave stops timer, listener and bell.
 */
import { useMemo, useSyncExternalStore } from 'react'
import { getAlertAudioContext } from '@/shared/alertAudio'
import { onPrintJobsChanged } from './calls'
import { type ListedPrintJob, readPrintJobs } from './printJobs'

/** Whoever has missed the call finds out by then. */
const READ_EVERY_MS = 20_000
const RING_EVERY_MS = 30_000

/** Nobody cooks an order that the kitchen hasn't got, and the customer waits for his receipt. */
export const isCritical = ({ job_type }: Pick<ListedPrintJob, 'job_type'>) =>
  job_type === 'receipt' || job_type === 'kitchen_order'

export interface PrintFailures {
  /** The newest first. */
  jobs: readonly ListedPrintJob[]
  /** Until the last of them is seen to. */
  isMuted: boolean
  /** Raised whenever an order or a receipt has joined them. */
  alarms: number
}

/** Follows what didn't print in a branch, and rings: once for the whole page, however many of its parts show it. */
export class PrintFailureWatch {
  private state: PrintFailures = { jobs: [], isMuted: false, alarms: 0 }
  private readonly listeners = new Set<() => void>()
  private bell: ReturnType<typeof setInterval> | undefined
  private reading: Promise<void> | null = null
  private isOutdated = false
  private end = () => {}

  constructor(private readonly branchId: string) {}

  /**
   * An arrow field, like subscribe, because both are handed to React without their object. It
   * returns the same object until a change, as useSyncExternalStore requires.
   */
  read = (): PrintFailures => this.state

  subscribe = (listener: () => void): (() => void) => {
    if (this.listeners.size === 0) this.begin()
    this.listeners.add(listener)
    return () => {
      // Delete answers false the second time, so calling this twice can't end the watch for
      // others.
      if (this.listeners.delete(listener) && this.listeners.size === 0) this.end()
    }
  }

  private begin(): void {
    const stop = onPrintJobsChanged(this.branchId, () => void this.refresh())
    const timer = setInterval(() => void this.refresh(), READ_EVERY_MS)
    this.end = () => {
      stop()
      clearInterval(timer)
      this.ringOn(false)
    }
    this.ringOn()
    void this.refresh()
  }

  /** Never throws: without an answer what was last known stands. */
  refresh(): Promise<void> {
    // A call during a reading starts no second one: it marks the answer as outdated, and the
    // running loop reads once more before the shared promise resolves.
    this.isOutdated = true
    this.reading ??= this.readAgain().finally(() => {
      this.reading = null
    })
    return this.reading
  }

  private async readAgain(): Promise<void> {
    while (this.isOutdated) {
      // Cleared before the request, so that a refresh arriving while it is awaited sets it again.
      this.isOutdated = false
      try {
        this.take(await readPrintJobs(this.branchId, { troubled: true }))
      } catch (error) {
        console.warn('[print] failed jobs not read', error)
      }
    }
  }

  private take(jobs: readonly ListedPrintJob[]): void {
    // Compares ids, not counts: one failure replaced by another still rings.
    const known = new Set(this.state.jobs.map(({ id }) => id))
    const added = jobs.filter(({ id }) => !known.has(id))
    const isMuted = this.state.isMuted && jobs.length > 0
    const isAlarm = added.some(isCritical)
    this.change({ jobs, isMuted, alarms: this.state.alarms + (isAlarm ? 1 : 0) })
    // An answer may arrive after the last listener has left; it is stored but makes no sound.
    if (added.length > 0 && !isMuted && this.listeners.size > 0) playPrintFailureBeep()
  }

  mute(isMuted: boolean): void {
    this.change({ ...this.state, isMuted })
  }

  private change(state: PrintFailures): void {
    this.state = state
    this.ringOn()
    for (const listener of this.listeners) listener()
  }

  private ringOn(isWatched = this.listeners.size > 0): void {
    const { jobs, isMuted } = this.state
    if (isWatched && !isMuted && jobs.some(isCritical)) {
      // Keeps a bell that already runs. Restarting it with each 20 second reading would never let
      // the 30 seconds pass.
      this.bell ??= setInterval(playPrintFailureBeep, RING_EVERY_MS)
      return
    }
    clearInterval(this.bell)
    this.bell = undefined
  }
}

/**
 * Entries stay after the last listener leaves, so a part that mounts later finds the same jobs,
 * mute and alarm count.
 */
const watches = new Map<string, PrintFailureWatch>()

export function printFailuresOf(branchId: string): PrintFailureWatch {
  const watch = watches.get(branchId) ?? new PrintFailureWatch(branchId)
  watches.set(branchId, watch)
  return watch
}

export function usePrintFailures(branchId: string) {
  const watch = useMemo(() => printFailuresOf(branchId), [branchId])
  return { watch, ...useSyncExternalStore(watch.subscribe, watch.read) }
}

const BEEP_VOLUME = 0.15
const BEEP_SECONDS = 0.15
const BEEPS_AT = [0, 0.25, 0.5]

export function playPrintFailureBeep(): void {
  const audio = getAlertAudioContext()
  if (!audio) return
  const oscillator = audio.createOscillator()
  const gain = audio.createGain()
  oscillator.type = 'square'
  oscillator.frequency.value = 880
  const now = audio.currentTime
  // Switches the volume of one tone on and off: it sounds from 0 to 0.15, 0.25 to 0.4 and 0.5 to
  // 0.65 seconds, where the oscillator stops.
  for (const at of BEEPS_AT) {
    gain.gain.setValueAtTime(BEEP_VOLUME, now + at)
    gain.gain.setValueAtTime(0, now + at + BEEP_SECONDS)
  }
  oscillator.connect(gain).connect(audio.destination)
  oscillator.start(now)
  oscillator.stop(now + BEEPS_AT.at(-1)! + BEEP_SECONDS)
}
