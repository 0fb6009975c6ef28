/*
 * Registers the products page with the office frame; its component is imported only when `load`
 * runs.
 */
import { Package } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'products',
  title: 'Products',
  icon: Package,
  portals: ['branch', 'customer'],
  words: 'items menu price sku departments categories',
  opens: 'product',
  load: () => import('./ProductsPage'),
})
