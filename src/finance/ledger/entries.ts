import { tabPath } from '@/backoffice/tabs/officePage'
import { backendClient } from '@/core/backendClient'
import { financePath } from './ledgerLinks'

export const entryOf = (id: string) => ({
  queryKey: ['journal_entries', 'one', id],
  async queryFn() {
    const { data } = await backendClient
      .from('journal_entries')
      .select(
        `id, book_id, entry_number, entry_date, description, reference, is_posted, source_module, source_type, source_id,
         reverses_id, created_at, branch:branches(name), author:profiles(full_name),
         lines:journal_lines(id, account_id, debit, credit, description, tax_code, account:accounts(account_code, name),
           class:finance_classes(name), project:finance_projects(name))`,
      )
      .eq('id', id)
      .maybeSingle()
      .throwOnError()
    if (!data) return null
    const { data: reversals } = await backendClient
      .from('journal_entries')
      .select('id, entry_number')
      .eq('reverses_id', id)
      .throwOnError()
    return { ...data, reversal: reversals[0] }
  },
})

export type JournalEntry = NonNullable<Awaited<ReturnType<ReturnType<typeof entryOf>['queryFn']>>>

/** Corrected by a reversal. All others follow from a sale, a document or a day end, and are corrected there. */
const BY_HAND = ['manual', 'merchant_settlement', 'recurring']

export const mayReverse = ({ source_module, reverses_id, reversal }: JournalEntry) =>
  BY_HAND.includes(source_module ?? 'manual') && !reverses_id && !reversal

export async function reverseEntry({ id, reason }: { id: string; reason: string }) {
  await backendClient.rpc('reverse_journal', { _entry_id: id, _reason: reason }).throwOnError()
}

/** Where the thing stands that an entry was posted for. */
const SOURCES: Record<string, { label: string; path: string }> = {
  sales_invoice: { label: 'Sales invoices', path: tabPath('sales-invoices') },
  payment: { label: 'Debtors', path: tabPath('debtors') },
  credit_note: { label: 'Credit notes', path: tabPath('credit-notes') },
  purchase_invoice: { label: 'Creditors', path: tabPath('creditors') },
  creditor_payment: { label: 'Creditors', path: tabPath('creditors') },
  day_end: { label: 'Day ends', path: tabPath('cashup') },
  bank_line: { label: 'Banking', path: `${tabPath('finance')}&sub=banking` },
  sale: { label: 'Balance audit', path: tabPath('balance-audit') },
}

/** The same for what stands in a section of the book itself. */
const SECTIONS: Record<string, { label: string; sub: string }> = {
  expense_claim: { label: 'Expense claims', sub: 'expenses' },
  expense: { label: 'Petty cash', sub: 'petty-cash' },
  replenishment: { label: 'Petty cash', sub: 'petty-cash' },
  float: { label: 'Petty cash', sub: 'petty-cash' },
  depreciation_run: { label: 'Fixed assets', sub: 'fixed-assets' },
  asset_disposal: { label: 'Fixed assets', sub: 'fixed-assets' },
}

export function sourceOf({ source_type, book_id }: Pick<JournalEntry, 'source_type' | 'book_id'>) {
  const section = SECTIONS[source_type ?? '']
  return section
    ? { label: section.label, path: financePath(book_id, section.sub) }
    : SOURCES[source_type ?? '']
}
