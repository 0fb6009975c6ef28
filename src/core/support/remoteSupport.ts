import type { RealtimeChannel } from '@supabase/supabase-js'
import { ChefHat, type LucideIcon, Monitor, MonitorSmartphone, Tablet } from 'lucide-react'

/** What both sides of remote support say to each other: the screen that is seen, and the agent who sees it. */

export type SupportDeviceType = 'pos' | 'kds' | 'kiosk' | 'customer_display'

export interface SupportDevice {
  deviceKey: string
  deviceType: SupportDeviceType
  label: string
  tenantId: string | null
  branchId: string | null
}

/** What a screen says of itself when it is there. Where it really stands is asked of the backend by its key. */
export interface SupportPresence extends SupportDevice {
  /** Its page, without the query. */
  url: string
  /** Since when, in milliseconds. */
  ts: number
}

/** In the order in which the console lists them. */
export const DEVICE_TYPE_META: Record<SupportDeviceType, { label: string; icon: LucideIcon }> = {
  pos: { label: 'POS', icon: Monitor },
  kds: { label: 'KDS', icon: ChefHat },
  kiosk: { label: 'Kiosk', icon: Tablet },
  customer_display: { label: 'Customer Display', icon: MonitorSmartphone },
}

export const UNKNOWN_AGENT = 'Global Support'

export const SUPPORT_PRESENCE_CHANNEL = 'support-screen-presence'
export const screenRequestChannel = (deviceKey: string) => `support-screen-req:${deviceKey}`
export const mirrorRequestChannel = (deviceKey: string) => `support-mirror-req:${deviceKey}`
export const screenChannel = (sessionId: string) => `support-screen:${sessionId}`
export const mirrorChannel = (sessionId: string) => `support-mirror:${sessionId}`

/** `request` to a screen. */
export interface SupportRequest {
  sessionId: string
  agentName: string
  /** Of a mirror alone. */
  remoteControl?: boolean
}

export type SupportSide = 'device' | 'agent'

/** `signal` on the channel of a screen share. */
export interface SupportSignal {
  kind: 'offer' | 'answer' | 'ice' | 'bye'
  sdp?: RTCSessionDescriptionInit
  candidate?: RTCIceCandidateInit
  from?: SupportSide
}

/** `input` on the channel of a mirror. */
export interface RemoteInput {
  kind: 'click' | 'key' | 'text' | 'scroll'
  selector?: string
  key?: string
  code?: string
  value?: string
  x?: number
  y?: number
  /** The agent's clock, in milliseconds. */
  ts: number
}

/** What became of an input, with a code for why nothing did. */
export interface RemoteInputResult {
  applied: boolean
  blocked?: boolean
  reason?: string
}

/** `input_ack` on the channel of a mirror. */
export interface RemoteInputAck extends RemoteInputResult {
  /** The device's clock, in milliseconds. */
  ts: number
  blocked: boolean
  original: RemoteInput
}

/** `bye` ends a session from either side. On the channel of a mirror it may say why there is nothing to see. */
export interface SupportBye {
  reason?: typeof PAGE_TOO_LARGE
}

/** The line takes no message that would hold this page. */
export const PAGE_TOO_LARGE = 'page_too_large'

/** For the channel of a session: both sides say there that they are there (`track({})` each time that it opens). */
export const sessionChannelConfig = (side: SupportSide) => ({
  private: true,
  presence: { key: side, enabled: true },
})

/** A line that heals within this time costs nothing. */
const AWAY_LIMIT_MS = 30_000
const LOOK_EVERY_MS = 2000

/**
 * Calls back once when the other side of a session has been away for half a minute, or this one has been without a line
 * for as long. The agent waits for a screen that hasn't come yet. Returns how to stop.
 */
export function watchOtherSide(
  side: SupportSide,
  /** Null while there is none. */
  channel: () => RealtimeChannel | null,
  onGone: () => void,
): () => void {
  const other = side === 'agent' ? 'device' : 'agent'
  let awaySince = side === 'agent' ? null : Date.now()
  let wasThere = side === 'device'
  const timer = setInterval(() => {
    const joined = channel()
    const isThere = joined?.state === 'joined' && other in joined.presenceState()
    if (isThere) {
      wasThere = true
      awaySince = null
    } else if (wasThere) {
      awaySince ??= Date.now()
      if (Date.now() - awaySince < AWAY_LIMIT_MS) return
      clearInterval(timer)
      onGone()
    }
  }, LOOK_EVERY_MS)
  return () => clearInterval(timer)
}
