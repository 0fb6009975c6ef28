/*
 * Gathers from the database what a company may see of one member: who he is, his wallet, his
 * purchases, his latest orders and a timeline of events. Each part is one SQL statement that
 * builds its JSON itself, and three of them share the same definition of a purchase. Only the
 * standing query compares the member with the company; the others go by his id alone. That is why
 * standingOf has to succeed before any of them runs.
 */
import type { MemberEvent } from '../../../src/patrons/members/timeline'
import type { Sql } from '../../db/database'
import { Refusal } from '../runtime/define'
import { jsonRows } from '../sync-terminal-data/rows'
import type { Scope } from './action'

/**
 * The subtotal is the line's amount as stored, not multiplied by 100 like the fields that end in
 * Cents.
 */
interface OrderItem {
  name: string | null
  quantity: number
  subtotal: number
}

/**
 * What PURCHASES answers, over all that he bought and not just the orders listed. App orders that
 * were cancelled or rejected are left out.
 */
interface Purchases {
  summary: {
    /**
     * Refunds, which have a negative amount, aren't counted here but do lower totalSpendCents.
     */
    totalOrders: number
    totalSpendCents: number
    /**
     * The spend after refunds, divided by the purchases that aren't refunds: a sale of 100.00 and
     * a refund of 40.00 give 6000 over one, so 6000. Without any purchase it is 0, because nullif
     * avoids the division by zero.
     */
    averageOrderCents: number
    /**
     * Lines with a negative subtotal count as items given back, so a product bought and returned
     * adds up to 0.
     */
    totalItemsBought: number
    appOrders: number
    /**
     * A sale that an app order points to counts under appOrders instead.
     */
    inStoreSales: number
    /**
     * Null when he bought nothing. A refund's time counts for both dates.
     */
    firstOrderAt: string | null
    lastOrderAt: string | null
  }
  /**
   * Grouped by name across app and store. A product of which nothing is left after returns is
   * dropped.
   */
  topItems: { name: string; quantity: number; spendCents: number; lastOrderedAt: string }[]
}

/**
 * A row of patron_deletion_requests as it stands, with the last three fields worked out when it is
 * read.
 */
export interface DeletionRequest {
  id: string
  patron_id: string
  member_code: string | null
  status: 'pending' | 'completed' | 'cancelled'
  requested_at: string
  estimated_completion_at: string
  requires_wallet_resolution: boolean
  /**
   * What the wallet holds now, not what it held when he asked.
   */
  wallet_balance_cents: number
  /**
   * True as soon as one voucher link belongs to this request, whatever became of the voucher.
   */
  hasVouchers: boolean
}

/**
 * The whole answer about one member. STANDING fills everything down to the consents, except
 * purchases, orders and timeline, which have queries of their own.
 */
export interface MemberRecord {
  patron: {
    id: string
    name: string | null
    email: string | null
    loyalty_points: number
  }
  /**
   * Null for a member without a profile in the app. He then has no tickets either, since those are
   * found by the profile's member code.
   */
  profile: { id: string; member_code: string | null; email: string | null; status: string } | null
  /**
   * Both are the same balance, but the available one is 0 unless the wallet is active.
   */
  wallet: { postedBalanceCents: number; availableBalanceCents: number }
  deletionRequests: DeletionRequest[]
  tickets: { status: string }[]
  /** The newest of each kind first. */
  consents: { consent_type: string; granted: boolean }[]
  purchases: Purchases
  /**
   * At most ORDERS_SHOWN of each. Cancelled and rejected app orders are listed here although the
   * purchases leave them out.
   */
  orders: {
    app: {
      id: string
      order_number: string | null
      state: string
      fulfilment_type: string | null
      payment_state: string | null
      total: number
      created_at: string
      items: OrderItem[]
    }[]
    inStore: {
      id: string
      payment_method: string | null
      total_amount: number
      created_at: string
      items: OrderItem[]
    }[]
  }
  timeline: MemberEvent[]
}

/** As many as the page lists, of each sort. */
const ORDERS_SHOWN = 30
const ITEMS_SHOWN = 15

