/*
 * Seeds what members see and send in the app of one restaurant: opening and collection hours, the
 * menu, wallet top-ups, support tickets, posts and a push campaign. The rows are written directly,
 * with moments counted back from today. Only the top-ups must come before something else, since a
 * ticket refers to one of them.
 */
import type { Sql } from '../db/database'
import { SEEDED_PRODUCTS } from './catalogue'
import { DEMO_TENANT_ID, RESTAURANT } from './company'
import { at, idOf, insertRows } from './rows'

const customer_id = DEMO_TENANT_ID
const member_code = 'PAT-ZINHLE01'

const TO_TAKE_AWAY = ['Burgers', 'Children', 'Coffee', 'Desserts', 'Pizza and pasta', 'Sides']
/**
 * Product names, not groups: these still get a row in the menu, but with is_visible off.
 */
const SERVED_AT_ONCE = ['Malva pudding with custard']

const WEEK = [0, 1, 2, 3, 4, 5, 6]

/** When members may collect, what they tried to load, what they ask and what they are told. None of it has moved money. */
export async function seedMemberApp(sql: Sql): Promise<void> {
  const branch_id = RESTAURANT.id
  await insertRows(sql, 'branch_online_order_settings', [{ branch_id, is_enabled: true }])
  await insertRows(
    sql,
    'branch_trading_hours',
    WEEK.map((day_of_week) => ({ branch_id, day_of_week, opens_at: '08:00', closes_at: '22:00' })),
  )
  // Collection from 11:00 to 21:00 lies within the opening hours of 08:00 to 22:00 on each day.
  await insertRows(
    sql,
    'branch_collection_time_slots',
    WEEK.map((day_of_week) => ({
      branch_id,
      day_of_week,
      starts_at: '11:00',
      ends_at: '21:00',
      is_enabled: true,
    })),
  )
  // A product whose group is not listed gets no row at all, unlike one that is hidden.
  await insertRows(
    sql,
    'internal.app_menu',
    SEEDED_PRODUCTS.filter(({ group }) => TO_TAKE_AWAY.includes(group.name)).map(({ id, name }) => ({
      branch_id,
      product_id: id,
      is_visible: !SERVED_AT_ONCE.includes(name),
    })),
  )
  // The amount is given in rand and stored in cents, so 200 becomes 20 000. The days count
  // backwards as a positive number: 12 means twelve days ago.
  const topup = (merchant_reference: string, amount: number, status: string, days: number) => ({
    id: idOf('top-up', merchant_reference),
    customer_id,
    merchant_reference,
    amount_cents: amount * 100,
    status,
    provider_mode: 'sandbox',
    created_at: at(-days, '17:20'),
  })
  await insertRows(sql, 'patron_wallet_topups', [
    topup('TOP-2041', 200, 'expired', 12),
    topup('TOP-2058', 150, 'failed', 5),
    topup('TOP-2063', 100, 'redirected', 1),
  ])
  // The first ticket points to the failed top-up through the same idOf arguments that topup uses.
  // It leaves out status and so gets the column's default, which makes insertRows write the two
  // tickets separately.
  await insertRows(sql, 'patron_support_tickets', [
    {
      customer_id,
      member_code,
      ticket_number: 'HELP-0012',
      subject: 'My top-up has not arrived',
      message: 'I wanted to load R150.\nThe bank says that it was declined, but I was sent an SMS.',
      category: 'wallet',
      topup_id: idOf('top-up', 'TOP-2058'),
      provider_status_code: 'DECLINED',
      app_version: '1.4.0',
      created_at: at(-5, '18:02'),
    },
    {
      customer_id,
      member_code,
      ticket_number: 'HELP-0009',
      subject: 'Can my daughter use my wallet?',
      message: 'She buys her lunch at the shop in Pretoria.',
      category: 'account',
      app_version: '1.4.0',
      status: 'waiting_customer',
      created_at: at(-9, '08:45'),
    },
  ])
  // The second post has no status and takes the column's default.
  await insertRows(sql, 'internal.community_posts', [
    {
      customer_id,
      title: 'Longer evenings in Cape Town',
      body: 'Our kitchen now closes at ten, also on Sundays.',
      status: 'published',
      created_at: at(-6, '09:30'),
    },
    {
      customer_id,
      title: 'Two desserts for one',
      body: 'On Fridays, for members who order in the app.',
      created_at: at(-1, '11:10'),
    },
  ])
  await insertRows(sql, 'internal.push_campaigns', [
    {
      customer_id,
      title: 'We miss you',
      body: 'Coffee is on us when you come back this week.',
      cohort: 'inactive',
      created_at: at(-2, '14:00'),
    },
  ])
}
