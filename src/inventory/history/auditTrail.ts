/*
 * Reads the audit log of one record and turns its raw entries into words for display. The query
 * fetches page after page, and its result type is what the rest works on. An entry's two snapshots
 * are then compared field by field to give the changes as text.
 */
import { backendClient } from '@/core/backendClient'
import type { Json } from '@/core/database.types'
import { readAllPages } from '@/core/readPages'

const ACTION_LABELS: Record<string, string> = {
  INSERT: 'Created',
  UPDATE: 'Updated',
  DELETE: 'Deleted',
  create: 'Created',
  update: 'Updated',
  status_change: 'Status Changed',
  void: 'Voided',
  approve: 'Approved',
  receive: 'Received',
  post: 'Posted',
  document_voided: 'Voided',
  easy_grv_draft_created: 'Created',
}

/**
 * An action without a label is shown under its raw name.
 */
export const actionLabel = (action: string): string => ACTION_LABELS[action] ?? action

/** What was done with a record, oldest first. */
export const auditTrailQuery = (recordId: string | undefined) => ({
  queryKey: ['audit_logs', recordId],
  enabled: recordId !== undefined,
  // Entries written at the same moment are ordered by id as well, so that none is repeated or
  // skipped between two pages.
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('audit_logs')
        .select('id, action_type, old_data, new_data, created_at, profiles(full_name, email)')
        .eq('record_id', recordId!)
        .order('created_at')
        .order('id')
        .range(from, to),
    ),
})

export type AuditEntry = Awaited<ReturnType<ReturnType<typeof auditTrailQuery>['queryFn']>>[number]

export interface FieldChange {
  field: string
  from: string
  to: string
}

/**
 * Left out of the changes even when they differ.
 */
const UNTOLD = ['id', 'created_at', 'updated_at']
const NONE = '—'

/**
 * Arrays and plain values are valid Json too, but have no named fields to compare.
 */
const isRecord = (data: Json | null | undefined): data is Record<string, Json> =>
  typeof data === 'object' && data !== null && !Array.isArray(data)

/**
 * Zero and false are kept as "0" and "false"; nested values become JSON.
 */
function textOf(value: Json | undefined): string {
  if (value === null || value === undefined || value === '') return NONE
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}

/** Which fields an entry changed. A creation tells what was filled in, a deletion nothing. */
export function changesOf({ old_data, new_data }: Pick<AuditEntry, 'old_data' | 'new_data'>): FieldChange[] {
  if (!isRecord(new_data)) return []
  const before = isRecord(old_data) ? old_data : null
  return Object.entries(new_data)
    .filter(([key, value]) => {
      if (UNTOLD.includes(key)) return false
      // A key that was missing before counts as null, so missing to null is no change, while 2 to
      // 3 is one.
      if (before) return JSON.stringify(before[key] ?? null) !== JSON.stringify(value)
      // Without an earlier snapshot, blank fields and false are dropped, but a 0 is listed.
      return value !== null && value !== '' && value !== false
    })
    .map(([key, value]) => ({
      field: key.replaceAll('_', ' '),
      from: textOf(before?.[key]),
      to: textOf(value),
    }))
}
