/*
 * Fills the platform operator's view with heartbeats of the tills, one printer error and a month
 * of page views. The heartbeats are inserted first and then refreshed by the same function that
 * can be called again later to keep unattended tills online. The page views are drawn at random
 * from the short lists at the top.
 */
import type { Sql } from '../../db/database'
import { DEMO_TENANT_ID, RESTAURANT, SHOP } from '../company'
import { at, insertRows, pick, randomFrom } from '../rows'
import { SEEDED_TERMINALS } from '../terminals'

/**
 * An entry that is repeated is more likely to be drawn: the home page fills three of the six
 * places.
 */
const PAGES = ['/', '/', '/', '/enterprise', '/auth', '/legal']
const FROM = [null, null, 'www.google.com', 'www.facebook.com']
const DEVICES = [
  ['mobile', 'Chrome', 'Android'],
  ['mobile', 'Safari', 'iOS'],
  ['desktop', 'Chrome', 'Windows'],
]
const CITIES = ['Cape Town', 'Johannesburg', 'Pretoria', 'Durban', 'Bloemfontein']

/** Tills that nobody has signed in at sell by themselves, and so they are heard of. */
export async function beat(sql: Sql): Promise<void> {
  // Touches only active tills that have a heartbeat and no login so far; once somebody has signed
  // in, the till is left to report for itself. The first update returns the ids, and the second
  // brings just those heartbeats up to date, which also clears an offline alert.
  await sql.query(
    `with running as (
       update terminals set last_activity = now()
       from terminal_heartbeats as beat
       where terminal_id = terminals.id and is_active and last_login_at is null returning terminals.id
     )
     update terminal_heartbeats set updated_at = now(), last_sync_at = now(), is_online = true, offline_since = null, offline_alert_level = 'none'
     where terminal_id in (select id from running)`,
  )
}

/** What whoever runs the platform looks at: its tills, its visitors and its errors. */
export async function operatorsDesk(sql: Sql): Promise<void> {
  // The index counts the tills left after the filter. The fourth, index 3, has the printer
  // trouble, two entries in its queue and a latency of 18 + 3 × 7 = 39; with fewer than four tills
  // none would show a warning.
  await insertRows(
    sql,
    'terminal_heartbeats',
    SEEDED_TERMINALS.filter(({ branchId }) => [RESTAURANT.id, SHOP.id].includes(branchId)).map(
      ({ id, branchId }, index) => ({
        terminal_id: id,
        branch_id: branchId,
        customer_id: DEMO_TENANT_ID,
        status: index === 3 ? 'warning' : 'healthy',
        is_online: true,
        metrics: {
          app_version: '1.0.152',
          printer_status: index === 3 ? 'error' : 'ok',
          network_latency: 18 + index * 7,
        },
        app_version: '1.0.152',
        queue_depth: index === 3 ? 2 : 0,
      }),
    ),
  )
  // Has to follow the insert, since it only updates heartbeats that exist.
  await beat(sql)
  await insertRows(sql, 'error_logs', [
    {
      tenant_id: DEMO_TENANT_ID,
      error_type: 'printer',
      error_message: 'The printer "Bar" did not answer',
      severity: 'medium',
      occurrences: 4,
      created_at: at(-1, '20:14'),
      timestamp: at(-1, '21:02'),
    },
  ])
  // All draws share this one generator, so a call added or moved changes what the later ones get.
  const random = randomFrom(26)
  const visits = Array.from({ length: 240 }, (_, index) => {
    const [device_type, browser, os] = pick(random, DEVICES)
    const minute = String(Math.floor(random() * 60)).padStart(2, '0')
    // Hours run from 07 to 20: a draw of 0.5 gives 7 + 7 = 14. The date below lies 1 to 29 days
    // back, so no visit falls on today.
    const hour = String(7 + Math.floor(random() * 14)).padStart(2, '0')
    // With 240 visits and 90 possible visitors some come back, but the index in the session id
    // makes each visit a session of its own.
    const visitor = `visitor-${Math.floor(random() * 90)}`
    const host = pick(random, FROM)
    return {
      event_name: 'pageview',
      visitor_id: visitor,
      session_id: `${visitor}-${index}`,
      path: pick(random, PAGES),
      referrer_host: host ?? undefined,
      country: 'South Africa',
      city: pick(random, CITIES),
      device_type,
      browser,
      os,
      created_at: at(-1 - Math.floor(random() * 29), `${hour}:${minute}`),
    }
  })
  await insertRows(sql, 'analytics_events', visits)
}
