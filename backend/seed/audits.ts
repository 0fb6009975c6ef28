/*
 * Fills three logs with fixed histories: a dismissed onboarding, two attempts at seeding a
 * demonstration, and scheduled reports. The rows point to the companies and to the first seeded
 * sign-in, and their times are relative, so they keep their distance from one another.
 */
import type { Sql } from '../db/database'
import { DEMO_TENANT_ID, NEIGHBOUR_TENANT_ID } from './company'
import { SEEDED_SIGN_INS } from './people'
import { at, idOf, insertRows } from './rows'

const MAILED = 'padstal@demo.tillora.test'

/** How companies began, and what went wrong with their demonstrations and mails. */
export async function seedAudits(sql: Sql): Promise<void> {
  // The first entry of the list must stay the owner, for the logs below name this person.
  const owner = SEEDED_SIGN_INS[0]!
  // Three of five steps are done, so exactly two remain in the list.
  await insertRows(sql, 'onboarding_completion_audit', [
    {
      user_id: owner.id,
      tenant_id: DEMO_TENANT_ID,
      user_email: owner.email,
      user_full_name: owner.name,
      action: 'dismissed',
      completed_steps: 3,
      total_steps: 5,
      remaining_steps: ['Configure payments', 'Add stock'],
      source: 'dashboard_widget',
      created_at: at(-390, '10:20'),
    },
  ])
  // The two attempts tell one story: the first stops at the products for want of a tax rate, and
  // nine minutes later the second succeeds with `tax_rates` now true.
  await insertRows(sql, 'demo_seed_audit', [
    {
      tenant_id: DEMO_TENANT_ID,
      user_id: owner.id,
      business_type: 'restaurant',
      mode: 'create',
      status: 'failed',
      phase: 'products',
      duration_ms: 4_210,
      error_message: 'No tax rate was set up for the branch',
      readiness: { branch: true, tax_rates: false },
      log: ['Branch made', 'Products: no tax rate'],
      created_at: at(-392, '09:31'),
    },
    {
      tenant_id: DEMO_TENANT_ID,
      user_id: owner.id,
      business_type: 'restaurant',
      mode: 'create',
      status: 'success',
      phase: 'done',
      duration_ms: 18_640,
      readiness: { branch: true, tax_rates: true },
      log: ['Branch made', 'Products: 48', 'Sales: 900'],
      created_at: at(-392, '09:40'),
    },
  ])
  // Called sent, and in no log of mails: the clock's next round tells the operator.
  await insertRows(
    sql,
    'bi_report_schedule_runs',
    [-2, -3, -9].map((days) => ({
      customer_id: NEIGHBOUR_TENANT_ID,
      report_key: 'daily_sales',
      due_at: at(days, '06:00'),
      started_at: at(days, '06:00'),
      finished_at: at(days, '06:01'),
      status: 'success',
      recipients: [MAILED],
      recipient_results: [{ email: MAILED, status: 'sent', message_id: idOf('lost mail', String(days)) }],
      triggered_by: 'schedule',
    })),
  )
}
