/*
 * Tries out where access ends between branches, companies, roles and people by running the same
 * generated statements as different persons. Each test fills the tables inside `undone`, passes
 * the statements or changed copies of the rows to `tryAll`, and reads the outcomes by position, so
 * an outcome belongs to the statement with the same index. An outcome is true, false or the text
 * of an error, and the tests differ in what they make of the text. What the roles may do is
 * written down as phrases that the code builds again from the outcomes. Nothing is kept between
 * the tests, which share only the open database.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Database, Sql } from '../db/database'
import { SERVER } from '../identity'
import {
  allowCopies,
  BRANCH,
  COMPANY,
  fillTables,
  id,
  insertOf,
  NEIGHBOUR,
  OPEN_PATH,
  OTHER_BRANCH,
  openCompanies,
  signedIn,
  tryAll,
  undone,
} from './fixtures'
import type { AccessEntry } from './list'

let db: Database
beforeAll(async () => {
  db = await openCompanies()
})
afterAll(() => db.close())

/** Somebody who works at the second branch alone. */
async function hire(sql: Sql, role: string) {
  // `openBranch` gives the same id to its first person, so the two helpers cannot both be used
  // within one transaction.
  const person = id(90)
  await sql.query(`insert into profiles (id, email) values ($1, 'second@example.com')`, [person])
  await sql.query('insert into user_roles (user_id, role) values ($1, $2)', [person, role])
  await sql.query('insert into user_assignments (user_id, customer_id, branch_id) values ($1, $2, $3)', [
    person,
    COMPANY,
    OTHER_BRANCH,
  ])
  return signedIn(person)
}

/** The same row once more. One table knows a single row, called "true". */
const another = (row: Record<string, unknown>) => (typeof row.id === 'string' ? { ...row, id: id(99) } : row)

/** A part goes with its whole, and so do the rights on it. */
const PARTS = `
  select part.relname as part, whole.relname as whole
  from pg_constraint key join pg_class part on part.oid = conrelid join pg_class whole on whole.oid = confrelid
  where contype = 'f' and confdeltype = 'c'`

/** The branch of such a row is only where it began: all go on with it, and know each other by name. */
const SHARED = [
  ...['fin_customers', 'fin_suppliers', 'patrons', 'patron_accounts', 'patron_account_transactions'],
  ...['voucher_redemptions', 'stock_units', 'stock_batches', 'profiles', 'user_assignments'],
]

test.each(['cashier', 'branch_manager', 'franchisee_admin'])(
  'keeps the %s of one branch from every row of another, and from the lines of its documents',
  async (role) => {
    await undone(db, async (sql) => {
      const person = await hire(sql, role)
      const { tries, filled } = await fillTables(sql)
      const outcomes = await tryAll(
        sql,
        person,
        tries.map(({ statement }) => statement),
      )
      const reached = new Set<string>()
      const wrong: string[] = []
      for (const [at, { entry, command }] of tries.entries()) {
        // Only a clear false counts as kept out. An error text goes on as if the row had been
        // reached, so that an unexpected failure shows up instead of hiding a gap.
        if (outcomes[at] === false) continue
        reached.add(`${command} ${entry.table}`)
        const { row } = filled.find(({ table }) => table === entry.table)!
        // A row belongs to a branch if it has one of these two columns, even when the value is
        // null. Tables without them are judged only through the whole they are part of, in the
        // loop below.
        const isOfBranch = 'branch_id' in row || 'store_id' in row
        const isOpen = entry[command].some(({ level }) => level === 'anon')
        if (isOfBranch && !isOpen) wrong.push(`${command} ${entry.table}`)
      }
      // Lines of a document often have no branch of their own. If this person cannot read the
      // document, he must not read its lines either. `PARTS` finds such pairs by foreign keys that
      // delete in cascade, and a whole that has no statement among the tries is passed over, since
      // nothing is known about its reach.
      for (const { part, whole } of (await sql.query<{ part: string; whole: string }>(PARTS)).rows) {
        const isHidden = tries.some(({ entry }) => entry.table === whole) && !reached.has(`select ${whole}`)
        if (isHidden && reached.has(`select ${part}`)) wrong.push(`select ${part} without its ${whole}`)
      }
      // The second word of each line is the table that was reached. For "select sale_items without
      // its sales" that is sale_items, so an exception in `SHARED` has to name the part and not
      // the whole.
      expect(wrong.filter((line) => !SHARED.includes(line.split(' ')[1]!))).toEqual([])
    })
  },
)

