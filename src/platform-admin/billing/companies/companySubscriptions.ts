import { backendClient } from '@/core/backendClient'
import { type Row, reachedRow, saveRow, updateExpected } from '@/core/writes'
import { addDays, sastDateString, startOfTradingDayIso } from '@/shared/tradingDay'
import { z } from '@/shared/zod'
import type { RowSource } from '@/ui/dataTable/backendRows'
import type { RecordChange } from '@/ui/record/useRecordForm'

/** A company's subscription to a plan of the price list. */
export type CompanySubscription = Row<'tenant_subscriptions'> & {
  client: string | null
  plan: string | null
  /** The status as people type it. */
  state: string
  /** It falls due before the first day that is charged for, so nobody ever collects it. */
  is_before_billing: boolean | null
}

export const companySubscriptions = (() =>
  backendClient.from('company_subscriptions').select()) as unknown as RowSource<CompanySubscription>

export const SUBSCRIPTION_STATES = [
  { value: 'trial', label: 'Trial' },
  { value: 'active', label: 'Active' },
  { value: 'past_due', label: 'Past due', needs: 'soon' },
  { value: 'suspended', label: 'Suspended', needs: 'now' },
  { value: 'cancelled', label: 'Cancelled' },
] as const

export const PAYMENT_METHODS = [
  { value: 'payfast', label: 'PayFast (online card)' },
  { value: 'debit_order', label: 'Debit Order (auto-collect)' },
  { value: 'manual', label: 'Manual EFT / cash' },
  { value: 'hidden_custom', label: 'Hidden custom (admin-issued only)' },
] as const

export const isUnpaid = ({ status }: CompanySubscription): boolean =>
  status === 'past_due' || status === 'suspended'

export const planSchema = z.object({ plan_id: z.string().check(z.minLength(1, 'Select a plan')) })

const agreedPrice = z.nullable(z.number().check(z.gte(0, 'Enter 0 or more')))

export const pricingSchema = z.object({
  price_override_monthly: agreedPrice,
  price_override_yearly: agreedPrice,
  discount_percent: z.nullable(z.number().check(z.gte(0, 'Enter 0 to 100'), z.lte(100, 'Enter 0 to 100'))),
  discount_amount: agreedPrice,
  payment_method: z.string(),
  admin_notes: z.string(),
})

export const savePlanChoice = saveRow('tenant_subscriptions')

export const savePricing = ({ changes, ...rest }: RecordChange<z.output<typeof pricingSchema>>) => {
  const { discount_percent, discount_amount } = changes
  return saveRow('tenant_subscriptions')({
    ...rest,
    changes: {
      ...changes,
      ...(discount_percent === null && { discount_percent: 0 }),
      ...(discount_amount === null && { discount_amount: 0 }),
    },
  })
}

export const dueDaySchema = z.object({
  next_billing_date: z.string().check(z.minLength(1, 'Choose a day')),
})

/** The period that is paid ends on the day on which the next one falls due. */
export const saveDueDay = ({ id, seen, values }: RecordChange<z.output<typeof dueDaySchema>>) =>
  updateExpected('tenant_subscriptions', id, seen, {
    next_billing_date: values.next_billing_date,
    current_period_end: startOfTradingDayIso(values.next_billing_date),
  })

export const inDays = (days: number): string => addDays(sastDateString(), days)

/** False when somebody else has confirmed it, or the money came another way. */
export async function confirmPayment({ id }: CompanySubscription): Promise<boolean> {
  const { data } = await backendClient
    .rpc('confirm_subscription_payment', { p_tenant_subscription_id: id })
    .throwOnError()
  return data
}

export const billingStart = {
  queryKey: ['platform_settings', 'billing-from'],
  async queryFn() {
    const { data } = await backendClient
      .from('platform_settings')
      .select('billing_from')
      .single()
      .throwOnError()
    return data.billing_from
  },
}

/** How many are never charged, because they fell due before that day. */
export const neverCharged = {
  queryKey: ['company_subscriptions', 'never-charged'],
  async queryFn() {
    const { count } = await backendClient
      .from('company_subscriptions')
      .select('id', { count: 'exact', head: true })
      .eq('is_before_billing', true)
      .throwOnError()
    return count ?? 0
  },
}

/** Null stops all charges. */
export async function setBillingStart(billing_from: string | null): Promise<void> {
  const { data } = await backendClient
    .from('platform_settings')
    .update({ billing_from })
    .eq('id', true)
    .select('id')
    .throwOnError()
  reachedRow(data)
}
