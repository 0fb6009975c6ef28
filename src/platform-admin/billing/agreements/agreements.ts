import { backendClient } from '@/core/backendClient'
import { saveRow, updateExpected } from '@/core/writes'
import { z } from '@/shared/zod'
import type { RowSource } from '@/ui/dataTable/backendRows'

/** What an operator has agreed with a client by hand, beside the plans of the price list. */
export interface Agreement {
  id: string
  client: string | null
  plan_name: string
  billing_cycle: string
  amount: number
  next_billing_date: string | null
  status: string
  created_at: string
}

export const agreements = (() =>
  backendClient
    .from('client_agreements')
    .select(
      'id, client, plan_name, billing_cycle, amount, next_billing_date, status, created_at',
    )) as unknown as RowSource<Agreement>

interface AgreementFigures {
  monthly: number
  yearly: number
  active: number
  cancelled: number
}

export const agreementFigures = {
  queryKey: ['client_agreements', 'figures'],
  async queryFn() {
    const { data } = await backendClient.rpc('agreement_figures').throwOnError()
    return data as unknown as AgreementFigures
  },
}

export const CYCLES = [
  { value: 'monthly', label: 'Monthly' },
  { value: 'quarterly', label: 'Quarterly' },
  { value: 'annually', label: 'Annually' },
] as const

export const agreementSchema = z.object({
  customer_id: z.string().check(z.minLength(1, 'Choose a client')),
  plan_name: z.string().check(z.trim(), z.minLength(1, 'Name the plan')),
  billing_cycle: z.string(),
  amount: z.number('Enter an amount').check(z.positive('Enter an amount above 0')),
})

/** The backend says from when on it is due again. */
export const saveAgreement = saveRow('platform_subscriptions')

/** Ends an active agreement, or takes it up again. */
export const switchAgreement = ({ id, status }: Agreement) =>
  updateExpected(
    'platform_subscriptions',
    id,
    { status },
    { status: status === 'active' ? 'cancelled' : 'active' },
  )

/** The plan that a client pays for already, by its name. Null without one. */
export const planOf = (clientId: string) => ({
  queryKey: ['company_subscriptions', 'plan-of', clientId],
  async queryFn() {
    const { data } = await backendClient
      .from('company_subscriptions')
      .select('plan')
      .eq('tenant_id', clientId)
      .neq('status', 'cancelled')
      .maybeSingle()
      .throwOnError()
    return data?.plan ?? null
  },
})