// Triggers that run before a row is written run before the row rules as well: what they say reaches anybody.
test('tells nobody by its refusals what other companies have', async () => {
  // Looks for functions that run with their owner's rights, raise an exception, never mention
  // `access.` in their source and serve a trigger that fires before the write, which is what bit 2
  // of `tgtype` stands for. Such a function could read rows the caller may not see and tell him
  // about them in its message.
  const talkative = await db.query(`
    select proname as name from pg_proc
    where prosecdef and prosrc like '%raise exception%' and prosrc not like '%access.%'
      and exists (select from pg_trigger where tgfoid = pg_proc.oid and tgtype & 2 = 2)`)
  expect(talkative.rows).toEqual([])

  await undone(db, async (sql) => {
    const { filled } = await fillTables(sql)
    // In this mode ordinary triggers and foreign key checks fire, as they do for real writes.
    // Under `replica` they would be skipped and could refuse nothing. `local` ends the setting
    // with the transaction.
    await sql.exec('set local session_replication_role = origin')
    const copies = filled.map(({ home, row }) => insertOf(home, another(row)))
    const outcomes = await tryAll(sql, signedIn(NEIGHBOUR), copies)
    const said = filled.map(({ table }, at) => `${table}: ${outcomes[at]}`)
    // True and false are both fine here. Text means that something other than the access rules
    // answered the neighbour, so those lines are listed with their table and message.
    expect(said.filter((_, at) => typeof outcomes[at] === 'string')).toEqual([])
  })
})

/** What Postgres takes for such a value, and no program can read. */
const UNREADABLE: Record<string, string[]> = {
  numeric: ['NaN', '-1e999'],
  date: ['infinity', '20000-01-01'],
  'timestamp with time zone': ['-infinity', '20000-01-01'],
}

test('takes nothing for an amount or a time that is none', async () => {
  await undone(db, async (sql) => {
    const { filled } = await fillTables(sql)
    // Each statement spoils one column of an otherwise complete row. A row with three numeric
    // columns and one date gives eight of them, two values for each column, and column types
    // without an entry in `UNREADABLE` give none. To JavaScript, -1e999 is minus infinity,
    // although `numeric` without a set precision can hold it.
    const tries = filled.flatMap(({ home, row, columns }) =>
      columns.flatMap(({ name, type }) =>
        (UNREADABLE[type] ?? []).map((value) => ({
          what: `${home}.${name} ${value}`,
          statement: insertOf(home, { ...another(row), [name]: value }),
        })),
      ),
    )
    const outcomes = await tryAll(
      sql,
      SERVER,
      tries.map(({ statement }) => statement),
    )
    // The refusal has to come from a constraint with `_finite` in its name or from an overflow. A
    // row that was accepted, and one refused for any other reason, both count as taken, because
    // the latter says nothing about the value.
    const taken = tries.filter((_, at) => !/_finite|overflow/.test(String(outcomes[at])))
    expect(taken.map(({ what }) => what)).toEqual([])
  })
})

/** From the owner down. All but him and the head of the region work at one branch alone. */
const ROLES: Record<string, [role: string, branch: string | null]> = {
  owner: ['customer_admin', null],
  partner: ['customer_admin', BRANCH],
  franchisee: ['franchisee_admin', BRANCH],
  region: ['regional_manager', null],
  manager: ['branch_manager', BRANCH],
  cashier: ['cashier', BRANCH],
}

/**
 * The keys are names from `ROLES` in the order they stand there, because the roles are tried and
 * collected in that order. Whoever adds or moves a role has to change these keys too, or the
 * results fall back to bare lists of names and no longer match the phrases below.
 */
