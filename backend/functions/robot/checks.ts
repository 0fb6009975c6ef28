/*
 * Asks the database a fixed list of questions, each an SQL query that gives a row for each fault,
 * and turns the answers into outcomes to be shown as text. The queries are plain data: the
 * generator at the end wraps each one in the same counting query, so an empty result means that
 * the rule holds. Those over sales, stock movements and journals look at a random sample of stores
 * or books and at recent rows only. Outcomes come one by one in the order of the list. A query
 * that fails, or whose turn comes too late, gives an outcome with an error and doesn't end the
 * run.
 */
import type { AskCall } from '../runtime/define'
import type { Severity } from './findings'

/**
 * Borrowed from `AskCall`, so that the reader handed in here keeps the same signature as the one
 * that server functions get.
 */
type Look = AskCall<unknown>['read']

/** What has to be true of the whole database, whoever trades in it. */
export interface Check {
  /** By this the short audit names it. */
  key: string
  /**
   * The area under which the outcome is filed; several checks may share one.
   */
  module: string
  name: string
  severity: Severity
  proposedFix: string
  /** Answers a row for each fault, named by `what`. */
  faults: string
  /**
   * Values for `$1` and onwards in `faults`. Left out where the query has no placeholders.
   */
  params?: readonly unknown[]
}

/**
 * Older days were looked at by earlier runs. So many stores a run, others each time, take a busy platform half a second; going by
 * store and day keeps to the index.
 */
const RECENT = `interval '2 days'`
/**
 * The order is drawn anew for each query, so two checks of one run see different stores, and a
 * fault found today may not be named tomorrow though it is still there. With 50 rows or fewer the
 * whole table is looked at.
 */
const SOME = 'order by random() limit 50'
/**
 * The sample keeps the name `branches`, so the rest of a query can join and filter as if it read
 * the table itself.
 */
const SOME_BRANCHES = `(select * from branches ${SOME}) as branches`
/**
 * Gives one row per recent sale, next to its store. The store's columns are reached as `branches`
 * and those of the sale as `sale`; a store without recent sales drops out, because a cross join
 * keeps no empty partner.
 */
const RECENT_SALES = `${SOME_BRANCHES} cross join lateral (
  select * from sales where branch_id = branches.id and created_at > now() - ${RECENT}) as sale`

/** Tables without which no shop can trade, by area. */
const TABLES = {
  company:
    'customers branches franchisees regions terminals profiles user_roles user_assignments user_permissions',
  goods: `products product_categories branch_products product_variants product_barcodes department_groups modifier_groups
    modifier_items combos combo_groups recipe_items price_levels`,
  stock: `branch_stock stock_movements stock_adjustments stocktakes transfer_headers stock_issues grv_headers purchase_orders
    production_batches stock_points`,
  sales: `sales sale_items sale_modifiers order_items pos_payments order_discounts waiter_tips refunds voids refund_vouchers
    reservations`,
  day: `cash_register_sessions terminal_floats terminal_shift_closures day_end_closures cash_reconciliations cash_counts
    drawer_payouts day_end_audit_log late_sales_reconciliation_queue`,
  books: `accounting_books accounts journal_entries journal_lines vat_returns bank_transactions sales_invoices
    payments_received credit_notes purchase_invoices creditor_payments fin_customers fin_suppliers`,
  members:
    'patrons patron_accounts patron_wallets patron_account_transactions patron_wallet_transactions vouchers',
  platform: 'platform_settings audit_logs security_audit_log events support_tickets terminal_heartbeats',
}
/**
 * The lists run over several lines, so they are split at any run of blanks or line breaks. Without
 * the trim, a blank at either end would give an empty name, which would then be looked up as a
 * table. The length of this list also stands in the name of the first check, so a new table needs
 * only its word above.
 */
const EXPECTED_TABLES = Object.values(TABLES).flatMap((names) => names.trim().split(/\s+/))

