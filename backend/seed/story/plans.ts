/*
 * Seeds what lies ahead or waits for a decision: a price change, a campaign, a booking, requests
 * and claims, a monthly journal and mailed reports. The restaurant's manager does the asking, and
 * the owner, the first of the seeded sign-ins, receives the notification and the reports. Dates
 * are counted from the day of seeding, so the plans are still ahead when the data is fresh.
 */
import type { Sql } from '../../db/database'
import { productNamed } from '../catalogue'
import { DEMO_BOOK_ID, DEMO_TENANT_ID, RESTAURANT, SHOP } from '../company'
import { SEEDED_PATRONS } from '../patrons'
import { SEEDED_SIGN_INS, staffOf } from '../people'
import { at, day, insertRows } from '../rows'

const tenant_id = DEMO_TENANT_ID
const owner = SEEDED_SIGN_INS[0]!

/** What is to happen, and what waits for somebody's word. */
export async function plans(sql: Sql): Promise<void> {
  const manager = staffOf(RESTAURANT, 'branch_manager')[0]!
  // The new price is the catalogue's plus 5, due in seven days; until then the product keeps its
  // present one.
  await insertRows(sql, 'price_change_queue', [
    {
      tenant_id,
      product_id: productNamed('Cheese burger').id,
      scope: 'global',
      new_price: productNamed('Cheese burger').price + 5,
      effective_at: at(7, '06:00'),
    },
  ])
  // It began three days ago and ends in twenty-five, so it is running when the data is seeded.
  await insertRows(sql, 'loyalty_campaigns', [
    {
      tenant_id,
      name: 'Back to school',
      description: 'Double points on lunch boxes until the end of the month',
      start_date: day(-3),
      end_date: day(25),
      created_by: owner.id,
    },
  ])
  // The first gets a free coffee with the next one.
  await insertRows(
    sql,
    'loyalty_stamp_cards',
    [9, 6, 2].map((stamps_collected, index) => ({
      customer_id: tenant_id,
      patron_id: SEEDED_PATRONS[index]!.id,
      stamps_collected,
      stamps_required: 10,
    })),
  )
  await insertRows(sql, 'reservations', [
    {
      tenant_id,
      branch_id: RESTAURANT.id,
      customer_name: 'Family Daniels',
      customer_phone: '+27600000177',
      party_size: 6,
      reservation_date: day(0),
      reservation_time: '19:30',
      table_number: '7',
      notes: 'Ouma turns eighty: cake at nine',
    },
  ])
  // Only asks: the wanted price stands in the description, and no price is changed here.
  await insertRows(sql, 'approval_requests', [
    {
      tenant_id,
      store_id: RESTAURANT.id,
      request_type: 'price_exception',
      entity_type: 'product',
      entity_id: productNamed('Cappuccino').id,
      payload: { description: 'Cappuccino at R30 until the road works end', reason: 'Hardly anybody passes' },
      requested_by: manager.id,
    },
  ])
  // The amount includes the tax: 160 and 15 percent of it, 24, make 184. The claim belongs to the
  // book, not to the tenant directly.
  await insertRows(sql, 'expense_claims', [
    {
      book_id: DEMO_BOOK_ID,
      description: 'Taxi for the late shift',
      expense_date: day(-1),
      amount: 184,
      vat_amount: 24,
      created_by: manager.id,
    },
  ])
  await insertRows(sql, 'sales_reps', [
    { tenant_id, name: 'Kagiso Molefe', code: 'KM', commission_rate: 2.5 },
  ])
  await rentEachMonth(sql)
  await mailReports(sql)
  // Tells the owner of the price exception requested above; the two rows are linked by their
  // wording only, so change them together.
  await insertRows(sql, 'notifications', [
    {
      user_id: owner.id,
      tenant_id,
      title: 'Price exception',
      body: `${manager.name} asks for another price in Cape Town`,
      type: 'approval',
      action_url: '/dashboard?tab=approvals',
    },
  ])
}

/**
 * The lines find their accounts by code within the demo book. Debit and credit are both 28000 and
 * must stay equal. A code that the book lacks drops its line without an error and leaves the
 * journal one-sided, so both accounts have to exist beforehand.
 */
async function rentEachMonth(sql: Sql): Promise<void> {
  const id = crypto.randomUUID()
  await insertRows(sql, 'recurring_journals', [
    { id, book_id: DEMO_BOOK_ID, name: 'Rent', description: 'Both stores', next_run_date: day(12) },
  ])
  await sql.query(
    `insert into recurring_journal_lines (recurring_journal_id, account_id, debit, credit, description)
     select $1, accounts.id, debit, credit, 'Rent'
     from (values ('6200', 28000, 0), ('1100', 0, 28000)) as line (code, debit, credit)
     join accounts on account_code = code and book_id = $2`,
    [id, DEMO_BOOK_ID],
  )
}

/** One went out this morning. */
async function mailReports(sql: Sql): Promise<void> {
  const id = crypto.randomUUID()
  const schedule = { customer_id: tenant_id, report_key: 'daily-sales' }
  // The first report is due each day at six, the second on Mondays at seven and for the shop
  // alone. Only the first has run before, so only it has a last run and its outcome.
  await insertRows(sql, 'bi_report_schedules', [
    {
      ...schedule,
      id,
      user_id: owner.id,
      name: 'Yesterday, for the owner',
      schedule_cron: '0 6 * * *',
      recipients: [owner.email],
      last_run_at: at(-1, '06:00'),
      last_status: 'success',
    },
    {
      customer_id: tenant_id,
      branch_id: SHOP.id,
      user_id: owner.id,
      name: 'Counts that differ',
      report_key: 'stock-variance',
      schedule_cron: '0 7 * * 1',
      recipients: [owner.email],
    },
  ])
}
