/*
 * Checks a club after its drill by reading the database in several independent ways. clubSums
 * gives two records with the same keys, one of what is stored and one of what it has to equal,
 * taken from another table or from the club's done. clubFaults gives sentences about broken rules,
 * and an empty list when there are none. Both should run when the tills' queues and the office are
 * finished, since a sale on its way is already in done but not yet in the tables.
 */
import { roundCents } from '@/shared/money'
import type { Backend } from '../backend/testing'
import type { Club } from './club'

/*
 * What members have, owe and were promised, each by sums of its own over what is stored.
 */

const BOOKED = (account: string) => `
  (select coalesce(sum(debit - credit), 0) from journal_lines join accounts on accounts.id = account_id
   join accounting_books as book on book.id = accounts.book_id
   where book.customer_id = $1 and account_code = '${account}')`

/**
 * Only sales with a patron count, as the join drops the others. Of a split sale just the part paid
 * by this method is added.
 */
const PAID_BY = (method: string) => `
  (select coalesce(sum(amount), 0) from pos_payments join sales on sales.id = sale_id
   join branches on branches.id = branch_id join patrons on patrons.id = patron_id
   where branches.customer_id = $1 and payment_status = 'completed' and pos_payments.payment_method = '${method}')`

/** Rows of wallets and accounts. */
const MOVED = (kind: 'wallet' | 'account', which = 'true') => `
  (select coalesce(sum(amount), 0) from patron_${kind}_transactions as moved join patron_${kind}s as own on own.id = ${kind}_id
   where customer_id = $1 and ${which})`

/**
 * Two SQL expressions for each name, both with the customer's id as $1. The signs make them
 * comparable: the books add debit minus credit, so a wallet loaded with 50 stands there as -50 and
 * is turned round. A charge of 30 lowers a wallet by 30 but raises an account by 30, hence the
 * minus for wallets only. Loads and settlements are no charges and are left out, and on accounts a
 * movement with a payment method is a payment.
 */
const SUMS: Record<string, [stored: string, known: string]> = {
  'wallets in the books': [`-${BOOKED('2320')}`, MOVED('wallet')],
  'debts in the books': [
    BOOKED('1300'),
    `(select sum(balance) from patron_accounts where customer_id = $1)
     + (select coalesce(sum(total_amount), 0) from sales_invoices join accounting_books as book on book.id = book_id
        where book.customer_id = $1 and voided_at is null)
     - (select coalesce(sum(amount), 0) from credit_notes join accounting_books as book on book.id = book_id
        where book.customer_id = $1 and status = 'posted')`,
  ],
  'charges to wallets': [
    `-${MOVED('wallet', `transaction_type not in ('admin_credit', 'settlement_voucher')`)}`,
    PAID_BY('wallet'),
  ],
  'charges to accounts': [MOVED('account', 'moved.payment_method is null'), PAID_BY('account')],
}

/** In cents, and what people remember beside it. */
export async function clubSums(backend: Backend, { id, done, program }: Club) {
  const stored: Record<string, number> = {}
  // Amounts were added up as floating-point numbers and are rounded to whole cents before they are
  // compared. What the office gave counts as stamps under a stamp card: 12 from sales and 4 by
  // hand must be 16 stamps and 0 points.
  const known: Record<string, number> = {
    'loaded by hand': roundCents(done.loaded),
    'paid at the office': roundCents(done.paid),
    'points by hand': program === 'stamp_card' ? 0 : done.given,
    stamps: done.stamps + (program === 'stamp_card' ? done.given : 0),
  }
  // The cast makes the driver give a number, where a numeric would come as text and never equal
  // one.
  const read = async (sum: string) =>
    (await backend.context.db.query<{ sum: number }>(`select (${sum})::float as sum`, [id])).rows[0]!.sum
  for (const [name, [one, other]] of Object.entries(SUMS)) {
    stored[name] = await read(one)
    // Known here means a second reading of the database, not anybody's memory.
    known[name] = await read(other)
  }
  stored['loaded by hand'] = await read(MOVED('wallet', `transaction_type = 'admin_credit'`))
  // Payments lower the debt and are stored below 0, while done.paid is positive.
  stored['paid at the office'] = await read(`-${MOVED('account', 'moved.payment_method is not null')}`)
  // Points from sales are left out, because done.given holds only the gifts.
  stored['points by hand'] = await read(
    `select coalesce(sum(points_change), 0) from loyalty_transactions join patrons on patrons.id = patron_id
     where customer_id = $1 and transaction_type = 'adjust'`,
  )
  // Adds up all cards whatever their state, so the stamps of a full card have to stay on it.
  stored.stamps = await read(
    'select coalesce(sum(stamps_collected), 0) from loyalty_stamp_cards where customer_id = $1',
  )
  return { stored, known }
}

