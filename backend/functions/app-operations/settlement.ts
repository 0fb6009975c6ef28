/*
 * Works out what a company owes its stores for a period and returns it with totals, fee settings
 * and a list of stores. settledPeriod turns the caller's scope and the fields into company, stores
 * and period; storesOf fetches a row per store for these, and addUp sums the rows. The fees in
 * those rows come ready-made from internal.settlement_by_store, so the settings that feesOf reads
 * are passed along and not applied here.
 */
import { z } from 'zod'
import type { Sql } from '../../db/database'
import { jsonRows } from '../sync-terminal-data/rows'
import { centreAction } from './action'
import { periodFields, type Settled, settledPeriod } from './settledPeriod'

/**
 * Amounts are in rand with decimals, not in cents. A field added here has to go into SUMMED too:
 * addUp casts its result, so the compiler won't notice a missing total.
 */
export interface Settlement {
  gross: number
  wallet_amount: number
  order_amount: number
  fee_percent_amount: number
  fee_fixed_amount: number
  fee_total: number
  net_payable: number
}

export interface StoreSettlement extends Settlement {
  /** Null for what was spent at stores that are gone. */
  branch_id: string | null
  /**
   * Reads "Deleted stores" when no branch matches. The query sorts by the branch's own name, which
   * is null then, so that row comes last.
   */
  branch_name: string
  branch_email: string
  wallet_count: number
  order_count: number
}

/**
 * A percentage of 2.75 passes and 2.755 doesn't. The extra recipient may stay empty, but other
 * text has to be an e-mail address.
 */
export const feeSettings = z.object({
  fee_percent: z
    .number()
    .min(0, 'The fee is between 0 and 100%')
    .max(100, 'The fee is between 0 and 100%')
    .multipleOf(0.01, 'The fee has no more than two decimals'),
  fee_fixed: z
    .number()
    .min(0, 'The fixed fee can’t be below zero')
    .max(1000, 'The fixed fee is R1 000 at most')
    .multipleOf(0.01, 'The fixed fee is in whole cents'),
  auto_email_enabled: z.boolean(),
  email_schedule: z.enum(['weekly', 'monthly', 'weekly_and_monthly', 'off']),
  extra_recipient: z.union([z.literal(''), z.email('This is no e-mail address')]),
})

export type FeeSettings = z.output<typeof feeSettings>

export const UNCHANGED_FEES: FeeSettings = {
  fee_percent: 0,
  fee_fixed: 0,
  auto_email_enabled: false,
  email_schedule: 'weekly_and_monthly',
  extra_recipient: '',
}

export async function feesOf(sql: Sql, customerId: string): Promise<FeeSettings> {
  const [settings] = await jsonRows<FeeSettings>(
    sql,
    `select fee_percent, fee_fixed, auto_email_enabled, email_schedule, extra_recipient
     from internal.settlement_settings where customer_id = $1`,
    [customerId],
  )
  // A company without a saved row gets no fees and no automatic e-mail.
  return settings ?? UNCHANGED_FEES
}

/** What each store is owed. */
export const storesOf = (sql: Sql, { customerId, branchIds, from, before }: Settled) =>
  jsonRows<StoreSettlement>(
    sql,
    `select store.*, coalesce(branches.name, 'Deleted stores') as branch_name, coalesce(trim(contact_email), '') as branch_email
     from internal.settlement_by_store($1, $2, $3, $4) as store left join branches on branches.id = branch_id
     order by branches.name, branch_id`,
    [customerId, branchIds, from, before],
  )

/**
 * Summed in whole cents by addUp: 0.1 and 0.2 become 10 and 20, and 30 / 100 gives 0.3, where
 * adding the fractions gives 0.30000000000000004. Without stores each total is 0.
 */
const SUMMED = [
  'gross',
  'wallet_amount',
  'order_amount',
  'fee_percent_amount',
  'fee_fixed_amount',
  'fee_total',
  'net_payable',
] as const

/** To the cent. */
export const addUp = (stores: readonly StoreSettlement[]): Settlement =>
  Object.fromEntries(
    SUMMED.map((name) => [
      name,
      stores.reduce((cents, store) => cents + Math.round(store[name] * 100), 0) / 100,
    ]),
  ) as unknown as Settlement

/** What members have spent at stores of the money that head office holds, and what it pays them for it. */
export default centreAction({
  right: 'manage_patron_app_wallets',
  openToFranchisees: true,
  fields: periodFields,
  async run({ sql, scope, fields }) {
    const settled = settledPeriod(scope, fields)
    const branches = await storesOf(sql, settled)
    // Can't be had by adding up the stores: who paid at two of them is one patron here. The period
    // includes its start but not its end, and null for the stores means no limit.
    const { rows } = await sql.query<{ patrons: number }>(
      `select count(distinct patron_id)::int as patrons from internal.app_redemptions
       where customer_id = $1 and ($2::uuid[] is null or branch_id = any ($2)) and occurred_at >= $3 and occurred_at < $4`,
      [settled.customerId, settled.branchIds, settled.from, settled.before],
    )
    // Goes by the stores of the scope, not by those in settled.
    const allBranches = await jsonRows<{ id: string; name: string }>(
      sql,
      `select id, name from branches
       where customer_id = $1 and ($2::uuid[] is null or id = any ($2)) order by name, id`,
      [scope.customerId, scope.branchIds],
    )
    const transactions = branches.reduce((sum, store) => sum + store.wallet_count + store.order_count, 0)
    // An aggregate without "group by" yields one row even if nothing matches, so rows[0] exists
    // and patrons is 0 then.
    return {
      totals: { ...addUp(branches), transactions, patrons: rows[0]!.patrons },
      branches,
      allBranches,
      settings: await feesOf(sql, scope.customerId),
    }
  },
})
