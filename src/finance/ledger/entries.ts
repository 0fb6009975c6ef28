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

/** What an invoice or a payment of a supplier has posted: its row names no entry. */
export async function entryIdOf({ id }: { id: string }): Promise<string> {
  const { data } = await backendClient
    .from('journal_entries')
    .select('id')
    .eq('source_module', 'sales')
    .eq('source_id', id)
    .maybeSingle()
    .throwOnError()
  if (!data) throw new Error('Nothing was posted for it: the balance audit says why')
  return data.id
}

/** Corrected by a reversal. All others follow from a sale, a document or a day end, and are corrected there. */
const BY_HAND = ['manual', 'merchant_settlement', 'recurring']

/** What goes with an entry that is reversed. */
export const GOES_ALONG: Partial<Record<string, string>> = {
  purchase_invoice: 'The invoice is taken back too, and its deliveries wait for another one.',
  creditor_payment: 'The payment is taken back too, and the supplier is owed that much again.',
}

export const mayReverse = ({ source_module, source_type, reverses_id, reversal }: JournalEntry) =>
  (BY_HAND.includes(source_module ?? 'manual') || (source_type ?? '') in GOES_ALONG) &&
  !reverses_id &&
  !reversal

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
  commission: { label: 'Commissions', path: tabPath('commissions') },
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