/**
 * Each query is put inside `with fault as (...)`, so it has to be a single select without a
 * semicolon, with a column called `what`; in a union the first select names it. A comparison with
 * null gives no row: a sale without a terminal passes the check of places, while a missing payment
 * has to be made 0 by `coalesce`, so that a completed sale of 115 without payments counts as a
 * fault. The cast of `source_id` to uuid stands inside a `case`, so that it is tried for sales of
 * the till alone.
 */
export const CHECKS: readonly Check[] = [
  {
    key: '1_tables',
    module: 'schema_audit',
    name: `All ${EXPECTED_TABLES.length} tables that shops need are there`,
    severity: 'critical',
    proposedFix: 'Load the schema of this release',
    faults: 'select name as what from unnest($1::text[]) as name where to_regclass(name) is null',
    params: [EXPECTED_TABLES],
  },
  {
    key: '2_row_rules',
    module: 'schema_audit',
    name: 'Every table that pages reach has its row rules',
    severity: 'critical',
    proposedFix: 'Give the table a row in the access list and load its rules',
    faults: `select relname as what from pg_class
             where relnamespace in ('public'::regnamespace, 'access'::regnamespace) and relkind = 'r' and not relrowsecurity`,
  },
  {
    key: '3_triggers',
    module: 'schema_audit',
    name: 'No trigger or key is switched off',
    severity: 'critical',
    proposedFix: 'Switch it on again, and look at what was written meanwhile',
    faults: `select tgrelid::regclass || ': ' || tgname as what from pg_trigger where tgenabled not in ('O', 'A')
             union all select conrelid::regclass || ': ' || conname from pg_constraint where not convalidated`,
  },
  {
    key: '4_administrators',
    module: 'data_integrity',
    name: 'Every active company has somebody who administers it',
    severity: 'high',
    proposedFix: 'Invite its owner again',
    faults: `select name as what from customers
             where is_active and not is_demo and created_at < now() - interval '1 day' and not exists (
               select from user_assignments as work join user_roles as post using (user_id)
               where work.customer_id = customers.id and role = 'customer_admin')`,
  },
  {
    key: '5_sales_and_payments',
    module: 'data_integrity',
    name: 'Completed sales of the last two days are paid to the cent',
    severity: 'high',
    proposedFix: 'Open the balance audit of the branch',
    faults: `select branches.name || ': ' || coalesce(order_number, sale.id::text) as what
             from ${RECENT_SALES}
             where order_status = 'completed' and payment_status = 'completed' and not sale.is_historical
               and total_amount <> (select coalesce(sum(amount), 0) from pos_payments where sale_id = sale.id)`,
  },
  {
    key: '6_places',
    module: 'relationships',
    name: 'Sales of the last two days name terminals and goods of their own company',
    severity: 'critical',
    proposedFix: 'Find out which request named them, and close that way',
    faults: `select distinct branches.name || ': ' || coalesce(order_number, sale.id::text) as what
             from ${RECENT_SALES}
             left join terminals on terminals.id = sale.terminal_id
             left join sale_items as item on item.sale_id = sale.id left join products on products.id = item.product_id
             where terminals.branch_id <> branches.id or products.customer_id <> branches.customer_id`,
  },
  {
    key: '7_stock',
    module: 'stock_integrity',
    name: 'Goods that moved in the last two days are as many as their last movement left',
    severity: 'high',
    proposedFix: 'Open the record card of the product, and count it',
    faults: `select branches.name || ': ' || products.name as what
             from ${SOME_BRANCHES}
             cross join lateral (
               select distinct on (product_id) product_id, balance_after from stock_movements
               where branch_id = branches.id and created_at > now() - ${RECENT}
               order by product_id, created_at desc, id desc
             ) as latest
             join branch_stock as stock on stock.branch_id = branches.id and stock.product_id = latest.product_id
             join products on products.id = latest.product_id
             where balance_after <> quantity`,
  },
  {
    key: '8_journals',
    module: 'finance',
    name: 'Journals of the last two days balance',
    severity: 'critical',
    proposedFix: 'Reverse the entry and post its source again',
    faults: `select accounting_books.name || ': ' || coalesce(entry_number, entry.id::text) as what
             from (select * from accounting_books ${SOME}) as accounting_books cross join lateral (
               select * from journal_entries where book_id = accounting_books.id and entry_date > current_date - 2) as entry
             where (select sum(debit - credit) from journal_lines where journal_entry_id = entry.id) <> 0`,
  },
  {
    key: '9_unposted',
    module: 'finance',
    name: 'The books could take all that was sold and paid',
    severity: 'high',
    proposedFix: 'Mend the reason, then post again in the ledger audit of the book',
    // What a company had that is gone by now is missing nowhere.
    faults: `select source_module || ': ' || coalesce(reason, source_id) as what from internal.unposted_sources
             where case when source_module = 'pos_sale' then exists (select from sales where id = source_id::uuid) else true end`,
  },
  {
    key: '10_books',
    module: 'business_rules',
    name: 'Every active store sells into a book of its own company',
    severity: 'high',
    proposedFix: 'Link the store to a book',
    faults: `select branches.name as what from branches join accounting_books as book on book.id = book_id
             where branches.is_active and book.customer_id <> branches.customer_id`,
  },
  {
    key: '11_timed_jobs',
    module: 'event_system',
    name: 'What runs by the clock did so within the last hours without a failure',
    severity: 'high',
    proposedFix: 'See the jobs in the telemetry of the platform',
    faults: `select job as what from internal.job_runs where hour > now() - interval '2 hours' and failures > 0`,
  },
  {
    key: '12_open_doors',
    module: 'governance',
    name: 'Nobody administers two companies, but for operators',
    severity: 'high',
    proposedFix: 'Ask both companies, and end one of the two assignments',
    faults: `select coalesce(email, user_id::text) as what
             from user_assignments as work join user_roles as post using (user_id) left join profiles on profiles.id = user_id
             where role = 'customer_admin'
             group by user_id, email having count(distinct work.customer_id) > 1`,
  },
]

