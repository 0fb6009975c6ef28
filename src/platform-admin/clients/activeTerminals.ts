import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { day } from '@/shared/officeText'

/** Those in use first, and of them who was heard of last. */
export const readTerminalsOfAll = () =>
  readAllPages((from, to) =>
    backendClient
      .from('terminals')
      .select(
        'id, terminal_code, branch_id, kind, is_active, last_activity, branches!inner(name, customer_id, customers(name))',
      )
      .eq('branches.is_demo', false)
      .order('is_active', { ascending: false })
      .order('last_activity', { ascending: false, nullsFirst: false })
      .order('id')
      .range(from, to),
  )

const MINUTE_MS = 60_000

export function formatLastActivity(at: string | null, now = Date.now()): string {
  if (!at) return 'Never'
  const minutes = Math.floor((now - Date.parse(at)) / MINUTE_MS)
  if (minutes < 1) return 'Just now'
  if (minutes < 60) return `${minutes}m ago`
  const hours = Math.floor(minutes / 60)
  return hours < 24 ? `${hours}h ago` : day(at)
}
