/*
 * Judges a book by SQL over the stored tables, so that a drill can compare the ledger with what
 * caused it. `faultsOf` runs the queries of FAULTS and `alarmsOf` asks the database's own checks;
 * both give texts, and an empty list means that nothing was found. `balancesOf` sets account
 * balances beside sums over invoices, payments and other sources. `readSums` gives a trial balance
 * that can be taken twice and compared. `faultsOf` and `balancesOf` send several queries without a
 * transaction, so nobody should post meanwhile.
 */
import type { Backend } from '../backend/testing'
import { RENT_FROM } from './company'

/*
 * What the books say and what everybody else does, each by sums of its own over what is stored.
 */

const read = async <Row = Record<string, unknown>>(backend: Backend, text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

/** The trial balance of some days. */
export const readSums = (backend: Backend, book: string, period: { start_date: string; end_date: string }) =>
  read<{ account: string; debit: number; credit: number }>(
    backend,
    `select account_code as account, sum(debit)::float as debit, sum(credit)::float as credit
     from journal_lines join journal_entries as entry on entry.id = journal_entry_id join accounts on accounts.id = account_id
     where entry.book_id = $1 and entry_date between $2 and $3 group by 1 order by 1`,
    book,
    period.start_date,
    period.end_date,
  )

/**
 * Each query returns the rows that break its rule. `$1` is the book; `entry` and `in_force` come
 * from `faultsOf`. Left joins keep what has no partner, so a sale without an entry counts 0 and is
 * found. Balances grow with debits for assets and expenses, with credits otherwise: a liability
 * with debits of 200 and credits of 500 must hold (200 - 500) * -1 = 300. A next rent run 21 days
 * after RENT_FROM asks for 21 / 7 = 3 entries. `is distinct from` also catches a bank line whose
 * sum is null for want of journal lines.
 */
const FAULTS: Record<string, string> = {
  'debits are not the credits': `
    select entry_number from entry join journal_lines on journal_entry_id = entry.id
    group by entry_number having sum(debit) <> sum(credit)`,
  'a balance is not its lines': `
    select account_code from accounts left join journal_lines on account_id = accounts.id where book_id = $1
    group by accounts.id having balance <> coalesce(sum(debit - credit), 0) * case when account_type in ('asset', 'expense') then 1 else -1 end`,
  'an entry was reversed twice': `
    select reverses_id::text from entry where reverses_id is not null group by reverses_id having count(*) > 1`,
  'a sale is not in one entry in force': `
    select sale.id || ': ' || count(in_force.id) from sales as sale join branches on branches.id = branch_id and branches.book_id = $1
    left join in_force on source_module = 'pos_sale' and source_id = sale.id::text
    where payment_status = 'completed'
    group by sale.id having count(in_force.id) <> 1`,
  'an entry differs from its sale': `
    select sale.id || ': ' || total_amount from sales as sale join in_force on source_module = 'pos_sale' and source_id = sale.id::text
    join journal_lines on journal_entry_id = in_force.id join accounts on accounts.id = account_id
    where payment_status = 'completed' and account_code in ('4100', '2200')
    group by sale.id having sum(credit - debit) <> total_amount`,
  'a tagged entry is not in one VAT return': `
    select entry_number || ' of ' || entry_date || ': ' || count(vat_returns.id) from entry
    left join vat_returns on vat_returns.book_id = $1 and entry_date between period_start and period_end and status = 'finalised'
    where exists (select from journal_lines where journal_entry_id = entry.id and tax_code is not null)
    group by entry_number, entry_date having count(vat_returns.id) <> 1`,
  'a VAT return is not what was booked': `
    select period_start || ': ' || field_20 || ', ' || field_5 || ' for ' || vat || ', ' || revenue
    from vat_returns cross join lateral (
      select
        coalesce(sum(credit - debit) filter (where is_vat_account), 0) as vat,
        coalesce(sum(credit - debit) filter (where account_code = '4100'), 0) as revenue
      from entry join journal_lines on journal_entry_id = entry.id join accounts on accounts.id = account_id
      where entry_date between period_start and period_end) as booked
    where book_id = $1 and (field_20 <> vat or field_5 <> revenue)`,
  'the rent was not posted once a week': `
    select next_run_date || ': ' || count(entry.id) from recurring_journals as rent
    left join entry on source_module = 'recurring' and split_part(source_id, ':', 1) = rent.id::text
    where rent.book_id = $1
    group by rent.id having (next_run_date - date '${RENT_FROM}') / 7 <> count(entry.id)`,
  'a bank line is not what the books say': `
    select said.reference || ': ' || amount from bank_transactions as said
    join bank_accounts as bank on bank.id = bank_account_id and book_id = $1
    left join journal_lines on bank_transaction_id = said.id
    group by said.id having not is_reconciled or sum(debit - credit) is distinct from amount`,
  'the bank knows nothing of an entry': `
    select entry_number || ' of ' || source_module from in_force join journal_lines on journal_entry_id = in_force.id
    join accounts on accounts.id = account_id
    where account_code = '1100' and bank_transaction_id is null`,
}

/** What must never be, in words and with an example. */
export async function faultsOf(backend: Backend, book: string): Promise<string[]> {
  const faults = []
  // One after another, so the texts come in the order of FAULTS.
  for (const [fault, query] of Object.entries(FAULTS)) {
    // `entry` narrows the journal to this book. It also names `$1` for those queries that do not,
    // as Postgres refuses a parameter that the statement never uses. `in_force` leaves out
    // reversals and what they reversed: if B reverses A and C books the same sale anew, C alone is
    // in force and the sale counts one entry.
    const found = await read<Record<string, string>>(
      backend,
      `with entry as (select * from journal_entries where book_id = $1), in_force as (
         select * from entry where reverses_id is null and not exists (
           select from journal_entries as reversal where reversal.reverses_id = entry.id))
       ${query}`,
      book,
    )
    // The first column is the example, whatever its name, so a query in FAULTS must select the
    // telling value first. At most three are shown, joined by commas.
    if (found.length > 0) faults.push(`${fault}: ${found.slice(0, 3).map((row) => Object.values(row)[0])}`)
  }
  return faults
}

/** What the office's own checks accuse of books that are sound. */
export async function alarmsOf(backend: Backend, book: string, from: string, to: string): Promise<string[]> {
  // Five checks become one column of texts, with the name of the check in front. An unmatched bank
  // line is an alarm by being there, while the other checks must show a difference: a variance of
  // 0 is none, one of 0.01 is. Forensic figures that are not named here are ignored.
  // `ledger_audit` is given the book alone, the others the span of days too.
  const alarms = await read<{ alarm: string }>(
    backend,
    `select 'audit: ' || (found ->> 'key') as alarm from jsonb_array_elements(ledger_audit($1) -> 'equations') as found
     where not (found -> 'is_equal')::boolean
     union all
     select 'tie-out: ' || found::text from jsonb_array_elements(pos_tie_out($1, $2, $3) -> 'days') as found
     where (found -> 'variance')::numeric <> 0
     union all
     select 'bank: ' || found::text from jsonb_array_elements(unmatched_bank_lines($1, $2, $3) -> 'lines') as found
     union all
     select 'day end: ' || found::text from jsonb_array_elements(cash_banking_days($1, $2, $3)) as found
     where found -> 'banked' <> found -> 'counted'
     union all
     select 'forensic: ' || name || ' ' || figure from jsonb_each_text(forensic_figures($1, $2, $3)) as found(name, figure)
     where name in ('unfunded', 'vatVariance', 'vatMismatches', 'unpostedSales', 'unbalancedSales', 'subtotalMismatches')
       and figure::numeric <> 0`,
    book,
    from,
    to,
  )
  return alarms.map(({ alarm }) => alarm)
}

/** What an account of the books holds, and what it must hold by those who know. What the bank holds, it says itself. */
const ACCOUNTS: Record<string, { account: string; known: string }> = {
  'in the bank': { account: '1100', known: 'null' },
  'owed by clients': {
    account: '1300',
    known: `
      (select coalesce(sum(total_amount), 0) from sales_invoices where book_id = $1 and voided_at is null)
      - (select coalesce(sum(amount), 0) from credit_notes where book_id = $1 and status = 'posted')
      - (select coalesce(sum(amount), 0) from payments_received where book_id = $1)`,
  },
  'owed to suppliers': {
    account: '2100',
    known: `
      (select coalesce(sum(total_cost), 0) from purchase_invoices where book_id = $1)
      - (select coalesce(sum(amount), 0) from creditor_payments where book_id = $1)`,
  },
  'in petty cash boxes': {
    account: '1020',
    known: '(select sum(current_balance) from petty_cash_accounts where book_id = $1)',
  },
  'taken off assets': {
    account: '1190',
    known: `(select -coalesce(sum(accumulated_depreciation), 0) from fixed_assets where book_id = $1 and not is_disposed)`,
  },
  // Drawers whose floats were paid out have nothing to bank, and lack it until somebody fills them up.
  'in cash': {
    account: '1010',
    known: `
      (select coalesce(sum(amount), 0) from payments_received where book_id = $1 and method = 'cash')
      - (select coalesce(sum(amount), 0) from creditor_payments as paid
         where book_id = $1 and method = 'Cash' and not exists (select from drawer_payouts where id = paid.id))
      + (select coalesce(sum(least(cash_counted - opening_float, 0)), 0)
         from day_end_closures join branches on branches.id = branch_id where book_id = $1)`,
  },
}

/**
 * Gives both sides under the same names, so that a caller can compare them whole. `known['in the
 * bank']` is null and must first be replaced by the sum of the bank's lines.
 */
export async function balancesOf(backend: Backend, book: string) {
  const booked: Record<string, number> = {}
  const known: Record<string, number> = {}
  for (const [name, { account, known: sum }] of Object.entries(ACCOUNTS)) {
    // The sum is put into the SQL as text, where `$1` is still the book. For cash, a day end adds
    // just what the drawer lacked: 300 counted against a float of 500 gives `least(-200, 0)`,
    // which is -200, while 900 counted gives 0, since that surplus goes to the bank.
    const [found] = await read<{ booked: number; known: number }>(
      backend,
      `select balance::float as booked, (${sum})::float as known from accounts where book_id = $1 and account_code = '${account}'`,
      book,
    )
    // An account that the book lacks fails here instead of passing for 0.
    booked[name] = found!.booked
    known[name] = found!.known
  }
  // Each posting of goods rounds to a cent.
  const [stock] = await read<{ difference: number; postings: number }>(
    backend,
    `select
       (select balance::float from accounts where book_id = $1 and account_code = '1310')
       - (select sum(quantity * average_cost)::float from branch_stock join branches on branches.id = branch_id where book_id = $1)
         as difference,
       (select count(*)::int from journal_lines join accounts on accounts.id = account_id
        where book_id = $1 and account_code = '1310') as postings`,
    book,
  )
  // Allows a cent for each posting and one more. With 9 postings a difference of 0.07 is within
  // 0.10 and becomes 0, while 0.12 stays as it is and fails the comparison.
  booked['on the shelves'] =
    Math.abs(stock!.difference) <= 0.01 * (stock!.postings + 1) ? 0 : stock!.difference
  // `booked` holds a difference here, not a balance, so the two sides agree at 0.
  known['on the shelves'] = 0
  return { booked, known }
}
