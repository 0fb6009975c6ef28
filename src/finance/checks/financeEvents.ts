import { backendClient } from '@/core/backendClient'
import type { Tables } from '@/core/database.types'
import type { RowSource } from '@/ui/dataTable/backendRows'

/** In the order in which they are offered. */
export const FINANCE_AUDIT_ACTIONS: Readonly<Record<string, string>> = {
  'finance.sale.posted': 'Sale posted',
  'finance.settlement.recorded': 'Settlement recorded',
  'finance.backfill.run': 'Back-fill run',
  'finance.cash_banking.posted': 'Cash banking posted',
  'finance.journal.manual': 'Manual journal',
  'finance.journal.reversed': 'Journal reversed',
  'finance.period.closed': 'Period closed',
  'finance.period.reopened': 'Period reopened',
  'finance.vat_return.created': 'VAT return created',
  'finance.vat_return.finalised': 'VAT return finalised',
  'finance.vat_return.reopened': 'VAT return reopened',
  'finance.vat_return.deleted': 'VAT return deleted',
  'finance.expense.approved': 'Expense approved',
  'finance.expense.rejected': 'Expense rejected',
  'finance.depreciation.run': 'Depreciation run',
  'finance.depreciation.reversed': 'Depreciation taken back',
  'finance.asset.disposed': 'Asset disposed',
  'finance.asset.removed': 'Asset removed',
  'finance.payroll.posted': 'Pay run posted',
}

/** One that a newer backend writes is shown as it is called. */
export const financeAction = (action: string) =>
  FINANCE_AUDIT_ACTIONS[action] ?? action.replace(/^finance\./, '')

/** Of a view the client's types don't know which columns always hold something. */
export type FinanceEvent = Pick<
  Tables<'finance_events'>,
  'reference' | 'user_name' | 'user_email' | 'entry_id'
> & { id: string; action_type: string; created_at: string }

/** Who did what to the books of a company, as far as the reader keeps them. */
export const financeEventsOf = (tenantId: string, action: string) =>
  (() => {
    const query = backendClient
      .from('finance_events')
      .select('id, action_type, reference, user_name, user_email, entry_id, created_at')
      .eq('customer_id', tenantId)
    return action ? query.eq('action_type', action) : query
  }) as unknown as RowSource<FinanceEvent>
