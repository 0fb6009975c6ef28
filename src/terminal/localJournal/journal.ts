import type { TradingDate } from '@/shared/tradingDay'

export const LOCAL_JOURNAL_ENTITIES = [
  { value: 'sales', label: 'Sales' },
  { value: 'payments', label: 'Payments' },
  { value: 'drawer_payouts', label: 'Drawer Pay-Outs' },
  { value: 'shift_closures', label: 'Terminal Shift Closures (Z-Reads)' },
  { value: 'day_end_closures', label: 'Branch Day-End Closures' },
] as const

export type JournalEntity = (typeof LOCAL_JOURNAL_ENTITIES)[number]['value']

/** What the device or the backend holds of one kind, for one branch and one day. */
export interface JournalFilter {
  entity: JournalEntity
  branchId: string
  tradingDate: TradingDate
}

export type JournalRow = Record<string, unknown>

/** The id that the device gave a record, by which both sides know it. Payments keep theirs as their own. */
const CLIENT_IDS: Record<JournalEntity, string> = {
  sales: 'client_sale_id',
  payments: 'id',
  drawer_payouts: 'client_payout_id',
  shift_closures: 'client_closure_id',
  day_end_closures: 'client_closure_id',
}

export const journalRowClientId = (entity: JournalEntity, row: JournalRow): string | null =>
  (row[CLIENT_IDS[entity]] as string | null) || (row.id as string | undefined) || null
