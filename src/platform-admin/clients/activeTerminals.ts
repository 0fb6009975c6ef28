/*
 * Gives the terminals table its query over all companies but the demo ones, and words how long ago
 * a terminal was last heard of.
 */
import { backendClient } from '@/core/backendClient'
import { day } from '@/shared/officeText'
import type { RowSource } from '@/ui/dataTable/backendRows'

export interface PlacedTerminal {
  id: string
  terminal_code: string
  kind: string
  is_active: boolean
  last_activity: string | null
  branch_id: string
  branch_name: string
  customer_name: string
}

export const terminalsOfAll = (() =>
  backendClient
    .from('terminal_places')
    .select(
      'id, terminal_code, kind, is_active, last_activity, branch_id, branch_name, customer_name, use_order',
    )
    .eq('is_demo', false)) as unknown as RowSource<PlacedTerminal>

const MINUTE_MS = 60_000

/**
 * Rounds down at each unit: 119 minutes give "1h ago". From 24 hours on the date is shown. A time
 * ahead of now gives negative minutes and so "Just now".
 */
export function formatLastActivity(at: string | null, now = Date.now()): string {
  if (!at) return 'Never'
  const minutes = Math.floor((now - Date.parse(at)) / MINUTE_MS)
  if (minutes < 1) return 'Just now'
  if (minutes < 60) return `${minutes}m ago`
  const hours = Math.floor(minutes / 60)
  return hours < 24 ? `${hours}h ago` : day(at)
}