/**
 * Each query gives one row of text for each breach and none when all is well. Left joins and
 * coalesce let an account without movements count as 0. A store must be owed what it sold by
 * wallet or paid online, plus what was spent there from vouchers that came out of a wallet: 80 and
 * 20 make 100. The recursion follows the remainders of such vouchers through their parents, and
 * each sum has its own lateral join so that rows do not multiply one another.
 */
const FAULTS: Record<string, string> = {
  'a wallet is below 0': `
    select wallet.id || ': ' || sum(amount) from patron_wallets as wallet
    join patron_wallet_transactions on wallet_id = wallet.id
    where customer_id = $1 group by wallet.id having sum(amount) < 0`,
  'an account is not its movements': `
    select account.id || ': ' || balance || ', ' || coalesce(sum(amount), 0) from patron_accounts as account
    left join patron_account_transactions on account_id = account.id
    where customer_id = $1 group by account.id having balance <> coalesce(sum(amount), 0)`,
  'points are not their movements': `
    select patrons.id || ': ' || loyalty_points || ', ' || coalesce(sum(points_change), 0) from patrons
    left join loyalty_transactions on patron_id = patrons.id
    where customer_id = $1 group by patrons.id having loyalty_points <> coalesce(sum(points_change), 0)`,
  'a store is owed something else': `
    with recursive from_wallet as (
      select voucher_id as id from internal.voucher_links
      union
      select rest.id from from_wallet join refund_vouchers as rest on parent_voucher_id = from_wallet.id
    )
    select name || ': ' || owed || ', ' || paid || ' + ' || by_voucher
    from branches
    cross join lateral (
      select coalesce(sum(amount), 0) as owed from internal.app_redemptions where branch_id = branches.id) as settled
    cross join lateral (
      select coalesce(sum(amount), 0) as paid from pos_payments join sales on sales.id = sale_id
      where branch_id = branches.id and payment_status = 'completed'
        and pos_payments.payment_method in ('wallet', 'paid_online')) as sold
    cross join lateral (
      select coalesce(sum(discount_amount), 0) as by_voucher
      from voucher_redemptions join from_wallet on from_wallet.id = refund_voucher_id
      where branch_id = branches.id and sale_id is not null) as spent
    where customer_id = $1 and owed <> paid + by_voucher`,
}

/** What must never be, in words and with an example. */
export async function clubFaults(backend: Backend, { id, members }: Club): Promise<string[]> {
  const { db } = backend.context
  const faults = []
  for (const [fault, query] of Object.entries(FAULTS)) {
    const { rows } = await db.query<Record<string, string>>(query, [id])
    // Three examples at most, each the single column of its row.
    if (rows.length > 0) faults.push(`${fault}: ${rows.slice(0, 3).map((row) => Object.values(row)[0])}`)
  }
  // Only completed requests count; a member who is still waiting may keep his name.
  const { rows: forgotten } = await db.query<{ id: string }>(
    `select patron_id as id from patron_deletion_requests where customer_id = $1 and status = 'completed'`,
    [id],
  )
  const names = members
    .filter((member) => forgotten.some((gone) => gone.id === member.id))
    .map(({ name }) => name)
  // Without names the pattern below would be empty and match nearly every row.
  if (names.length === 0) return faults
  const { rows: tables } = await db.query<{ name: string }>(
    `select format('%I.%I', schemaname, tablename) as name from pg_tables where schemaname in ('public', 'internal')`,
  )
  // A single query over all tables. Casting a whole row to text searches every column at once,
  // including those added later, and \M demands that the word ends where the name does. Each table
  // is reported once, however many rows still hold a name.
  const { rows: left } = await db.query<{ place: string }>(
    tables
      .map(({ name }) => `select distinct '${name}' as place from ${name} as kept where kept::text ~ $1`)
      .join(' union all '),
    [`(${names.join('|')})\\M`],
  )
  return [...faults, ...left.map(({ place }) => `a deleted name is in ${place}`)]
}
