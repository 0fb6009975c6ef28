import { backendClient } from '@/core/backendClient'
import { pathAt } from '@/core/portal/addressedPlace'
import { tabPath } from '@/frame/tabs/officePage'
import { financePath } from './ledgerLinks'

export const entryOf = (id: string) => ({
  queryKey: ['journal_entries', 'one', id],
  async queryFn() {
    const { data } = await backendClient
      .from('journal_entries')
      .select(
        `id, book_id, entry_number, entry_date, description, reference, is_posted, source_module, source_type, source_id,
         reverses_id, created_at, branch:branches(id, name), book:accounting_books(customer_id), author:profiles(full_name),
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

/** What posts, in the order in which it is offered. */
export const MODULES: Readonly<Record<string, string>> = {
  manual: 'Manual',
  recurring: 'Recurring',
  pos_sale: 'Sales at tills',
  cash_banking: 'Cash banking',
  drawer_payout: 'Drawer pay-outs',
  petty_cash: 'Petty cash',
  sales: 'Invoices and payments',
  patron_account: 'House accounts',
  wallet: 'Member wallets',
  commission: 'Waiters’ tips',
  payroll: 'Pay runs',
  stock: 'Stock',
  empties: 'Empties',
  bank: 'Bank',
  merchant_settlement: 'Merchant settlements',
  expense: 'Expense claims',
  depreciation: 'Depreciation',
  disposal: 'Disposals',
}

/** As an earlier release calls them. */
const EARLIER: Partial<Record<string, string>> = { pos: 'pos_sale', house_account: 'patron_account' }
const known = (module: string | null) => EARLIER[module ?? ''] ?? module ?? 'manual'

export const moduleName = (module: string | null) => MODULES[known(module)] ?? module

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

type Posted = Pick<JournalEntry, 'book_id' | 'source_module' | 'source_type' | 'source_id' | 'entry_date'> & {
  branch: { id: string } | null
  book: { customer_id: string } | null
}

/** Documents post their stock several times, each under their own id and another one. */
const documentOf = ({ source_id }: Posted) => `&id=${source_id?.split(':')[0]}`

/** What an entry was posted for, by its module and type or else by its module: a section of the book itself. */
const SECTIONS: Record<string, { label: string; sub: string }> = {
  'sales payment': { label: 'Debtors', sub: 'debtors' },
  'sales credit_note': { label: 'Credit notes', sub: 'credit-notes' },
  'sales purchase_invoice': { label: 'Creditors', sub: 'creditors' },
  'sales creditor_payment': { label: 'Creditors', sub: 'creditors' },
  bank: { label: 'Banking', sub: 'banking' },
  merchant_settlement: { label: 'Banking', sub: 'banking' },
  recurring: { label: 'Recurring journals', sub: 'recurring' },
  expense: { label: 'Expense claims', sub: 'expenses' },
  petty_cash: { label: 'Petty cash', sub: 'petty-cash' },
  depreciation: { label: 'Fixed assets', sub: 'fixed-assets' },
  disposal: { label: 'Fixed assets', sub: 'fixed-assets' },
}

/** The same for pages of the store that an entry names: some of them head office doesn't have. */
const PAGES: Record<string, { label: string; tab: string; query?: (entry: Posted) => string }> = {
  pos_sale: { label: 'Balance audit', tab: 'balance-audit', query: ({ entry_date }) => `&day=${entry_date}` },
  cash_banking: { label: 'Day ends', tab: 'cashup' },
  drawer_payout: { label: 'Cash up', tab: 'cashup' },
  commission: { label: 'Commissions', tab: 'commissions' },
  payroll: { label: 'Pay runs', tab: 'hr&hr=pay-runs', query: documentOf },
  'sales sales_invoice': { label: 'Sales invoices', tab: 'sales-invoices' },
  'stock grv': { label: 'Goods received', tab: 'grv', query: documentOf },
  'stock transfer': { label: 'Transfers', tab: 'transfers', query: documentOf },
  'stock stock_issue': { label: 'Stock issues', tab: 'stock-issues', query: documentOf },
  'stock stocktake': { label: 'Counts', tab: 'stocktakes', query: documentOf },
}

/** Where the thing stands that an entry was posted for. */
export function sourceOf(entry: Posted): { label: string; path: string } | undefined {
  const { source_module, source_type, book_id, book, branch } = entry
  const keys = [`${source_module} ${source_type}`, known(source_module)]
  const section = keys.map((key) => SECTIONS[key]).find(Boolean)
  if (section) return { label: section.label, path: financePath(book_id, section.sub) }
  const page = keys.map((key) => PAGES[key]).find(Boolean)
  if (!page) return
  const path = tabPath(page.tab) + (page.query?.(entry) ?? '')
  return { label: page.label, path: pathAt(path, { tenantId: book?.customer_id, branchId: branch?.id }) }
}
