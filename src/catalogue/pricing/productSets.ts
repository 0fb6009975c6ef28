import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { resolveRetailPrice } from '@/shared/prices'
import { type DepartmentChoice, inDepartment } from '../products/departmentTree'

/** All products of a company, on sale or not, with what they can be found by. */
export const productsToChoose = (tenantId: string) => ({
  queryKey: ['products', tenantId, 'choose'],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('products')
        .select(
          'id, name, sku, is_active, base_price, retail_incl, vat_type, department_group_id, category_id, product_group_id',
        )
        .eq('customer_id', tenantId)
        .order('name')
        .order('id')
        .range(from, to),
    ),
})

export type ProductToChoose = Awaited<ReturnType<ReturnType<typeof productsToChoose>['queryFn']>>[number]

/** What a line of a price list shows and keeps of its product. */
export const pricedLine = (product: Parameters<typeof resolveRetailPrice>[0]) => ({
  asked: resolveRetailPrice(product),
  vat_type: product.vat_type ?? '',
})

interface Named {
  id: string
  name: string
}

interface SetsOfProducts {
  departments: readonly DepartmentChoice[]
  categories: readonly Named[]
  groups: readonly Named[]
}

const KINDS = [
  { kind: 'department', sets: 'departments', detail: 'Department' },
  { kind: 'category', sets: 'categories', detail: 'Category' },
  { kind: 'group', sets: 'groups', detail: 'Stock group' },
] as const

/** One list for all three: people know a name, and not always what kind of thing bears it. */
export const setOptions = (sets: SetsOfProducts) => [
  { value: '', label: 'All products' },
  ...KINDS.flatMap(({ kind, sets: name, detail }) =>
    sets[name].map((set) => ({ value: `${kind} ${set.id}`, label: set.name, detail })),
  ),
]

export function productsIn(
  products: readonly ProductToChoose[],
  chosen: string,
  { departments }: Pick<SetsOfProducts, 'departments'>,
): readonly ProductToChoose[] {
  const [kind, id = ''] = chosen.split(' ')
  if (kind === 'department') return inDepartment(products, departments, id)
  const column = kind === 'category' ? 'category_id' : 'product_group_id'
  return id ? products.filter((product) => product[column] === id) : products
}
