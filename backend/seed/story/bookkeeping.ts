/*
 * Signs in as the finance manager and builds the demo book around today's date. The periods,
 * budgets, VAT return and depreciation are made only if the book has no period or return yet; the
 * rest is added on each run. Invoices, a payment and a credit note go through database functions,
 * and the customer statements follow them so that these are already in the books. Leave requests
 * for head office close the run.
 */
import { addDays, type TradingDate } from '../../../src/shared/tradingDay'
import type { Sql } from '../../db/database'
import { DEMO_BOOK_ID, DEMO_TENANT_ID, RESTAURANT, SHOP } from '../company'
import { SEEDED_SIGN_INS, staffOf } from '../people'
import { at, day, idOf, insertRows } from '../rows'
import { clientIdOf } from '../trade'
import { signIn } from './signIn'

const book_id = DEMO_BOOK_ID
const tenant_id = DEMO_TENANT_ID

/** What is budgeted for each month. */
const BUDGETS: Record<string, number> = {
  '4100': 200_000,
  '5100': 90_000,
  '6100': 210_000,
  '6200': 28_000,
  '6300': 9500,
  '6600': 2500,
}

interface Month {
  name: string
  start: TradingDate
  end: TradingDate
}

/** Counted from the one that today is in. */
function monthOf(offset: number): Month {
  const [year, month] = day(0).split('-').map(Number) as [number, number]
  // Date.UTC carries months below zero into the year before: in January an offset of -2 gives 1
  // November.
  const first = (ahead: number) =>
    new Date(Date.UTC(year, month - 1 + offset + ahead, 1)).toISOString().slice(0, 10) as TradingDate
  // The date is read as midnight UTC, so it must be named in UTC too; in a zone behind it, 1 March
  // would be called February.
  const name = new Date(first(0)).toLocaleDateString('en-ZA', {
    month: 'long',
    year: 'numeric',
    timeZone: 'UTC',
  })
  // The day before the next month's first is the last of this one, whatever its length and also in
  // a leap year.
  return { name, start: first(0), end: addDays(first(1), -1) }
}

/** The bookkeeper's month: periods, budgets, VAT, and what clients were billed, credited and told. */
export async function bookkeeping(sql: Sql): Promise<void> {
  const bookkeeper = SEEDED_SIGN_INS.find(({ role }) => role === 'finance_manager')!
  await signIn(sql, bookkeeper)
  // One row from either table is enough to leave the existing division alone.
  const { rows: begun } = await sql.query(
    'select id from fiscal_periods where book_id = $1 union all select id from vat_returns where book_id = $1 limit 1',
    [book_id],
  )
  // Somebody may have divided the year already, in his own way.
  if (begun.length === 0) await divideYear(sql, bookkeeper.id)
  await insertRows(sql, 'finance_classes', [
    { book_id, code: 'REST', name: 'Restaurant' },
    { book_id, code: 'SHOP', name: 'Shop' },
  ])
  await insertRows(sql, 'finance_projects', [
    { book_id, code: 'PATIO', name: 'New patio', budget_amount: 85_000 },
  ])
  await insertRows(sql, 'exchange_rates', [
    { book_id, rate_date: day(-1), from_currency: 'USD', to_currency: 'ZAR', rate: 17.85 },
  ])
  // The account is found by its code within this book. A code the book doesn't have yields no rule
  // and no error.
  await sql.query(
    `insert into bank_rules (book_id, name, match_value, gl_account_id)
     select $1, rule.name, word, accounts.id
     from (values ('Rent', 'RENT', '6200'), ('Electricity', 'CITY OF', '6300')) as rule (name, word, code)
     join accounts on account_code = code and book_id = $1`,
    [book_id],
  )
  await billConferences(sql)
  await credit(sql, bookkeeper.id)
  for (const client of ['Hatfield High School', 'Sunset Guest House', 'Harbour Conference Centre']) {
    await sql.query('select fn_generate_customer_statement($1, $2)', [tenant_id, clientIdOf(client)])
  }
  await askForLeave(sql)
}

async function divideYear(sql: Sql, person: string): Promise<void> {
  // Oldest first, which the VAT return and depreciation below rely on when they pick months by
  // index.
  const months = [-2, -1, 0].map(monthOf)
  for (const { name, start, end } of months) {
    const id = crypto.randomUUID()
    await insertRows(sql, 'fiscal_periods', [{ id, book_id, name, start_date: start, end_date: end }])
    // Swaps each account code for the account's id and passes one object of ids and amounts. Codes
    // without an account in this book drop out silently.
    await sql.query(
      `select save_budgets($1, $2, jsonb_object_agg(accounts.id, amount))
       from jsonb_each_text($3) as budget (code, amount) join accounts on account_code = code and book_id = $1`,
      [book_id, id, JSON.stringify(BUDGETS)],
    )
  }
  // Covers the two finished months and leaves the current one open: in March it runs from 1
  // January to the end of February.
  await sql.query('select create_vat_return(gen_random_uuid(), $1, $2, $3)', [
    book_id,
    months[0]!.start,
    months[1]!.end,
  ])
  await sql.query('select fn_run_depreciation($1, $2, $3)', [book_id, months[1]!.end, person])
}