const GROUPS: Record<string, string> = {
  'owner partner franchisee region manager cashier': 'staff',
  'owner partner franchisee region manager': 'managers',
  'owner partner franchisee': 'administrators',
  'owner region': 'head office',
}

/**
 * These words make up the phrases in `MAY` and `MAY_ONCE_SOLD`, whose keys must match the built
 * text letter by letter. Within a phrase the verbs follow the order of the tried statements, not
 * the order here.
 */
const VERBS = { select: 'read', insert: 'add', update: 'change', delete: 'remove' }

/**
 * Who does what with the rows of his equals, and adds rows of his own. Where it is another matter with those of
 * superiors, that is said. Whoever adds a table decides it here; one that stands nowhere is closed to all.
 */
const MAY: Record<string, string> = {
  'staff add': `
    academy_progress bi_saved_views onboarding_completion_audit signup_onboarding_checklist support_tickets
    terminal_access_logs zippie_help_sessions`,
  'staff read': `
    accounting_books branch_collection_blocked_ranges branch_collection_time_slots
    branch_online_order_settings branch_payment_methods branch_trading_hours catalogue_versions
    company_options customer_app_settings day_end_closure_tombstones delivery_note_items discount_rules
    drawer_payouts empties_returns external_order_items external_orders grv_line_units kitchen_events
    order_versions picking_slip_line_units picking_slip_lines picking_slips platform_order_items
    platform_orders print_jobs profiles refund_lines refunds regions shift_checklists stock_allocations
    stock_batches stock_movements stock_unit_events stock_unit_identifiers stock_units tax_codes
    terminal_floats units_of_measure user_assignments voucher_redemptions waiter_tips
    woocommerce_order_items woocommerce_orders yoco_config zapper_config`,
  'staff read, add': `
    stock_adjustments stocktake_events`,
  'staff read, add, change': `
    delivery_orders reservations`,
  'staff read, change': `
    delivery_notes stocktake_items`,
  'staff read, add, change, remove': `
    document_line_units prep_sheet_items prep_sheets production_batch_ingredients
    production_batches quote_items quotes sales_order_lines sales_orders stock_issue_items stock_issues
    stock_location_transfer_lines stock_location_transfers transfer_headers transfer_lines`,
  'staff read; managers add': `
    cash_reconciliations day_end_closures trading_day_overrides voids`,
  'staff read; owner change': `
    customers`,
  'staff read; owner add; managers (of superiors owner) change': `
    staff_attendance`,
  'staff read; owner remove': `
    product_price_level_prices`,
  'staff read; managers change': `
    woocommerce_stores`,
  'staff read; managers add, change': `
    cash_register_sessions hdc_sessions terminal_shift_closures`,
  'staff read; owner add, change, remove': `
    commissary_transfer_headers deposit_items franchisees price_levels tenant_themes`,
  'staff read; managers add, change, remove': `
    barcode_labels branch_printers branch_products branch_stock branch_trading_schedules client_addresses department_groups
    document_layouts fin_suppliers floor_fixtures floor_sections grv_headers grv_lines held_orders
    hr_departments kitchen_stations order_discounts pos_payments print_document_templates product_barcodes
    product_bundles product_categories product_groups product_modifier_groups product_units product_variants
    products purchase_order_items purchase_orders receipt_templates reorder_levels sale_items sale_modifiers
    sales sales_reps stock_location_inventory stock_locations stock_points woocommerce_product_links`,
  'staff read; managers add, remove': 'floor_plans',
  'staff read, add; managers change': `
    fin_customers`,
  'staff read, add, change; managers remove': `
    stocktakes`,
  'staff read, change; managers add, remove': `
    order_items pos_tables`,
  'staff read; head office add, change, remove': `
    availability_templates bank_accounts branch_modifier_groups branch_modifier_items combo_group_items
    combo_groups combos hr_leave_types hr_public_holidays loyalty_campaigns loyalty_settings meal_types
    modifier_groups modifier_items promotions recipe_items set_menu_items set_menu_limits set_menus vouchers`,
  'staff read; administrators add, change, remove': `
    module_visibility_settings terminal_sections terminal_settings terminals`,
  'staff read; owner add; administrators change': `
    branches`,
  'managers add': `
    offline_pos_review_runs`,
  'managers read': `
    bi_report_schedule_runs health_scores hr_pay_frequencies hr_pay_periods hr_pay_runs late_sales_reconciliation_queue loyalty_stamp_cards
    loyalty_transactions patron_account_transactions price_change_history refund_vouchers
    royalty_calculations sales_invoice_lines sales_invoices security_audit_log terminal_heartbeats
    user_permissions user_roles waiter_commissions waiter_fraud_alerts woocommerce_audit_log`,
  'managers read, add': `
    cash_counts client_notes stock_import_logs`,
  'managers read, change': `
    purchase_order_suggestions woocommerce_sync_jobs`,
  'managers read, add, change, remove': `
    client_contacts credit_note_items credit_notes csv_import_batches csv_import_collisions
    csv_import_staging customer_display_media hr_cost_centres patrons stocktake_count_links`,
  'managers (of superiors head office) read': `
    hr_payslip_lines hr_payslips hr_timesheets`,
  'managers read; staff add': `
    audit_logs day_end_audit_log events`,
  'managers read, remove': `
    terminal_activity_reports`,
  'managers read; owner add, change, remove': `
    approved_substitutions menu_publish_jobs menu_publish_targets price_change_queue price_policies
    recipe_policies sharing_rules`,
  'managers read, add; head office change, remove': `
    hr_deduction_types hr_earning_types`,
  'managers read; head office add, change, remove': `
    batch_update_items batch_updates bi_report_recipient_groups hr_positions patron_accounts`,
  'managers read; head office add': `
    recipe_versions`,
  'managers read; administrators add': `
    approval_requests`,
  'managers read; owner add': `
    approval_actions`,
  'managers read; administrators add, change, remove': `
    sharing_rule_overrides store_requests`,
  'managers (of superiors head office) read; managers (of superiors owner) add': `
    hr_employment_contracts`,
  'managers (of superiors head office) read; managers (of superiors owner) add, change, remove': `
    hr_banking_details hr_emergency_contacts hr_leave_balances hr_leave_requests hr_recurring_items`,
  'managers (of superiors head office) read; owner add; managers (of superiors owner) change, remove': `
    hr_employees`,
  'administrators read': `
    client_documents`,
  'administrators read, remove': `
    system_backups`,
  'administrators read, add': `
    fc_certification_packs fc_register_entries`,
  'administrators read, add, change': `
    fc_cfr_returns`,
  'administrators read, add, change, remove': `
    fc_dealer_settings party_identifiers`,
  'administrators read, change': `
    terminal_trusted_devices`,
  'owner read': `
    demo_seed_audit subscription_billing_runs subscription_usage_logs tenant_subscriptions`,
  'owner read, add, change': `
    tenant_subscription_addons`,
  'owner read, add, change, remove': `
    permission_templates`,
  'head office read': `
    client_statements depreciation_runs journal_entries journal_lines payment_allocations payments_received
    purchase_invoices`,
  'head office read, add': `
    creditor_payments expense_claims fixed_assets petty_cash_transactions`,
  'head office read, add, change': `
    accounts`,
  'head office read, add, change, remove': `
    bank_rules budgets exchange_rates finance_classes finance_projects fiscal_periods hr_eti_calculations
    hr_statutory_filings recurring_journal_lines recurring_journals`,
  'head office read, remove': `
    bank_transactions vat_returns`,
  'staff read; head office add, change': `
    petty_cash_accounts`,
  'managers read, change, remove': `
    bi_report_schedules`,
}

