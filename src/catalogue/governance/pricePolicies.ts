import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { saveRow, updateExpected } from '@/core/writes'
import { figure, money } from '@/shared/officeText'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'

export const pricePoliciesQuery = (tenantId: string) => ({
  queryKey: ['price_policies', tenantId, 'page'],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('price_policies')
        .select('*, product:products(name, is_active), store:branches(name, is_active)')
        .eq('tenant_id', tenantId)
        .order('created_at', { ascending: false })
        .order('id')
        .range(from, to),
    ),
})

export type PricePolicy = Awaited<ReturnType<ReturnType<typeof pricePoliciesQuery>['queryFn']>>[number]

type TypedField = 'locked_price' | 'min_price' | 'max_price' | 'effective_from' | 'effective_until'

/** Each kind of policy with what it needs to know. */
export const POLICY_TYPES: readonly { value: string; label: string; asks: readonly TypedField[] }[] = [
  { value: 'hard_lock', label: 'Hard Lock', asks: ['locked_price'] },
  { value: 'override_with_approval', label: 'Override (Approval Required)', asks: [] },
  {
    value: 'scheduled_change',
    label: 'Scheduled Change',
    asks: ['locked_price', 'effective_from', 'effective_until'],
  },
  { value: 'range', label: 'Price Range', asks: ['min_price', 'max_price'] },
]

export const typeOf = (type: string | null) => POLICY_TYPES.find(({ value }) => value === type)

export function policyPrice(policy: Pick<PricePolicy, 'locked_price' | 'min_price' | 'max_price'>): string {
  const { locked_price, min_price, max_price } = policy
  if (locked_price) return money(locked_price)
  return min_price && max_price ? `R${figure(min_price)}–R${figure(max_price)}` : '-'
}

export const pricePolicySchema = z.object({
  product_id: z.string().check(z.minLength(1, 'Please select a product')),
  store_id: z.string(),
  policy_type: z.string(),
  locked_price: z.nullable(z.number()),
  min_price: z.nullable(z.number()),
  max_price: z.nullable(z.number()),
  requires_approval: z.boolean(),
  effective_from: z.string(),
  effective_until: z.string(),
})

/** What was typed for another kind of policy, before the user chose this one, is left out. */
export const createPricePolicy =
  (tenantId: string) => (change: RecordChange<z.output<typeof pricePolicySchema>>) => {
    const { product_id, store_id, policy_type, requires_approval, ...typed } = change.values
    const asked = typeOf(policy_type)?.asks ?? []
    return saveRow('price_policies', { tenant_id: tenantId })({
      ...change,
      changes: {
        product_id,
        store_id: store_id || null,
        policy_type,
        requires_approval,
        ...Object.fromEntries(
          Object.entries(typed).map(([name, value]) => [
            name,
            asked.includes(name as TypedField) && value !== '' ? value : null,
          ]),
        ),
      },
    })
  }

export const switchPricePolicy = ({ id, is_active }: Pick<PricePolicy, 'id' | 'is_active'>) =>
  updateExpected('price_policies', id, {}, { is_active: !is_active })
