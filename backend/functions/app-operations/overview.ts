/*
 * Gathers a company's app settings, its active stores and a few counts in one statement, so that
 * they all describe the same moment. The scope decides how much is counted: a null list of stores
 * stands for the whole company, while a list narrows stores and orders to its ids. The settings
 * row then decides which capabilities are reported as on, with top-ups depending on the gateway as
 * well.
 */
import { z } from 'zod'
import type { Row } from '../../../src/core/writes'
import { jsonRows } from '../sync-terminal-data/rows'
import { centreAction } from './action'
import { GATEWAY, isReady } from './gateway'
import { whatMayBeAsked } from './whatMayBeAsked'

type Ordering = Pick<
  Row<'branch_online_order_settings'>,
  | 'is_enabled'
  | 'prep_time_minutes'
  | 'cutoff_minutes'
  | 'slot_interval_minutes'
  | 'default_max_orders_per_slot'
>

interface Overview {
  settings: Row<'customer_app_settings'> | null
  /**
   * `onlineOrdering` is null for a store without a row of ordering settings, because the inner
   * select then finds nothing.
   */
  branches: { id: string; name: string; onlineOrdering: Ordering | null }[]
  /** Members are the company's: a franchisee learns of his orders alone. */
  metrics: { orders: number; wallets: number | null; openTickets: number | null }
}

export default centreAction({
  right: 'any',
  openToFranchisees: true,
  fields: z.object({}),
  async run({ sql, scope }) {
    // The two `case` expressions have no else, so a franchisee gets null for wallets and tickets,
    // which differs from a count of 0. `jsonb_agg` over no stores would be null too; the coalesce
    // makes it an empty list.
    const [overview] = await jsonRows<Overview>(
      sql,
      `select
         (select to_jsonb(customer_app_settings) from customer_app_settings where customer_id = $1) as settings,
         (select coalesce(jsonb_agg(jsonb_build_object('id', id, 'name', name, 'onlineOrdering', (
             select jsonb_build_object(
               'is_enabled', is_enabled, 'prep_time_minutes', prep_time_minutes, 'cutoff_minutes', cutoff_minutes,
               'slot_interval_minutes', slot_interval_minutes, 'default_max_orders_per_slot', default_max_orders_per_slot)
             from branch_online_order_settings where branch_id = branches.id)) order by name, id), '[]')
          from branches where customer_id = $1 and is_active and ($2::uuid[] is null or id = any ($2))) as branches,
         jsonb_build_object(
           'orders', (select count(*) from patron_app_orders
             where customer_id = $1 and ($2::uuid[] is null or branch_id = any ($2))),
           'wallets', case when $2::uuid[] is null then (select count(*) from patron_wallets where customer_id = $1) end,
           'openTickets', case when $2::uuid[] is null then (
             select count(*) from patron_support_tickets where customer_id = $1 and status = 'open') end
         ) as metrics`,
      [scope.customerId, scope.branchIds],
    )
    // The outer select has no `from`, so it gives exactly one row even when the company has no
    // settings yet.
    const { settings, branches, metrics } = overview!
    return {
      settings,
      branches,
      metrics,
      gateway: GATEWAY,
      capabilities: capabilitiesOf(settings),
      mayAsk: await whatMayBeAsked(sql, scope.customerId),
    }
  },
})

/** What members can do now. What needs a gateway stays off without one, whatever the switch says. */
function capabilitiesOf(settings: Overview['settings']) {
  // Without a settings row every name is off, since only a stored `true` counts. With
  // `wallet_topups_enabled` true and a gateway that isn't ready, `walletTopups` is false while
  // `walletBalance` still follows its own switch.
  const isOn = (name: keyof Row<'customer_app_settings'>) => settings?.[name] === true
  return {
    walletBalance: isOn('wallet_balance_enabled'),
    walletTopups: isOn('wallet_topups_enabled') && isReady(GATEWAY),
    walletPaymentAuthorization: isOn('wallet_payment_authorization_enabled'),
    walletSupport: isOn('wallet_support_enabled'),
    supportTickets: isOn('support_tickets_enabled'),
    onlineOrdering: isOn('online_ordering_enabled'),
    community: isOn('community_enabled'),
    marketingPush: isOn('marketing_push_enabled'),
  }
}
