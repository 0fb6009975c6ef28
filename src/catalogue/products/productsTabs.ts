import type { ComponentType } from 'react'

export interface ProductsTab {
  /** The tab is at `/dashboard?tab=products&view=<key>`. */
  key: string
  label: string
  /** Loads the module whose default export is the tab. */
  load: () => Promise<{ default: ComponentType }>
}

/** What stands on the products page beside the list, in the order of its tabs. */
export const PRODUCTS_TABS: readonly ProductsTab[] = [
  { key: 'menu-import', label: 'Menu Import', load: () => import('../menu-scan/MenuScanner') },
  { key: 'departments', label: 'Departments', load: () => import('../departments/DepartmentsPage') },
  { key: 'categories', label: 'Categories', load: () => import('../categories/CategoriesPage') },
  { key: 'variants', label: 'Variants', load: () => import('./variants/VariantsPage') },
  {
    key: 'stock',
    label: 'Stock',
    load: () => import('../../inventory/stock/StockManagementPanel'),
  },
  { key: 'photos', label: 'Photos', load: () => import('../pictures/ProductPhotosPage') },
]
