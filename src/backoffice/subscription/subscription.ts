import { backendClient } from '@/core/backendClient'
import { openPaymentPage } from '@/core/openPaymentPage'
import { readAllPages } from '@/core/readPages'
import { callServerFunction } from '@/core/serverFunctions'
import { reachedRow } from '@/core/writes'
import { newId } from '@/shared/ids'
import { sastDateString } from '@/shared/tradingDay'

/** The newest one. Null for a company without. */
export async function readSubscription(tenantId: string) {
  const { data } = await backendClient
    .from('tenant_subscriptions')
    .select('*, plan:subscription_plans(name, max_stores)')
    .eq('tenant_id', tenantId)
    .order('created_at', { ascending: false })
    .limit(1)
    .maybeSingle()
    .throwOnError()
  return data
}

export type Subscription = NonNullable<Awaited<ReturnType<typeof readSubscription>>>

/** What the next bill comes to, as things stand. Amounts of lines, `subtotal` and `discount` are without VAT. */
export interface Bill {
  lines: readonly { label: string; how: string | null; amount: number }[]
  subtotal: number
  discount: number
  vat: number
  /** Null while no price has been agreed. */
  total: number | null
  terminals: number
  includedPerStore: number
  terminalPrice: number
  screens: number
  screenPrice: number
}

export async function readBill(subscriptionId: string): Promise<Bill> {
  const { data } = await backendClient
    .rpc('subscription_bill', { p_tenant_subscription_id: subscriptionId })
    .throwOnError()
  return data as unknown as Bill
}

export const readActivations = (subscriptionId: string) =>
  readAllPages((from, to) =>
    backendClient
      .from('tenant_subscription_addons')
      .select('id, addon_id, branch_id, quantity, addon:subscription_addons(name, monthly_price)')
      .eq('tenant_subscription_id', subscriptionId)
      .is('deactivated_at', null)
      .order('created_at')
      .order('id')
      .range(from, to),
  )

export type Activation = Awaited<ReturnType<typeof readActivations>>[number]

export async function readAddonsOnOffer() {
  const { data } = await backendClient
    .from('subscription_addons')
    .select('id, name, monthly_price')
    .eq('is_active', true)
    // These are the prices of what is counted anyway.
    .or('addon_type.is.null,addon_type.not.in.(terminal,kds)')
    .order('name')
    .throwOnError()
  return data
}

/** The newest ones: a year and a half of months. */
const SHOWN_RUNS = 20

export async function readBillingRuns(subscriptionId: string) {
  const { data } = await backendClient
    .from('subscription_billing_runs')
    .select('id, billing_date, amount, status, notes')
    .eq('tenant_subscription_id', subscriptionId)
    .order('billing_date', { ascending: false })
    .limit(SHOWN_RUNS)
    .throwOnError()
  return data
}

export type BillingRun = Awaited<ReturnType<typeof readBillingRuns>>[number]

export interface AddonChoice {
  subscriptionId: string
  addonId: string
  branchId: string
  on: boolean
}

const DUPLICATE = '23505'

export async function switchAddon({ subscriptionId, addonId, branchId, on }: AddonChoice): Promise<void> {
  const place = { tenant_subscription_id: subscriptionId, addon_id: addonId, branch_id: branchId }
  if (on) {
    const { error } = await backendClient
      .from('tenant_subscription_addons')
      .insert({ id: newId(), ...place, quantity: 1 })
    // It is on already: by an attempt without an answer, or by somebody else.
    if (error && error.code !== DUPLICATE) throw error
    return
  }
  const { data } = await backendClient
    .from('tenant_subscription_addons')
    .update({ deactivated_at: new Date().toISOString() })
    .match(place)
    .is('deactivated_at', null)
    .select('id')
    .throwOnError()
  reachedRow(data, 'Nothing was changed: the add-on is off already, or you may not change it.')
}

export const cancelSubscription = ({ id, reason }: { id: string; reason: string }) =>
  callServerFunction('cancel-subscription', { subscription_id: id, reason: reason.trim() || null })

/** Takes the browser to the page on which the card is entered. */
export async function goToPayment(subscriptionId: string): Promise<void> {
  openPaymentPage(
    await callServerFunction('payfast-create-subscription', { tenant_subscription_id: subscriptionId }),
  )
}

const DAY_MS = 24 * 60 * 60 * 1000

/** Where no day was set. */
const DAYS_OF_GRACE = 5

/** Calendar days until an overdue amount must be there. */
export function daysOfGrace(deadline: string | null, now = new Date()): number {
  if (!deadline) return DAYS_OF_GRACE
  const days = (Date.parse(sastDateString(deadline)) - Date.parse(sastDateString(now))) / DAY_MS
  return Math.max(0, days)
}
