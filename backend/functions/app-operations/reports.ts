/*
 * Counts what a company's members did, in one large query whose result is already shaped as the
 * report. The code around it judges how far the numbers can be relied on: orders that name no
 * member still count as orders and revenue, but are missing from whatever is counted for each
 * member. Some figures cover the chosen days and others the whole history, as noted at the fields.
 */
import { z } from 'zod'
import { jsonRows } from '../sync-terminal-data/rows'
import { centreAction } from './action'

interface Counted {
  name: string
  count: number
}

interface MemberReport {
  summary: {
    patrons: number
    newRegistrations: number
    /**
     * Seen in the last 60 days, whatever number of days was asked for. Those who never came count
     * as inactive, so the two add up to `patrons`.
     */
    activePatrons: number
    inactivePatrons: number
    appProfiles: number
    newAppProfiles: number
    marketingConsented: number
    /**
     * Cancelled and rejected orders are included here, but not in the revenue.
     */
    orders: number
    /**
     * Orders that name a member, divided by the number of different members: 10 orders by 4 people
     * give 2.5.
     */
    orderFrequency: number
    revenueCents: number
    /**
     * Revenue divided by the orders that weren't cancelled or rejected: with 5 orders, one of them
     * cancelled, and 50000 cents of revenue it is 12500.
     */
    averageBasketCents: number
    /**
     * All wallets the company has, not only those of the chosen days.
     */
    walletsOpened: number
    topupsVerified: number
    topupValueCents: number
  }
  /**
   * 0 when there were no orders at all, because the division by zero becomes null and then 0.
   */
  ordersLinkedPct: number
  tiers: Counted[]
  /**
   * Drawn from all app orders a member ever placed, apart from cancelled and rejected ones, so it
   * doesn't change with the chosen days.
   */
  cohorts: Counted[]
  /**
   * Stores without an app order in the period don't appear.
   */
  branches: { id: string; name: string; orders: number; revenueCents: number }[]
}

/** Below it, what is counted for each member says little about members. */
const MOST_ORDERS_PCT = 80

/** What members did within some days, in numbers that name nobody. */
export default centreAction({
  right: 'manage_patron_app_global',
  fields: z.object({ days: z.union([z.literal(30), z.literal(90), z.literal(180), z.literal(365)]) }),
  async run({ sql, scope, fields }) {
    const [report] = await jsonRows<MemberReport>(sql, REPORT, [scope.customerId, fields.days])
    const { summary, ordersLinkedPct, ...lists } = report!
    // A period without orders has a percentage of 0, yet nothing is missing from it, so it counts
    // as reliable. With 7 of 10 orders linked the result is 70 and the note appears; with 8 of 10
    // it is 80 and just enough.
    const reliable = summary.orders === 0 || ordersLinkedPct >= MOST_ORDERS_PCT
    return {
      summary,
      ...lists,
      dataQuality: {
        reliable,
        notes: reliable
          ? []
          : ['Many app orders name no member, so what is counted for each member is too low.'],
        ordersLinkedPct,
        appLinkedPct: summary.patrons ? Math.round((summary.appProfiles / summary.patrons) * 100) : 0,
      },
    }
  },
})

/**
 * $1 is the company and $2 the number of days. `sums` has a single row, so the final select gives
 * one row too; the `||` join several objects into one summary, where a repeated key would
 * overwrite the earlier one. In the cohorts the first matching case wins, so recency goes before
 * frequency: someone with 6 orders, the last of them 90 days ago, is `at_risk` and not one of the
 * `best_customers`. Moving the cases would shift members between groups.
 */
const REPORT = `
  with members as (
    select *, created_at >= now() - make_interval(days => $2::int) as is_new,
      coalesce(last_visit >= now() - interval '60 days', false) as is_seen
    from patrons where customer_id = $1 and not starts_with(phone_number, 'deleted-')
  ), profiles as (
    select created_at >= now() - make_interval(days => $2::int) as is_new
    from patron_app_profiles where customer_id = $1 and status <> 'deleted'
  ), placed as (
    select *, state not in ('cancelled', 'rejected') as counts from patron_app_orders
    where customer_id = $1 and created_at >= now() - make_interval(days => $2::int)
  ), linked as (
    select patron_id, count(*) as orders, max(created_at) as last, min(created_at) as first
    from external_orders
    where customer_id = $1 and source = 'customer_app' and patron_id is not null and state not in ('cancelled', 'rejected')
    group by patron_id
  ), topups as (
    select amount_cents from patron_wallet_topups
    where customer_id = $1 and status = 'posted' and created_at >= now() - make_interval(days => $2::int)
  ), sums as (
    select
      (select count(*) from placed) as orders,
      (select count(*) from external_orders where id in (select id from placed) and patron_id is not null) as named,
      (select count(distinct patron_id) from external_orders where id in (select id from placed)) as people,
      (select coalesce(round(sum(total) * 100), 0) from placed where counts) as revenue,
      (select count(*) from placed where counts) as paid
  )
  select
    (select jsonb_build_object(
        'patrons', count(*), 'newRegistrations', count(*) filter (where is_new),
        'activePatrons', count(*) filter (where is_seen), 'inactivePatrons', count(*) filter (where not is_seen)) from members)
    || (select jsonb_build_object('appProfiles', count(*), 'newAppProfiles', count(*) filter (where is_new)) from profiles)
    || jsonb_build_object(
        'marketingConsented', (select count(*) from (
            select distinct on (patron_id) is_given from internal.member_consents
            where kind = 'marketing' and patron_id in (select id from members) order by patron_id, id desc
          ) as newest where is_given),
        'orders', orders, 'orderFrequency', coalesce(round(named::numeric / nullif(people, 0), 1), 0),
        'revenueCents', revenue, 'averageBasketCents', coalesce(round(revenue / nullif(paid, 0)), 0),
        'walletsOpened', (select count(*) from patron_wallets where customer_id = $1))
    || (select jsonb_build_object('topupsVerified', count(*), 'topupValueCents', coalesce(sum(amount_cents), 0)) from topups)
      as summary,
    coalesce(round(named * 100.0 / nullif(orders, 0)), 0) as "ordersLinkedPct",
    (select coalesce(jsonb_agg(tier order by count desc, name), '[]') from (
        select coalesce(tier, 'none') as name, count(*) as count from members group by 1) as tier) as tiers,
    (select coalesce(jsonb_agg(cohort order by count desc, name), '[]') from (
        select case
            when last < now() - interval '180 days' then 'lost'
            when last < now() - interval '60 days' then 'at_risk'
            when orders >= 5 then 'best_customers'
            when orders >= 3 then 'regulars'
            when first >= now() - interval '30 days' then 'new_customers'
            else 'occasional' end as name, count(*) as count
        from linked group by 1) as cohort) as cohorts,
    (select coalesce(jsonb_agg(store order by store."revenueCents" desc, name), '[]') from (
        select branches.id, name, count(*) as orders, coalesce(round(sum(total) filter (where counts) * 100), 0) as "revenueCents"
        from placed join branches on branches.id = branch_id group by branches.id) as store) as branches
  from sums`