/** The same for a sale and its parts once it is completed. */
const MAY_ONCE_SOLD: Record<string, string> = {
  'staff read; managers add, change, remove': `
    order_discounts pos_payments sale_items sale_modifiers sales`,
  'staff read, change; managers add, remove': 'order_items',
}

/** Columns with a person in which somebody else may stand than who writes the row. */
const MAY_NAME: Record<string, string> = {
  cashier: '',
  manager: `
    cash_register_sessions.user_id hr_employees.user_id pos_tables.assigned_waiter_id sales.user_id
    sales.waiter_id staff_attendance.user_id`,
}

const [ME, OTHER] = [id(90), id(91)]

/** One person who asks, and another one whose rows they are. `become` gives them their roles. */
async function openBranch(sql: Sql) {
  // Both start as cashiers without a branch only so that there are rows for `become` to update. It
  // changes role and branch in place and adds nothing, so a person has one role at a time.
  for (const person of [ME, OTHER]) {
    await sql.query('insert into profiles (id, email) values ($1, $2)', [person, `${person}@example.com`])
    await sql.query(`insert into user_roles (user_id, role) values ($1, 'cashier')`, [person])
    await sql.query('insert into user_assignments (user_id, customer_id) values ($1, $2)', [person, COMPANY])
  }
  // `OTHER` is the person the filled rows name. `ownCopy` and the search for tables that name
  // somebody both recognise him by this id.
  const { tries, filled } = await fillTables(sql, OTHER)
  await allowCopies(sql)
  const become = async (person: string, name: string) => {
    const [role, branch] = ROLES[name]!
    await sql.query('update user_roles set role = $2 where user_id = $1', [person, role])
    await sql.query('update user_assignments set branch_id = $2 where user_id = $1', [person, branch])
  }
  return { tries, filled, become }
}

