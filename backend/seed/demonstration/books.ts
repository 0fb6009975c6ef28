/*
 * Gives a demonstration company its accounts: a bank account with opening entries, invoices for
 * its deliveries, and finally payments, card settlements and bank lines. The bank account has to
 * come first, because the bank lines find their entries through the ledger account linked to it.
 * Deliveries are invoiced in batches until none are left. Settling comes last, as it pays only
 * invoices already captured and copies to the bank only what has been posted by then.
 */
import type { Sql } from '../../db/database'
import { day } from '../generate'
import type { Demonstration } from './company'
import { FIRST_DAY } from './sales'

const CAPITAL = 400_000

/** What the company began with and what it has spent since, beside its stores' takings. */
export async function openBooks(sql: Sql, { bookId }: Demonstration): Promise<void> {
  // Takes the ledger account from the company's own book. Without an account 1100 there, the
  // select yields no row and no bank account is created.
  await sql.query(
    `insert into bank_accounts (book_id, name, bank_name, account_number, branch_code, linked_gl_account_id)
     select $1, 'Business account', 'Demo Bank', '1000000001', '000001', id
     from accounts where book_id = $1 and account_code = '1100'`,
    [bookId],
  )
  // Positive amounts are debits and negative ones credits, and each entry must add up to zero. For
  // the rent, 18 000 plus 15 per cent VAT of 2700 equals the 20 700 that leaves account 1100.
  await post(sql, bookId, FIRST_DAY - 1, 'Capital', { '1100': CAPITAL, '3100': -CAPITAL })
  await post(sql, bookId, -20, 'Rent', { '6200': 18_000, '1400': 2700, '1100': -20_700 })
  await post(sql, bookId, -6, 'Salaries', { '6100': 46_000, '1100': -46_000 })
}

async function post(
  sql: Sql,
  bookId: string,
  dayOffset: number,
  description: string,
  amounts: Record<string, number>,
): Promise<void> {
  // Object.entries lists keys such as '1100' in ascending numeric order, whatever order the caller
  // wrote them in. The tax code hangs on the exact description 'Rent' and skips the bank line.
  // Where it is undefined, JSON.stringify leaves the field out.
  await sql.query('select internal.write_journal($1, $2, $3)', [
    bookId,
    JSON.stringify({ entry_date: day(dayOffset), description, source_module: 'manual' }),
    JSON.stringify(
      Object.entries(amounts).map(([account, amount]) => ({
        account,
        amount,
        tax_code: description === 'Rent' && account !== '1100' ? 'INP' : undefined,
      })),
    ),
  ])
}

const INVOICES_AT_ONCE = 10

/** Captures the invoices of the next deliveries, and says whether there are more. */
export async function invoiceDeliveries(sql: Sql, { bookId, id }: Demonstration): Promise<boolean> {
  // Takes the oldest deliveries that have no invoice. Calling again makes progress only because a
  // captured delivery no longer passes that filter. Goods that cost 200 give 30 VAT and a total of
  // 230.
  const { rows } = await sql.query(
    `select record_purchase_invoice(
       jsonb_build_object(
         'book_id', $1::uuid, 'supplier_id', supplier_id, 'invoice_number', supplier_invoice_number,
         'invoice_date', internal.day_of(received_date), 'vat_amount', round(cost * 0.15, 2),
         'total_cost', cost + round(cost * 0.15, 2)),
       array[grv.id])
     from (
       select *, (
         select round(sum(quantity * unit_cost), 2) from stock_movements
         where reference_type = 'grv' and reference_id = grv_headers.id) as cost
       from grv_headers where tenant_id = $2 and purchase_invoice_id is null order by received_date limit $3
     ) as grv`,
    [bookId, id, INVOICES_AT_ONCE],
  )
  // A full batch may have been the last one. The next call then finds nothing and returns false.
  return rows.length === INVOICES_AT_ONCE
}

/** Older invoices are paid, and the cards' money has come, less a fee. */
export async function settleBooks(sql: Sql, { bookId }: Demonstration): Promise<void> {
  // One payment for each supplier covers all its invoices dated more than ten days ago, and is
  // itself dated five days ago.
  await sql.query(
    `insert into creditor_payments (book_id, supplier_id, amount, method, reference, payment_date)
     select book_id, supplier_id, sum(total_cost), 'eft', 'Statement', $2
     from purchase_invoices where book_id = $1 and invoice_date < $3 group by book_id, supplier_id`,
    [bookId, day(-5), day(-10)],
  )
  // Groups card takings by branch and by week counted from FIRST_DAY: days 0 to 6 divide to 0,
  // days 7 to 13 to 1. Each settlement is dated two days after the last takings in its group, and
  // the limit of two days ago keeps that date before today.
  await sql.query(
    `select internal.write_journal(
       $1,
       jsonb_build_object(
         'branch_id', branch_id, 'entry_date', week + 2, 'description', 'Card settlement ' || code,
         'source_module', 'merchant_settlement', 'source_type', 'settlement'),
       jsonb_build_array(
         jsonb_build_object('account', '1100', 'amount', amount - fee),
         jsonb_build_object('account', '5300', 'amount', fee),
         jsonb_build_object('account', '1110', 'amount', -amount)))
     from (
       select branch_id, code, max(entry_date) as week, sum(debit - credit) as amount,
         round(sum(debit - credit) * 0.025, 2) as fee
       from journal_entries as entry
       join journal_lines on journal_entry_id = entry.id
       join accounts on accounts.id = account_id and account_code = '1110'
       join branches on branches.id = branch_id
       where entry.book_id = $1 and entry_date < $2
       group by branch_id, code, (entry_date - $3::date) / 7
       order by week, code
     ) as taken`,
    [bookId, day(-2), day(FIRST_DAY)],
  )
  // The bank says the same.
  await sql.query(
    `insert into bank_transactions (
       bank_account_id, transaction_date, description, amount, transaction_type, is_reconciled, matched_journal_entry_id)
     select
       bank_accounts.id, entry_date, entry.description, debit - credit,
       case when debit > 0 then 'deposit' else 'payment' end, true, entry.id
     from journal_entries as entry
     join journal_lines on journal_entry_id = entry.id
     join bank_accounts on linked_gl_account_id = account_id
     where entry.book_id = $1
     order by entry_date, entry.created_at`,
    [bookId],
  )
}
