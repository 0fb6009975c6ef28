import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { z } from '@/shared/zod'
import { nameField, orElse, TOO_MANY } from './fields'

const readCombos = (tenantId: string) =>
  readAllPages((from, to) =>
    backendClient
      .from('combos')
      .select(
        `*, groups:combo_groups (
          id, name, min_select, max_select, display_order,
          items:combo_group_items (id, product_id, price_adjustment, display_order, product:products (name))
        )`,
      )
      .eq('tenant_id', tenantId)
      .order('name')
      .order('id')
      .order('display_order', { referencedTable: 'groups' })
      .order('display_order', { referencedTable: 'groups.items' })
      .range(from, to),
  )

export type Combo = Awaited<ReturnType<typeof readCombos>>[number]
export type ComboGroup = Combo['groups'][number]
export type ComboItem = ComboGroup['items'][number]

export const combosQuery = (tenantId: string) => ({
  queryKey: ['combos', tenantId, 'page'],
  queryFn: () => readCombos(tenantId),
})

/** The names of the stores that don't offer a combo, by its id. */
export const missingStoresQuery = (tenantId: string) => ({
  queryKey: ['combos', tenantId, 'missing-stores'],
  async queryFn(): Promise<Map<string, string[]>> {
    const { data } = await backendClient.rpc('stores_without_combos', { _tenant_id: tenantId }).throwOnError()
    return new Map(data.map(({ combo_id, stores }) => [combo_id, stores]))
  },
})

export const comboSchema = z.object({
  name: nameField,
  description: z.string().check(z.trim()),
  price: z.number('Enter a price').check(z.minimum(0, 'Enter 0 or more')),
  is_active: z.boolean(),
})

export const NEW_COMBO = { name: '', description: '', price: null, is_active: true }

/** Nobody can pick from a step that takes nothing. */
const atLeastOne = z.pipe(
  orElse(1),
  z.transform((most: number) => most || 1),
)

/** A step that can't be passed would keep its combo from being sold at all. */
export const comboGroupSchema = z
  .object({ name: nameField, min_select: orElse(1), max_select: atLeastOne })
  .check(
    z.refine(({ min_select, max_select }) => min_select <= max_select, {
      path: ['min_select'],
      message: TOO_MANY,
    }),
  )

export const NEW_COMBO_GROUP = { name: '', min_select: 1, max_select: 1 }

/** Twice in a group, a product would be picked twice by one tap, and its surcharge paid twice. */
export const comboItemSchema = (group: ComboGroup) =>
  z.object({
    product_id: z.string().check(
      z.minLength(1, 'Choose a product'),
      z.refine(
        (id) => !group.items.some(({ product_id }) => product_id === id),
        'This product is in the group already',
      ),
    ),
    price_adjustment: orElse(0),
  })

export const NEW_COMBO_ITEM = { product_id: '', price_adjustment: 0 }

type Sellable = Pick<Combo, 'is_active'> & {
  groups: readonly Pick<ComboGroup, 'name' | 'min_select' | 'items'>[]
}

/** Why no till can sell a combo, whatever its store has; null for one that is complete, or not on sale. */
export function whyUnsellable({ is_active: isActive, groups }: Sellable): string | null {
  if (!isActive) return null
  if (groups.length === 0) return 'Tills can’t sell it yet: add a choice group.'
  const short = groups.find(({ min_select, items }) => items.length < (min_select ?? 1))
  return short ? `Tills can’t sell it yet: "${short.name}" has too few products.` : null
}
