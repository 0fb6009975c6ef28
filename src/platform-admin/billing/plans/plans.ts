import { backendClient } from '@/core/backendClient'
import { type Row, saveRow, updateExpected } from '@/core/writes'
import { roundCents } from '@/shared/money'
import { money } from '@/shared/officeText'
import { planOffer } from '@/shared/planOffer'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'

export type Plan = Row<'subscription_plans'>

export const plansQuery = {
  queryKey: ['subscription_plans', 'console'],
  async queryFn() {
    const { data } = await backendClient
      .from('subscription_plans')
      .select()
      .order('sort_order')
      .order('name')
      .throwOnError()
    return data
  },
}

/** Whoever pays for a year has two months for nothing. */
export const yearlyPrice = (monthly: number | null): number | null =>
  monthly === null ? null : roundCents(monthly * 10)

export const withVat = (price: number | null): number | null =>
  price === null ? null : roundCents(price * 1.15)

/** What a plan costs a month, as people who choose one read it. */
export function monthlyText(plan: Plan): string {
  const offer = planOffer(plan, 'monthly')
  return offer ? `${money(offer.price)}/${offer.cycle === 'yearly' ? 'year' : 'mo'}` : 'Custom'
}

const price = z.nullable(z.number().check(z.gte(0, 'Enter 0 or more')))

export const planSchema = z.object({
  name: z.string().check(z.trim(), z.minLength(1, 'Name the plan')),
  slug: z.string().check(z.trim()),
  description: z.string().check(z.trim()),
  monthly_price: price,
  yearly_price: price,
  sort_order: z.nullable(z.int('Enter a whole number')),
  is_active: z.boolean(),
  is_hidden: z.boolean(),
})

const slugOf = (name: string) => name.toLowerCase().replace(/\s+/g, '_')

/** Site and sign-up know plans by their slugs, so each has one. */
export function savePlan({ values, changes, ...rest }: RecordChange<z.output<typeof planSchema>>) {
  return saveRow('subscription_plans')({
    ...rest,
    changes: {
      ...changes,
      ...(values.slug ? {} : { slug: slugOf(values.name) }),
      ...(values.sort_order === null ? { sort_order: 0 } : {}),
    },
  })
}

export const deactivatePlan = ({ id }: Plan) =>
  updateExpected('subscription_plans', id, {}, { is_active: false })
