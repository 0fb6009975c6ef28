/*
 * Writes records of the kind that running devices and services leave behind: health scores,
 * royalties, support conversations, sync runs, sign-in attempts, mail logs and privacy requests.
 * The inserts follow one another in a single function, and most rows need nothing from the others.
 * Where they do tell one story, they are held together by shared constants or by equal times and
 * texts, so such rows have to be changed together. Dates are offsets from the day of seeding.
 */
import type { Sql } from '../db/database'
import { DEMO_TENANT_ID, RESTAURANT, SHOP } from './company'
import { SEEDED_SIGN_INS } from './people'
import { at, day, idOf, insertRows } from './rows'
import { terminalsOf } from './terminals'

const tenant_id = DEMO_TENANT_ID

/**
 * Fixed here because the ticket uses it as its id and the mail log names it in its metadata.
 */
const MAILED_TICKET = 'd3b0c1f2-5a47-4c1e-9a35-7b6d1f0c2e01'

/** Records that devices, services and jobs write, so that the consoles have something to show. */
export async function seedOperations(sql: Sql): Promise<void> {
  // The first till and the first sign-in stand for all devices and people below; both lists must
  // have at least one entry.
  const till = terminalsOf(RESTAURANT)[0]!
  const owner = SEEDED_SIGN_INS[0]!

  // The restaurant has index 0 and keeps the base figures; the shop has index 1 and loses points.
  // It ends at 91 - 17 = 74 overall, 58 for stock and 75 for cash-up, and is amber with two
  // issues. The overall score is written down, not worked out from the parts.
  await insertRows(
    sql,
    'health_scores',
    [RESTAURANT, SHOP].map(({ id }, index) => ({
      tenant_id,
      store_id: id,
      calculated_at: at(-1, '05:00'),
      overall_score: 91 - index * 17,
      risk_band: index ? 'amber' : 'green',
      pricing_compliance: 98,
      recipe_compliance: 92,
      stock_variance: 88 - index * 30,
      refund_void_risk: 90,
      gp_consistency: 87,
      sales_completeness: 100,
      cashup_compliance: 95 - index * 20,
      sync_integrity: 100,
      wastage_control: 84 - index * 20,
      top_issues: index ? ['Stock counts differ in Fresh', 'Cash short three times this week'] : [],
    })),
  )

  // Two periods of 30 days that adjoin without overlapping: days -60 to -31, then -30 to -1. The
  // older one has sales of 98 500 and a royalty of 5 910 at 6% and is paid; the newer has 97 250
  // and 5 835.
  await insertRows(
    sql,
    'royalty_calculations',
    [2, 1].map((months) => ({
      tenant_id,
      store_id: SHOP.id,
      period_start: day(-30 * months),
      period_end: day(-30 * months + 29),
      gross_sales: 96_000 + months * 1_250,
      royalty_amount: (96_000 + months * 1_250) * 0.06,
      status: months === 2 ? 'paid' : 'calculated',
    })),
  )

  // The message below needs the id of its session.
  const chat = idOf('chat', '1')
  await insertRows(sql, 'chat_sessions', [
    {
      id: chat,
      user_id: owner.id,
      status: 'waiting',
      session_code: 'CHAT-1001',
      started_at: at(-1, '15:02'),
    },
  ])
  await insertRows(sql, 'chat_messages', [
    {
      session_id: chat,
      user_id: owner.id,
      message: 'Hello, can I print two slips for each sale?',
      created_at: at(-1, '15:03'),
    },
  ])
  // The first ticket belongs to a known user through created_by; the second has only the sender's
  // address. Both came by mail, and their subjects and times return in email_audit_log.
  await insertRows(sql, 'support_tickets', [
    {
      ticket_number: 'TK-10000001',
      subject: 'Second slip for card payments',
      description: 'The bank asks us to keep a copy.',
      category: 'feature_request',
      created_by: owner.id,
      source: 'email',
      email_from: owner.email,
      created_at: at(-4, '10:12'),
    },
    {
      id: MAILED_TICKET,
      ticket_number: 'TK-10000002',
      subject: 'My receipt shows no VAT number',
      description: 'Hello, I need it for my books. Can you send it to me?',
      category: 'billing',
      source: 'email',
      email_from: 'lerato@guests.tillora.test',
      created_at: at(-1, '11:40'),
    },
  ])

  // What both sync runs have in common. The failed one carries an error and no finishing time.
  const sync = { terminal_id: till.id, branch_id: RESTAURANT.id, direction: 'upload', entity: 'sales' }
  await insertRows(sql, 'sync_events', [
    { ...sync, row_count: 12, status: 'success', started_at: at(-1, '13:00'), finished_at: at(-1, '13:01') },
    { ...sync, row_count: 3, status: 'failed', error: 'No connection', started_at: at(-1, '19:30') },
  ])
  await insertRows(sql, 'desktop_update_events', [
    {
      terminal_id: till.id,
      phase: 'complete',
      from_version: '1.0.146',
      to_version: '1.0.152',
      status: 'success',
      created_at: at(-5, '06:10'),
    },
  ])

  // Addresses that are kept for examples.
  const guesser = '203.0.113.9'
  // Three failures at 03:10, 03:11 and 03:12. The block and the incident follow at 03:13 for the
  // same address, so the order of events holds. The template fits single-digit minutes only.
  await insertRows(
    sql,
    'login_attempts',
    [0, 1, 2].map((minute) => ({
      email: owner.email,
      ip_address: guesser,
      success: false,
      failure_reason: 'Invalid login credentials',
      created_at: at(-2, `03:1${minute}`),
    })),
  )
  await insertRows(sql, 'blocked_ips', [
    {
      ip_address: guesser,
      reason: 'Repeated failed sign-ins',
      blocked_at: at(-2, '03:13'),
    },
  ])
  await insertRows(sql, 'security_incidents', [
    {
      incident_type: 'repeated_failed_logins',
      ip_address: guesser,
      severity: 'high',
      created_at: at(-2, '03:13'),
    },
  ])

  // The two inbound mails match the tickets above: 11:40 yesterday and 10:12 four days ago. The
  // first names its ticket in the metadata, the other carries the sender's name and a preview
  // instead.
  await insertRows(sql, 'email_audit_log', [
    {
      recipient_email: 'support@tillora.test',
      template_name: 'inbound_email',
      subject: 'My receipt shows no VAT number',
      status: 'received',
      metadata: {
        from: 'lerato@guests.tillora.test',
        ticket_id: MAILED_TICKET,
        ticket_number: 'TK-10000002',
      },
      created_at: at(-1, '11:40'),
    },
    {
      tenant_id,
      recipient_email: owner.email,
      template_name: 'report-email',
      subject: 'Daily sales',
      status: 'sent',
      created_at: at(-1, '06:00'),
    },
    {
      tenant_id,
      recipient_email: 'support@demo.tillora.test',
      template_name: 'inbound_email',
      subject: 'Second slip for card payments',
      status: 'received',
      metadata: {
        from: owner.email,
        from_name: owner.name,
        text_preview: 'The bank asks us to keep a copy.',
      },
      created_at: at(-4, '10:12'),
    },
  ])
  // The same report mail as in the audit log, with the same recipient and time.
  await insertRows(sql, 'email_send_log', [
    {
      template_name: 'report-email',
      recipient_email: owner.email,
      status: 'sent',
      created_at: at(-1, '06:00'),
    },
  ])
  // One call on each of two days: the first feature three days ago, the second two days ago.
  await insertRows(
    sql,
    'subscription_usage_logs',
    ['ocr-grv', 'ask-tillora'].map((feature, index) => ({
      tenant_id,
      user_id: owner.id,
      metric: 'ai_call',
      feature,
      recorded_at: at(-3 + index, '11:00'),
    })),
  )
  // Whole years of 365 days: 1825 is five and 1095 is three.
  await insertRows(sql, 'data_retention_policies', [
    { tenant_id, table_name: 'audit_logs', description: 'Who changed what', retention_days: 1825 },
    { tenant_id, table_name: 'patrons', description: 'Members without a visit', retention_days: 1095 },
  ])
  // Made 29 days ago and due tomorrow, 30 days in all, so on the day of seeding it is nearly due
  // but not late.
  await insertRows(sql, 'dsar_requests', [
    {
      tenant_id,
      requester_name: 'Ayanda Zulu',
      requester_email: 'ayanda@example.com',
      request_type: 'access',
      description: 'All that is kept of my membership',
      created_at: at(-29, '09:00'),
      due_date: at(1, '09:00'),
    },
  ])
}
