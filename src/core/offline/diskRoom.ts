import { useSyncExternalStore } from 'react'
import { IMAGE_CACHE, META_CACHE } from '../serviceWorker/imageCaches'
import { getShellBridge } from '../shell/bridge'
import { runsAsApp } from '../shell/runsAsApp'

/** With less than this a day's sales still fit, and somebody can do something about it. */
const LEAST_ROOM = 50_000_000
const LOOK_EVERY_MS = 5 * 60_000
/** A starting till has better things to do. */
const FIRST_LOOK_MS = 15_000

const FULL_SINCE = 'tillora.diskFullSince'

export interface DiskState {
  /** A write has failed for want of room, or little is left. */
  isFull: boolean
  /** Whether the browser has promised to throw nothing away. Undefined until it has been asked. */
  isKept?: boolean
}

const readFlag = () => {
  try {
    return localStorage.getItem(FULL_SINCE) !== null
  } catch {
    return false
  }
}

let state: DiskState = { isFull: readFlag() }
const listeners = new Set<() => void>()

function change(changes: Partial<DiskState>): void {
  const next = { ...state, ...changes }
  if (next.isFull === state.isFull && next.isKept === state.isKept) return
  state = next
  for (const listener of listeners) listener()
}

export const readDiskState = (): DiskState => state

export const isNoRoom = (error: unknown): boolean => {
  const { name, message } = (error ?? {}) as Error
  return name === 'QuotaExceededError' || /NO_SPACE|disk full|full disk/i.test(String(message))
}

export function noteFullDisk(): void {
  try {
    localStorage.setItem(FULL_SINCE, new Date().toISOString())
  } catch {
    // The page knows it until it is closed.
  }
  change({ isFull: true })
}

/** The whole application has been stored anew, and that takes more room than anything else here. */
export async function noteRoom(): Promise<void> {
  if (!state.isFull || (await isRoomLow())) return
  localStorage.removeItem(FULL_SINCE)
  change({ isFull: false })
  await keepReserve().catch(noteRefusal)
}

function noteRefusal(error: unknown): void {
  console.warn('[diskRoom] no reserve', error)
  if (isNoRoom(error)) noteFullDisk()
}

async function isRoomLow(): Promise<boolean> {
  const { quota, usage } = (await navigator.storage?.estimate?.().catch(() => undefined)) ?? {}
  // Some browsers always name the same room, whatever the disk has left: then only a failed write tells.
  return quota !== undefined && usage !== undefined && quota - usage < LEAST_ROOM
}

/** Apps are never emptied for want of use. Asked at once: in full screen a till looks like none. */
const isApp = typeof matchMedia === 'function' && (getShellBridge() !== undefined || runsAsApp())

let asking: Promise<void> | undefined

/** On a full disk browsers throw away whole sites, unsent sales included, and some do so after a week without use. */
export function askToPersist(): Promise<void> {
  asking ??= (async () => {
    const isPromised = await navigator.storage?.persist?.().catch(() => false)
    change({ isKept: isPromised || isApp })
  })()
  return asking
}

function watch(listener: () => void): () => void {
  listeners.add(listener)
  const look = async () => {
    if (await isRoomLow()) change({ isFull: true })
    else await keepReserve().catch(noteRefusal)
  }
  const first = setTimeout(look, FIRST_LOOK_MS)
  const timer = setInterval(look, LOOK_EVERY_MS)
  return () => {
    clearTimeout(first)
    clearInterval(timer)
    listeners.delete(listener)
  }
}

export const useDiskState = (): DiskState => useSyncExternalStore(watch, readDiskState)

/**
 * Room that this device's sales have for themselves: once the disk is full, the database can't even be opened, and only what
 * is given up here makes it work again. Thousands of sales fit in.
 */
const RESERVE = 'tillora-reserve'
const RESERVE_PARTS = 8
const PART_BYTES = 1 << 20

async function keepReserve(): Promise<void> {
  if (state.isFull) return
  const reserve = await caches.open(RESERVE)
  const kept = (await reserve.keys()).length
  if (kept >= RESERVE_PARTS) return
  const part = new Uint8Array(PART_BYTES)
  // Some disks would make nothing of empty bytes.
  for (let at = 0; at < PART_BYTES; at += 65_536) crypto.getRandomValues(part.subarray(at, at + 65_536))
  for (let at = kept; at < RESERVE_PARTS; at++) await reserve.put(`/reserve/${at}`, new Response(part))
}

/** Pictures can be fetched again. */
export async function freeRoom(): Promise<void> {
  noteFullDisk()
  await Promise.allSettled([RESERVE, IMAGE_CACHE, META_CACHE].map((name) => caches.delete(name)))
}

/** Tablets of this maker call themselves computers. */
const isTablet = () => navigator.maxTouchPoints > 1

/** What makes this browser keep unsent sales for good. It decides by itself, and asks nobody. */
export function howToKeepSales(): string {
  const { userAgent } = navigator
  const isComputer = /Macintosh/.test(userAgent) && !isTablet()
  // Every browser on its phones and tablets is the same one beneath.
  if (/iPhone|iPad|iPod/.test(userAgent) || /Macintosh.*Version\/.*Safari/.test(userAgent)) {
    const way = isComputer ? 'File, then Add to Dock' : 'Share, then Add to Home Screen'
    return `Safari deletes them once the till wasn’t used for seven days. Choose ${way}, and open the till from there.`
  }
  if (/Firefox/.test(userAgent))
    return 'Allow Tillora to store data when Firefox asks, and don’t clear the browser’s data.'
  return 'Install Tillora from the browser’s menu, open the till from there, and don’t clear the browser’s data.'
}