/** The restaurant caters: one invoice is half paid, the other isn't due yet. */
async function billConferences(sql: Sql): Promise<void> {
  const chef = staffOf(RESTAURANT, 'branch_manager')[0]!.id
  const customer_id = clientIdOf('Harbour Conference Centre')
  // Payment is due 30 days after the invoice date, so an invoice from 17 days ago falls due in 13
  // days. VAT is rounded to cents here, because the product of two floating-point numbers can
  // carry a tail.
  const bill = async (description: string, quantity: number, price: number, ago: number) => {
    const id = crypto.randomUUID()
    const line_total_excl = quantity * price
    await sql.query('select internal.issue_invoice($1, $2, $3)', [
      JSON.stringify({
        id,
        book_id,
        branch_id: RESTAURANT.id,
        customer_id,
        invoice_date: day(-ago),
        due_date: day(30 - ago),
      }),
      JSON.stringify([
        {
          description,
          quantity,
          unit_price_excl: price,
          vat_rate: 15,
          vat_amount: Number((line_total_excl * 0.15).toFixed(2)),
          line_total_excl,
        },
      ]),
      chef,
    ])
    return id
  }
  // 24 * 165 is 3960, and VAT of 594 makes it 4554. The payment of 2000 below leaves 2554 open.
  const lunch = await bill('Lunch for the harbour board', 24, 165, 17)
  await bill('Breakfast platters', 6, 420, 4)
  // The whole payment is set against the lunch invoice, so the amount stands twice and both must
  // be changed together.
  await sql.query(
    `select internal.receive_payment(
       jsonb_build_object(
         'id', gen_random_uuid(), 'book_id', $1::uuid, 'customer_id', $2::uuid, 'amount', 2000, 'method', 'eft', 'reference', 'Board lunch'),
       jsonb_build_array(jsonb_build_object('invoiceId', $3::uuid, 'amount', 2000)), $4)`,
    [book_id, customer_id, lunch, chef],
  )
}

/** One basket came without its eggs. */
async function credit(sql: Sql, created_by: string): Promise<void> {
  const id = crypto.randomUUID()
  // Credits the guest house's oldest invoice at the shop. If there is none, the id is undefined
  // and nothing stops here.
  const { rows } = await sql.query<{ id: string }>(
    'select id from sales_invoices where customer_id = $1 and branch_id = $2 order by invoice_date limit 1',
    [clientIdOf('Sunset Guest House'), SHOP.id],
  )
  await insertRows(sql, 'credit_notes', [
    {
      id,
      book_id,
      branch_id: SHOP.id,
      customer_id: clientIdOf('Sunset Guest House'),
      original_invoice_id: rows[0]?.id,
      credit_date: day(-1),
      notes: 'One basket without eggs',
      created_by,
    },
  ])
  // VAT is 15% of 180, which is 27, so the client gets 207 back. The figures are written out and
  // must be kept in step by hand.
  await insertRows(sql, 'credit_note_items', [
    {
      credit_note_id: id,
      line_no: 1,
      description: 'Breakfast basket',
      quantity: 1,
      unit_price: 180,
      vat_rate: 15,
      vat_amount: 27,
      subtotal: 180,
      line_total_excl: 180,
    },
  ])
  // Posting comes last, when both the note and its item are there.
  await sql.query('select fn_post_credit_note($1)', [id])
}

/** Head office goes on leave too. */
async function askForLeave(sql: Sql): Promise<void> {
  // The first day counts as a day of leave, hence the -1: 7 days from day 16 end on day 22. The
  // employee's id is derived from that of the sign-in, and what is passed in more wins over the
  // fields before it.
  const request = (role: string, from: number, days: number, more: object) => ({
    tenant_id,
    employee_id: idOf('employee', SEEDED_SIGN_INS.find((person) => person.role === role)!.id),
    start_date: day(from),
    end_date: day(from + days - 1),
    submitted_at: at(-3, '11:20'),
    ...more,
  })
  const { rows } = await sql.query<{ id: string }>(
    `select id from hr_leave_types where tenant_id = $1 and code = 'ANNUAL'`,
    [tenant_id],
  )
  const leave_type_id = rows[0]?.id
  await insertRows(sql, 'hr_leave_requests', [
    request('regional_manager', 16, 7, { leave_type_id, reason: 'A week in the Drakensberg' }),
    request('hr_manager', -20, 7, { leave_type_id, reason: 'Moving house', status: 'approved' }),
  ])
}
