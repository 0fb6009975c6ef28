import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { updateEach, updateExpected } from '@/core/writes'
import { groupBy } from '@/shared/groupBy'

/** What tills of the company show and what they don't, with the goods and departments that are switched off. */
export async function readMenuVisibility(tenantId: string) {
  const [products, departments] = await Promise.all([
    readAllPages((from, to) =>
      backendClient
        .from('products')
        .select('id, name, sku, category, is_active, off_with_department, department_group_id')
        .eq('customer_id', tenantId)
        .order('name')
        .order('id')
        .range(from, to),
    ),
    readAllPages((from, to) =>
      backendClient
        .from('department_groups')
        .select('id, parent_id, name, show_on_pos, is_active')
        .eq('tenant_id', tenantId)
        .order('sort_order')
        .order('id')
        .range(from, to),
    ),
  ])
  return { products, departments }
}

export type MenuVisibility = Awaited<ReturnType<typeof readMenuVisibility>>
export type MenuProduct = MenuVisibility['products'][number]

/** The lists with one row as it was saved: to read 10,000 products again for each would keep their switches waiting. */
export function withSaved({ products, departments }: MenuVisibility, saved: { id: string }): MenuVisibility {
  const follow = <Listed extends { id: string }>(rows: Listed[]) =>
    rows.map((row) => (row.id === saved.id ? { ...row, ...saved } : row))
  return { products: follow(products), departments: follow(departments) }
}

export interface MenuDepartment {
  id: string
  name: string
  /** The name of the department that it belongs to. */
  within: string | undefined
  show_on_pos: boolean
  is_active: boolean
  /** How many products stand in this very department, and not in one below it. */
  items: number
  shown: readonly string[]
  /** Those that went off with all the others, and not by themselves. */
  hiddenTogether: readonly string[]
}

export function menuDepartments({ products, departments }: MenuVisibility): MenuDepartment[] {
  const inside = groupBy(products, ({ department_group_id }) => department_group_id)
  const names = new Map(departments.map(({ id, name }) => [id, name]))
  return departments.map((department) => {
    const items = inside.get(department.id) ?? []
    const ids = (are: (product: MenuProduct) => boolean) => items.filter(are).map(({ id }) => id)
    return {
      ...department,
      within: names.get(department.parent_id ?? ''),
      items: items.length,
      shown: ids(({ is_active }) => is_active),
      hiddenTogether: ids(({ is_active, off_with_department }) => !is_active && off_with_department),
    }
  })
}

export const showDepartment = ({ id, isShown }: { id: string; isShown: boolean }) =>
  updateExpected('department_groups', id, {}, { show_on_pos: isShown })

const SHOWN = { is_active: true }
const HIDDEN_TOGETHER = { is_active: false, off_with_department: true }

/** Both say how many they have reached: what somebody else has switched meanwhile stays as it is. */
export const hideItems = (ids: readonly string[]) => updateEach('products', ids, SHOWN, HIDDEN_TOGETHER)
export const showItems = (ids: readonly string[]) => updateEach('products', ids, HIDDEN_TOGETHER, SHOWN)
