import { expect, it } from 'vitest'
import { hasOfficePage } from '@/frame/tabs/officeTabs'
import { sourceOf } from './entries'

const entry = (source_module: string, source_type: string | null, source_id = 'one') => ({
  ...{ source_module, source_type, source_id, book_id: 'book', entry_date: '2027-01-01' },
  ...{ branch: { id: 'store' }, book: { customer_id: 'company' } },
})

it.each([
  ['cash_banking', 'day_end', /tab=cashup&company=company&branch=store$/],
  ['drawer_payout', 'petty', /tab=cashup&/],
  ['commission', 'commission', /tab=commissions&/],
  ['pos_sale', 'sale', /tab=balance-audit&day=2027-01-01&/],
  ['payroll', 'pay_run', /hr=pay-runs&id=one&/],
  ['sales', 'sales_invoice', /tab=sales-invoices&/],
  ['sales', 'credit_note', /book=book&sub=credit-notes$/],
  ['stock', 'grv', /tab=grv&id=one&/],
  ['stock', 'transfer', /tab=transfers&id=one&/],
  ['stock', 'stock_issue', /tab=stock-issues&id=one&/],
  ['stock', 'stocktake', /tab=stocktakes&id=one&/],
])('leads from an entry of %s %s to a page that its store has', (module, type, path) => {
  const source = sourceOf(entry(module, type, module === 'stock' ? 'one:another' : 'one'))
  expect(source?.path).toMatch(path)
  expect(hasOfficePage('branch', source!.path)).toBe(true)
})

it('leads nowhere from an entry that was posted by hand', () => {
  expect(sourceOf(entry('manual', null))).toBeUndefined()
})
