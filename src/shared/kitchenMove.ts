export type KitchenBump = 'preparing' | 'ready' | 'cancelled'

interface WorkflowStation {
  id: string
  workflow_order: number | null
}

export interface KitchenMove {
  status: KitchenBump | 'pending'
  /** Where the line goes on. Left out, it stays where it is. */
  stationId?: string
  /** Whether a station has done its work on it. */
  isPrepared: boolean
}

/**
 * What becomes of a line that a cook has touched. What is ready at one station goes to the one with the very next number
 * of the chain, and begins there anew; without such a station it is done.
 */
export function kitchenMove(
  bump: KitchenBump,
  stationId: string | null,
  stations: readonly WorkflowStation[],
): KitchenMove {
  if (bump !== 'ready') return { status: bump, isPrepared: false }
  const place = stations.find(({ id }) => id === stationId)?.workflow_order ?? 0
  const next = stations.find(({ workflow_order }) => workflow_order === place + 1)
  return next
    ? { status: 'pending', stationId: next.id, isPrepared: true }
    : { status: 'ready', isPrepared: true }
}

/** A line can be touched in this state alone: two cooks who complete it must not hand it over twice. */
export const statusBefore = (bump: KitchenBump) => (bump === 'preparing' ? 'pending' : 'preparing')

/** The server keeps a station's token as this fingerprint beside the token that its managers may copy. */
export async function fingerprintOf(token: string): Promise<string> {
  const hash = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(token))
  return Array.from(new Uint8Array(hash), (byte) => byte.toString(16).padStart(2, '0')).join('')
}
