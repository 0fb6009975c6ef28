import type { RealtimeChannel } from '@supabase/supabase-js'
import { backendClient } from '@/core/backendClient'
import { keepMembersApart } from '@/core/support/membersApart'
import {
  SUPPORT_PRESENCE_CHANNEL,
  type SupportDeviceType,
  type SupportPresence,
} from '@/core/support/remoteSupport'
import { ROWS_PER_REPLY } from '@/shared/rowsPerReply'

export interface OnlineDevice {
  /** Two tabs of one device are two entries. */
  id: string
  deviceKey: string
  deviceType: SupportDeviceType
  label: string
  company: string
  branch: string
}

type Named = Omit<OnlineDevice, 'id'>

interface Watcher {
  onDevices: (devices: OnlineDevice[]) => void
  /** The list is no longer told of changes, or is again. */
  onLine: (isHeard: boolean) => void
  onFailure: (error: unknown) => void
}

/** When a server starts anew, thousands of screens come back within seconds, and each one is a change of the list. */
const PAUSE_MS = 250
const RETRY_MS = 5000

/** The client has one channel of a name: until the last one is left, it would hand that out again. */
let leaving: Promise<unknown> = Promise.resolve()

/**
 * Follows which screens are online. What they are called and where they stand comes from the backend, by their keys: a screen
 * may say anything of itself, and hundreds of shops have a first till.
 */
export function watchDevices({ onDevices, onLine, onFailure }: Watcher): () => void {
  const names = new Map<string, Named | null>()
  let channel: RealtimeChannel | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  let isFirst = true
  let isReading = false
  let isOver = false

  function later(ms: number): void {
    timer ??= setTimeout(() => {
      timer = undefined
      void tell()
    }, ms)
  }

  async function tell(): Promise<void> {
    if (isReading || isOver || !channel) return
    isFirst = false
    const entries = Object.values(channel.presenceState<Partial<SupportPresence>>())
      .flat()
      .filter(({ deviceKey, deviceType }) => deviceKey && deviceType)
    const unknown = new Set(entries.map(({ deviceKey }) => deviceKey!).filter((key) => !names.has(key)))
    if (unknown.size > 0) {
      isReading = true
      try {
        await readNames([...unknown], names)
      } catch (error) {
        if (isOver) return
        onFailure(error)
        return later(RETRY_MS)
      } finally {
        isReading = false
      }
      // Others have come and gone meanwhile.
      return tell()
    }
    onDevices(
      entries
        .flatMap(({ deviceKey, presence_ref }) => {
          const named = names.get(deviceKey!)
          return named ? [{ ...named, id: presence_ref }] : []
        })
        .sort(byPlace),
    )
  }

  void leaving.then(() => {
    if (isOver) return
    const joined = backendClient.channel(SUPPORT_PRESENCE_CHANNEL, {
      config: { private: true, presence: { key: 'agent-viewer', enabled: true } },
    })
    channel = keepMembersApart(joined)
      .on('presence', { event: 'sync' }, () => later(isFirst ? 0 : PAUSE_MS))
      .subscribe((status) => onLine(status === 'SUBSCRIBED'))
  })
  return () => {
    isOver = true
    clearTimeout(timer)
    if (channel) leaving = backendClient.removeChannel(channel)
  }
}

const { compare } = new Intl.Collator('en', { numeric: true })
const byPlace = (one: OnlineDevice, other: OnlineDevice) =>
  compare(one.company, other.company) || compare(one.branch, other.branch) || compare(one.label, other.label)

/** A key that names no screen gets null: somebody made it up, or its till has another code by now. */
async function readNames(keys: string[], names: Map<string, Named | null>): Promise<void> {
  const chunks = Array.from({ length: Math.ceil(keys.length / ROWS_PER_REPLY) }, (_, at) =>
    keys.slice(at * ROWS_PER_REPLY, (at + 1) * ROWS_PER_REPLY),
  )
  const replies = await Promise.all(
    chunks.map((_keys) => backendClient.rpc('support_devices', { _keys }).throwOnError()),
  )
  for (const key of keys) names.set(key, null)
  for (const { device_key, device_type, label, customer_name, branch_name } of replies.flatMap(
    ({ data }) => data,
  )) {
    names.set(device_key, {
      deviceKey: device_key,
      deviceType: device_type as SupportDeviceType,
      label,
      company: customer_name,
      branch: branch_name,
    })
  }
}

/** Somebody who has an id from a log pastes it. A shorter part would fit many. */
const PART_OF_ID = 8

/** Each word may stand in another part: "waterfront pos". */
export function findDevices(devices: readonly OnlineDevice[], search: string): readonly OnlineDevice[] {
  const words = search.toLowerCase().split(/\s+/).filter(Boolean)
  if (words.length === 0) return devices
  return devices.filter(({ label, deviceKey, company, branch }) => {
    const text = `${label} ${company} ${branch}`.toLowerCase()
    const isOfKey = (word: string) => word.length >= PART_OF_ID && deviceKey.toLowerCase().includes(word)
    return words.every((word) => text.includes(word) || isOfKey(word))
  })
}