/** What is known of a member and the money that he has, without what he did. */
const STANDING = `
  select jsonb_build_object('id', patrons.id, 'name', name, 'email', patrons.email, 'loyalty_points', loyalty_points) as patron,
    case when profile.id is not null then jsonb_build_object(
      'id', profile.id, 'member_code', profile.member_code, 'email', profile.email, 'status', profile.status) end as profile,
    jsonb_build_object(
      'postedBalanceCents', round(held * 100),
      'availableBalanceCents', case when wallet.status = 'active' then round(held * 100) else 0 end) as wallet,
    (select coalesce(jsonb_agg(to_jsonb(request) || jsonb_build_object(
        'requires_wallet_resolution', held > 0, 'wallet_balance_cents', round(held * 100),
        'hasVouchers', exists (select from internal.voucher_links where request_id = request.id)
      ) order by requested_at desc), '[]')
     from patron_deletion_requests as request where request.patron_id = patrons.id) as "deletionRequests",
    (select coalesce(jsonb_agg(jsonb_build_object('status', ticket.status)), '[]') from patron_support_tickets as ticket
     where ticket.customer_id = patrons.customer_id and ticket.member_code = profile.member_code) as tickets,
    (select coalesce(jsonb_agg(jsonb_build_object('consent_type', kind, 'granted', is_given) order by consent.id desc), '[]')
     from internal.member_consents as consent where consent.patron_id = patrons.id) as consents
  from patrons
  left join patron_app_profiles as profile on profile.patron_id = patrons.id
  left join patron_wallets as wallet on wallet.patron_id = profile.id
  left join lateral (select internal.wallet_balance(wallet.id) as held) as balance on true
  where patrons.id = $1 and patrons.customer_id = $2`

/** What he bought. An order from the app that was rung up is one purchase, not two. */
const BOUGHT = `
  app_orders as (
    select * from external_orders as placed where patron_id = $1 and source = 'customer_app'
  ), in_store as (
    select sales.*, branches.name as store from sales left join branches on branches.id = branch_id
    where patron_id = $1 and payment_status = 'completed' and not sales.is_sandbox
      and not exists (select from app_orders where tillora_sale_id = sales.id)
  ), bought as (
    select id, true as is_app, total as amount, created_at from app_orders where state not in ('cancelled', 'rejected')
    union all select id, false, total_amount, created_at from in_store
  ), lines as (
    select external_order_id as order_id, name, quantity, quantity as kept, line_total as amount, line.created_at
    from external_order_items as line where external_order_id in (select id from bought where is_app)
    union all
    select sale_id, product_name, quantity, case when subtotal < 0 then -abs(quantity) else quantity end, subtotal, created_at
    from sale_items where sale_id in (select id from bought where not is_app)
  )`

/**
 * Returns exactly one row even for a member who never bought anything, with zeros, null dates and
 * an empty list. Amounts are summed first and rounded to cents afterwards, so rounding doesn't
 * pile up line by line.
 */
const PURCHASES = `
  with ${BOUGHT}
  select
    (select jsonb_build_object(
        'totalOrders', count(*) filter (where amount >= 0), 'totalSpendCents', coalesce(round(sum(amount) * 100), 0),
        'averageOrderCents', coalesce(round(sum(amount) * 100 / nullif(count(*) filter (where amount >= 0), 0)), 0),
        'totalItemsBought', (select coalesce(sum(kept), 0) from lines),
        'appOrders', count(*) filter (where is_app), 'inStoreSales', count(*) filter (where not is_app and amount >= 0),
        'firstOrderAt', min(created_at), 'lastOrderAt', max(created_at))
     from bought) as summary,
    (select coalesce(jsonb_agg(item order by item.quantity desc, item.name), '[]') from (
       select name, sum(kept) as quantity, round(sum(amount) * 100) as "spendCents", max(created_at) as "lastOrderedAt"
       from lines where name is not null group by name having sum(kept) > 0 order by 2 desc, 1 limit ${ITEMS_SHOWN}) as item) as "topItems"`

/**
 * The argument is the name of a query within the same statement, put into the SQL as text, so it
 * must stay a constant from this code. It also needs the lines of BOUGHT to be in reach.
 */
const itemsOf = (order: string) => `(
  select coalesce(jsonb_agg(jsonb_build_object('name', name, 'quantity', quantity, 'subtotal', lines.amount)), '[]')
  from lines where order_id = ${order}.id)`

/**
 * The limits apply before the items are looked up, so lines are collected for the orders shown and
 * not for all that he ever placed.
 */
const ORDERS = `
  with ${BOUGHT}, newest_app as (
    select * from app_orders order by created_at desc limit ${ORDERS_SHOWN}
  ), newest_sales as (
    select * from in_store order by created_at desc limit ${ORDERS_SHOWN}
  )
  select
    (select coalesce(jsonb_agg(jsonb_build_object(
        'id', id, 'order_number', order_number, 'state', state, 'fulfilment_type', fulfilment_type,
        'payment_state', payment_state, 'total', coalesce(total, 0), 'created_at', created_at, 'items', ${itemsOf('newest_app')})), '[]')
     from newest_app) as app,
    (select coalesce(jsonb_agg(jsonb_build_object(
        'id', id, 'payment_method', payment_method, 'total_amount', total_amount, 'created_at', created_at,
        'items', ${itemsOf('newest_sales')})), '[]')
     from newest_sales) as "inStore"`