/** A new row like this one, in the name of whoever asks. */
const ownCopy = (row: Record<string, unknown>) =>
  Object.fromEntries(
    Object.entries(another(row)).map(([name, value]) => [name, value === OTHER ? ME : value]),
  )

/**
 * The names have to come in the order of `ROLES`. Owner and region together become "head office",
 * while the owner alone has no group and stays "owner".
 */
const called = (roles: string[]) => GROUPS[roles.join(' ')] ?? roles.join(' ')

/** What belongs to each name, as one text. */
function grouped(
  pairs: (readonly [name: string, member: string])[],
  separator = ' ',
): Record<string, string> {
  // Names keep the order in which they first appear. With a comma as separator, the pairs staff
  // read, managers add, staff change become "read, change" for staff and "add" for managers. Pairs
  // with an empty name are dropped, and so a table that is closed to all leaves no trace in the
  // result.
  const groups: Record<string, string> = {}
  for (const [name, member] of pairs) {
    if (name) groups[name] = groups[name] ? groups[name] + separator + member : member
  }
  return groups
}

/**
 * Brings the lists above to one line with single spaces. The order of the tables still counts,
 * since the result is compared as one text: a new table has to stand where the tried statements
 * put it.
 */
const namesOf = (decided: Record<string, string>) =>
  Object.fromEntries(
    Object.entries(decided).map(([who, names]) => [who, names.trim().split(/\s+/).join(' ')]),
  )

