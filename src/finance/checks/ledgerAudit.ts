import { backendClient } from '@/core/backendClient'
import type { Posted } from './tieOut'

/** Two figures that must be the same. */
export interface Equation {
  key: string
  account_id: string | null
  /** The account's code and name. */
  name: string | null
  ledger: number
  source: number
  is_equal: boolean
}

export interface UnbalancedEntry {
  id: string
  entry_date: string
  entry_number: string
  description: string | null
  debit: number
  credit: number
}

export interface OrphanedLine {
  id: string
  journal_entry_id: string
  account_id: string
  debit: number
  credit: number
}

export interface UnpostedSource {
  source_module: string
  source_id: string
  reason: string | null
  noted_at: string
  branch: string | null
}

export interface LedgerAudit {
  accounts: number
  entries: number
  lines: number
  /** That have entries, "YYYY-MM", the latest first. */
  months: string[]
  equations: Equation[]
  /** The number of each, and the first hundred of them. */
  unbalanced: number
  unbalancedEntries: UnbalancedEntry[]
  orphaned: number
  orphanedLines: OrphanedLine[]
  unposted: number
  unpostedSources: UnpostedSource[]
}

export const ledgerAuditOf = (bookId: string) => ({
  queryKey: ['journal_entries', 'audit', bookId],
  async queryFn() {
    const { data } = await backendClient.rpc('ledger_audit', { _book_id: bookId }).throwOnError()
    return data as unknown as LedgerAudit
  },
})

export const isHealthy = ({ equations, unbalanced, orphaned, unposted }: LedgerAudit) =>
  unbalanced + orphaned + unposted === 0 && equations.every(({ is_equal }) => is_equal)

export async function rebuildBalances(bookId: string) {
  await backendClient.rpc('rebuild_account_balances', { _book_id: bookId }).throwOnError()
}

/** Tries all of them once, a few hundred at a time: what fails again comes last. */
export async function postUnposted(bookId: string, number: number): Promise<Posted> {
  const result: Posted = { posted: 0, failed: 0 }
  while (result.posted + result.failed < number) {
    const { data } = await backendClient.rpc('post_unposted', { _book_id: bookId }).throwOnError()
    const { posted, failed } = data as unknown as Posted
    if (posted + failed === 0) break
    result.posted += posted
    result.failed += failed
  }
  return result
}