/**
 * Puts the events of all sources into one shape. The first select names the columns and the others
 * follow by position, so a new source must give id, kind, title, detail, time, source and cents in
 * that order, with null where no money moved. Only posted wallet movements appear, a sale that
 * belongs to an app order isn't shown a second time, and a campaign sent to several of his devices
 * is one event at its earliest time. The id settles the order of events with the same time.
 */
const TIMELINE = `
  with ${BOUGHT}
  select * from (
    select moved.id::text, case
        when transaction_type = 'admin_credit' then 'admin_credit'
        when starts_with(transaction_type, 'topup') then 'topup'
        else 'wallet' end as kind,
      case transaction_type
        when 'admin_credit' then 'Credit loaded by hand' when 'purchase' then 'Paid with the wallet'
        when 'refund' then 'Back to the wallet' when 'settlement_voucher' then 'Wallet settled'
        else 'Wallet' end as title,
      nullif(concat_ws(' · ', reason, metadata ->> 'external_reference'), '') as detail,
      moved.created_at as at, 'Wallet ledger' as source, round(amount * 100) as "amountCents"
    from patron_wallet_transactions as moved
    join patron_wallets as wallet on wallet.id = wallet_id
    join patron_app_profiles as profile on profile.id = wallet.patron_id
    where profile.patron_id = $1 and moved.status = 'posted'
    union all
    select id::text, 'app_order', 'App order ' || coalesce(order_number, ''), concat_ws(' · ', state, 'payment ' || payment_state),
      created_at, 'Member app', round(total * 100)
    from app_orders
    union all
    select id::text, 'linked_order', case when total_amount < 0 then 'Refund ' else 'Sale ' end || coalesce(order_number, ''),
      payment_method, created_at, coalesce(store, 'Store'), round(total_amount * 100)
    from in_store
    union all
    select id::text, 'account', case when amount > 0 then 'Charged to the house account' else 'House account paid' end,
      description, created_at, 'House account', round(amount * 100)
    from patron_account_transactions where account_id = (select id from patron_accounts where patron_id = $1)
    union all
    select id::text, 'loyalty', case
        when stamps_change <> 0 then to_char(stamps_change, 'FMSG999999990') || ' stamps'
        else to_char(points_change, 'FMSG999999990') || ' points' end,
      description, created_at, 'Loyalty', null
    from loyalty_transactions where patron_id = $1
    union all
    select id::text, 'consent', initcap(replace(kind, '_', ' ')) || case when is_given then ' granted' else ' withdrawn' end,
      'Version ' || version, created_at, source, null
    from internal.member_consents where patron_id = $1
    union all
    select ticket.id::text, 'support', 'Help request ' || coalesce(ticket_number, ''), concat_ws(' · ', subject, ticket.status),
      ticket.created_at, 'Member app', null
    from patron_support_tickets as ticket
    join patron_app_profiles as profile on profile.patron_id = $1 and profile.member_code = ticket.member_code
    where ticket.customer_id = profile.customer_id
    union all
    select campaign_id::text, 'push', 'Message: ' || title, body, min(sent_at), 'Member app', null
    from internal.push_messages
    join internal.push_campaigns as campaign on campaign.id = campaign_id
    join internal.app_devices as device on device.id = device_id
    join patron_app_profiles as profile on profile.id = profile_id
    where profile.patron_id = $1
    group by campaign_id, title, body
  ) as event
  order by at desc, id`

/**
 * The part that STANDING alone can fill, cheap enough to ask for without his history.
 */
type Standing = Omit<MemberRecord, 'purchases' | 'orders' | 'timeline'>

/** Refuses whoever is no member of the company in scope. */
export async function standingOf(
  sql: Sql,
  { customerId }: Pick<Scope, 'customerId'>,
  patronId: string,
): Promise<Standing> {
  // A member of another company gives no row, just like an unknown id, so the refusal doesn't tell
  // the two apart.
  const [standing] = await jsonRows<Standing>(sql, STANDING, [patronId, customerId])
  if (!standing) throw new Refusal('This member no longer exists.', { code: 'NOT_FOUND' })
  return standing
}

/** The newest first. Only for a member of whom `standingOf` has made sure. */
export const timelineOf = (sql: Sql, patronId: string) => jsonRows<MemberEvent>(sql, TIMELINE, [patronId])

/**
 * Runs standingOf first: it throws for a member of another company, and the queries after it
 * wouldn't notice.
 */
export async function memberRecord(sql: Sql, scope: Scope, patronId: string): Promise<MemberRecord> {
  const standing = await standingOf(sql, scope, patronId)
  const [purchases] = await jsonRows<Purchases>(sql, PURCHASES, [patronId])
  const [orders] = await jsonRows<MemberRecord['orders']>(sql, ORDERS, [patronId])
  const timeline = await timelineOf(sql, patronId)
  // Both queries select without a from clause, so they give one row each and the assertions hold.
  return { ...standing, purchases: purchases!, orders: orders!, timeline }
}