test('gives each role what was decided, with the rows of equals and of superiors, before and after a sale', async () => {
  await undone(db, async (sql) => {
    const { tries, filled, become } = await openBranch(sql)
    // The generated insert would write the row in the name of `OTHER`. These copies carry a fresh
    // id and the name of whoever asks, so adding is tested with rows of one's own, as `MAY` says.
    const copies = new Map(filled.map(({ table, home, row }) => [table, insertOf(home, ownCopy(row))]))

    const named = filled.filter(({ row }) => Object.values(row).includes(OTHER)).map(({ table }) => table)
    // A row can lead to a person directly or through the tables on its path, so the paths are cut
    // into words and each is looked up. Only for these tables can the role of `OTHER` change an
    // outcome.
    const leadsToSomebody = ({ table, paths }: AccessEntry) =>
      [table, ...paths.join().split(/\W/)].some((step) => named.includes(step))

    const whoMay = async (isAsked: (table: string, path: string) => boolean) => {
      // Tables on an open path are left out, and so are commands that only the operator is named
      // for. A table missing from `MAY` because of this filter is not necessarily closed to
      // everybody.
      const asked = tries
        .filter(
          ({ entry, command }) =>
            !OPEN_PATH.test(entry.paths[0]!) &&
            isAsked(entry.table, entry.paths[0]!) &&
            entry[command].some(({ level }) => level !== 'operator'),
        )
        .map(({ entry, command, statement }) => ({
          entry,
          command,
          statement: command === 'insert' ? copies.get(entry.table)! : statement,
          able: { equals: [] as string[], superiors: [] as string[] },
        }))
      for (const name of Object.keys(ROLES)) {
        await become(ME, name)
        for (const whose of ['equals', 'superiors'] as const) {
          // For "superiors" the other person becomes the owner, whatever the role of the one who
          // asks. For the owner himself both rounds are therefore the same.
          await become(OTHER, whose === 'equals' ? name : 'owner')
          // Whose role it is makes no difference to rows that lead to nobody, and most don't.
          const tried = asked.filter(({ entry }) => whose === 'equals' || leadsToSomebody(entry))
          const outcomes = await tryAll(
            sql,
            signedIn(ME),
            tried.map(({ statement }) => statement),
          )
          // Has to come before the next line, which takes any outcome that is not false for a
          // success. An error text would be counted there as something the role may do.
          expect(outcomes.filter((outcome) => typeof outcome === 'string')).toEqual([])
          for (const [at, { able }] of tried.entries()) if (outcomes[at]) able[whose].push(name)
        }
      }
      const tables = new Set(asked.map(({ entry }) => entry.table))
      return grouped(
        [...tables].map((table) => {
          const does = asked.flatMap(({ entry, command, able }) => {
            if (entry.table !== table) return []
            const [equals, superiors] = [able.equals, able.superiors].map(called)
            // Tables that lead to nobody were not tried with superiors, so their second list is
            // empty. Without this check each of them would read "of superiors nobody".
            const isAlike = equals === superiors || !leadsToSomebody(entry)
            // If all from owner to manager succeed with equals, but just owner and region with
            // rows of superiors, this gives "managers (of superiors head office)".
            const who = isAlike ? equals! : `${equals} (of superiors ${superiors || 'nobody'})`
            return who ? [[who, VERBS[command]] as const] : []
          })
          // Verbs of the same people are joined first, then the people: staff who read and
          // managers who add and change become "staff read; managers add, change". The table is
          // then filed under that whole phrase, so tables with equal rules come together under one
          // key.
          const said = Object.entries(grouped(does, ', '))
          return [said.map((words) => words.join(' ')).join('; '), table]
        }),
      )
    }

    expect(await whoMay(() => true)).toEqual(namesOf(MAY))
    // From here on the same statements run against completed sales. Only the sales themselves and
    // tables whose first path starts with `sale_id` or `sale_item_id` are asked for again, as the
    // other tables do not hang on a sale in this way.
    await sql.exec(`update sales set order_status = 'completed', payment_status = 'completed'`)
    const isOfSale = (table: string, path: string) => table === 'sales' || /^sale_(item_)?id/.test(path)
    expect(await whoMay(isOfSale)).toEqual(namesOf(MAY_ONCE_SOLD))
  })
}, 120_000)

test('lets people name others only in what is about these', async () => {
  await undone(db, async (sql) => {
    const { filled, become } = await openBranch(sql)
    // Everything in the new row names the one who asks, except for the one column under test, so
    // an accepted row means that this very column takes another person. The column `id` is left
    // out because there the reference is the row's own key.
    const named = filled.flatMap(({ table, home, row, columns }) =>
      columns
        .filter(({ name, refers }) => refers?.endsWith('profiles') && name !== 'id')
        .map(({ name }) => ({
          what: `${table}.${name}`,
          statement: insertOf(home, { ...ownCopy(row), [name]: OTHER }),
        })),
    )
    const found: Record<string, string> = {}
    for (const role of ['cashier', 'manager']) {
      await become(ME, role)
      // Both get the same role, so the lists in `MAY_NAME` are about naming an equal. Superiors
      // are not tried here.
      await become(OTHER, role)
      const outcomes = await tryAll(
        sql,
        signedIn(ME),
        named.map(({ statement }) => statement),
      )
      // An error text passes this filter just like a success, so a statement that breaks adds its
      // column to the list and makes the comparison below fail.
      found[role] = named
        .filter((_, at) => outcomes[at])
        .map(({ what }) => what)
        .join(' ')
    }
    expect(found).toEqual(namesOf(MAY_NAME))
  })
})
