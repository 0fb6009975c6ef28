import { BACKEND_URL } from '@/core/backendAddress'

/** The server's own words, or words for who stands at a shelf. */
export class RemoteCountError extends Error {
  override readonly name = 'RemoteCountError'

  constructor(
    message: string,
    readonly reply: { is_counted?: boolean; has_moved?: boolean },
  ) {
    super(message)
  }
}

const NO_LINE = 'No connection. Your entry is still here: try again where the phone has signal.'

/** Asks in the name of the link alone: whoever counts has no account. */
export async function remoteCountRequest(body: object): Promise<Record<string, unknown>> {
  const response = await fetch(`${BACKEND_URL}/functions/v1/stocktake-remote-count`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
  }).catch(() => {
    throw new RemoteCountError(NO_LINE, {})
  })
  const reply = await response.json().catch(() => ({}))
  // The sign-in page of a guest network answers with status 200 too, and nothing would have been saved.
  if (response.ok && reply.ok === true) return reply
  const text = reply.error || (response.ok ? NO_LINE : `Request failed (${response.status})`)
  throw new RemoteCountError(text, reply)
}

export interface RemoteLine {
  id: string
  line_no: number
  product_name: string
  sku?: string | null
  unit?: string | null
  counted: boolean
}

export interface RemoteSheet {
  stocktake: { number: string; branch: string }
  recipient_name?: string
  expires_at?: string
  items: RemoteLine[]
}

export async function openRemoteSheet(token: string, pin: string): Promise<RemoteSheet> {
  const reply = await remoteCountRequest({ token, pin, action: 'info' })
  return { items: [], ...reply } as unknown as RemoteSheet
}

const HOUR_MS = 3_600_000

/** How long the link still works. Null where nobody knows. */
export function linkCountdown(expiresAt: string | undefined, now: number) {
  const remaining = expiresAt ? new Date(expiresAt).getTime() - now : Number.NaN
  if (Number.isNaN(remaining)) return null
  if (remaining <= 0) return { label: 'Link expired', isUrgent: true, isExpired: true }
  const minutes = Math.floor(remaining / 60_000)
  const days = Math.floor(minutes / 1440)
  const hours = Math.floor((minutes % 1440) / 60)
  const seconds = Math.floor((remaining % 60_000) / 1000)
  const label =
    days > 0
      ? `${days}d ${hours}h left`
      : hours > 0
        ? `${hours}h ${minutes % 60}m left`
        : `${minutes}m ${String(seconds).padStart(2, '0')}s left`
  return { label, isUrgent: remaining < HOUR_MS, isExpired: false }
}
