/*
 * Gives the menu a ground class and a drawing for a product, and an icon with a ground for a
 * category. Products are worked through first, because a category borrows the tone already found
 * for its first product. Both maps are rebuilt together when the products, category colours,
 * departments or product looks change, and callers read them through the two returned lookups.
 */
import type { LucideIcon } from 'lucide-react'
import { useMemo } from 'react'
import { iconForName } from '@/pos/buttons/buttonIcons'
import { tonedWith } from '@/pos/grid/tileColours'
import { useProductLooks } from '@/pos/grid/useProductLooks'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import type { usePOSCatalog } from '@/terminal/catalogue/usePOSCatalog'
import { usePosDepartments } from '@/terminal/catalogue/usePosDepartments'
import { drawingFor } from './drawings'

/** How a product looks on the menu. */
export interface MenuLook {
  /** The class of its ground. */
  tone: string
  /** Stands in for a picture. */
  drawing: string
}

type Catalogue = Pick<ReturnType<typeof usePOSCatalog>, 'products' | 'categoryColors'>

/** The colours and signs of the branch's departments, as its tills show them. */
export function useMenuLooks(tenantId: string | null, branchId: string, catalogue: Catalogue) {
  const { products, categoryColors } = catalogue
  const productLook = useProductLooks(tenantId, branchId)
  const departments = usePosDepartments(branchId, tenantId)
  return useMemo(() => {
    const names = new Map(departments.map(({ id, name }) => [id, name]))
    const looks = new Map(
      products.map((row): [string, MenuLook] => {
        const { name, category, department_group_id: department } = row.product
        // The product's own colour wins, then its category's, then the plain foreground colour.
        const colour = productLook(row).colour ?? categoryColors[category ?? ''] ?? 'var(--foreground-base)'
        const drawing = drawingFor(name, names.get(department ?? ''), category)
        return [row.id, { tone: tonedWith(colour), drawing }]
      }),
    )
    const ofCategory = new Map<string, { icon: LucideIcon; tone: string }>()
    for (const row of products) {
      const { category } = row.product
      // The first product in catalogue order decides for its category; products without a category
      // add no entry.
      if (!category || ofCategory.has(category)) continue
      const icon = iconForName(category) ?? productLook(row).icon
      ofCategory.set(category, { icon, tone: looks.get(row.id)!.tone })
    }
    return {
      // The assertion holds for rows of this same catalogue; a row from elsewhere would give
      // undefined.
      lookOf: (row: CatalogueRow) => looks.get(row.id)!,
      lookOfCategory: (name: string) => ofCategory.get(name)!,
    }
  }, [products, categoryColors, productLook, departments])
}