/**
 * Used twice, for the slice in SQL and for the number that is left over in the text; both have to
 * agree, or the count of those not named would be wrong.
 */
const MOST_NAMED = 5

/**
 * Either `error` is null and `found` tells the result, or `error` has the reason and `found` is
 * empty. An empty `found` therefore doesn't mean that there were no faults.
 */
export interface Outcome {
  check: Check
  /** "none", or how many faults there are and the first of them. */
  found: string
  /**
   * Set when the check could not be carried out. Faults that were found are no error.
   */
  error: string | null
}

/** A server function is cut off after 150 s, and the robot has yet to trade. */
const TIME_MS = 45_000

/** One after the other, each in a short query of its own, so that tills wait for none of them long. */
export async function* look(read: Look): AsyncGenerator<Outcome> {
  // The body of a generator starts with the first request for a value, so the clock starts then,
  // and it also runs while the caller deals with an outcome.
  const until = Date.now() + TIME_MS
  for (const check of CHECKS) {
    try {
      // Thrown inside the `try`, so each check that is left still gives an outcome with this
      // reason and none is silently missing. The time is looked at between queries only; one that
      // has begun is not cut short here.
      if (Date.now() > until) throw new Error('The database was too busy, so there was no time left')
      // An aggregate without `group by` gives exactly one row even when there are no faults, which
      // is why `row!` below holds. The count is cast because `count(*)` is a bigint, which drivers
      // may hand over as a string.
      const [row] = await read<{ count: number; named: string[] | null }>(
        `with fault as materialized (${check.faults})
         select count(*)::integer as count, (array_agg(what order by what))[1:${MOST_NAMED}] as named from fault`,
        check.params,
      )
      // `array_agg` over no rows gives null, not an empty list. `named` is therefore read only
      // where `count` is above 0.
      const { count, named } = row!
      // With 7 faults the text is "7: a, b, c, d, e and 2 more"; with exactly 5 all are named and
      // nothing is added.
      const more = count > MOST_NAMED ? ` and ${count - MOST_NAMED} more` : ''
      yield { check, found: count ? `${count}: ${named!.join(', ')}${more}` : 'none', error: null }
    } catch (error) {
      // Keeps a query that fails, for instance because a table isn't there, from hiding the checks
      // after it.
      yield { check, found: '', error: error instanceof Error ? error.message : String(error) }
    }
  }
}
