import { amount, number, perUnit, share, withShares, withWidths } from '../report/columns'
import type { Report } from '../report/report'

interface Sold {
  orders: number
  units: number
  revenue: number
  share?: number
}

export interface SoldCategory extends Sold {
  category: string
}

export interface SoldProduct extends Sold {
  id: string
  sku: string | null
  name: string
  category: string
}

const byRevenue = (a: Sold, b: Sold) => b.revenue - a.revenue

const BARS = { type: 'hbar', currency: true, series: [{ key: 'revenue', label: 'Revenue' }] } as const
const heightOf = (bars: number) => Math.max(bars * 28 + 40, 220)

const CATEGORY_BARS = 15
export const SALES_CATEGORIES: Report<SoldCategory> = {
  id: 'sales-categories',
  title: 'Sales by category',
  period: 'last-30',
  fileName: 'sales_by_category',
  rowKey: (row) => row.category,
  complete: withShares('revenue'),
  sort: byRevenue,
  columns: [
    {
      key: 'category',
      label: 'Category',
      accessor: (row) => row.category,
      tooltip: 'Click the row to see every product that contributed to this category.',
    },
    // A sale of two categories is an order of both.
    { ...number<SoldCategory>('orders', 'Orders', 'Sales that hold goods of this category.'), total: false },
    number('units', 'Units Sold'),
    amount('revenue', 'Revenue', 'With VAT, after discounts and refunds.'),
    perUnit(
      {
        key: 'avg_price',
        label: 'Avg Unit Price',
        tooltip: 'Total Revenue ÷ Total Units Sold across all products in this category.',
      },
      'revenue',
      'units',
    ),
    share('(Category Revenue ÷ All-categories Revenue) × 100.'),
  ],
  chart: (rows) => ({
    ...BARS,
    title: 'Revenue by category',
    xKey: 'category',
    topN: CATEGORY_BARS,
    height: heightOf(Math.min(rows.length, CATEGORY_BARS)),
    data: rows.map((row) => ({ ...row })),
  }),
}

const PRODUCT_BARS = 20
export const PRODUCT_PERFORMANCE: Report<SoldProduct> = {
  id: 'product-performance',
  title: 'Product performance',
  period: 'last-30',
  fileName: 'product_performance',
  // Without a category of its own a product is also sold under that of combos.
  rowKey: ({ id, category }) => `${id} ${category}`,
  complete: withShares('revenue'),
  sort: byRevenue,
  columns: withWidths({ sku: 92, category: 110, orders: 100, units: 85, revenue: 120, avg_price: 125 }, [
    { key: 'sku', label: 'SKU', accessor: (row) => row.sku ?? '—' },
    { key: 'name', label: 'Product', accessor: (row) => row.name },
    { key: 'category', label: 'Category', accessor: (row) => row.category },
    { ...number<SoldProduct>('orders', 'Orders', 'Sales that hold this product.'), total: false },
    number('units', 'Units'),
    amount('revenue', 'Revenue', 'With VAT, after discounts and refunds.'),
    perUnit(
      { key: 'avg_price', label: 'Avg Price', tooltip: 'Total Revenue ÷ Total Units Sold for this product.' },
      'revenue',
      'units',
    ),
  ]),
  chart: (rows) => ({
    ...BARS,
    title: `Top ${PRODUCT_BARS} products by revenue`,
    xKey: 'name',
    topN: PRODUCT_BARS,
    height: heightOf(Math.min(rows.length, PRODUCT_BARS)),
    data: rows.map((row) => ({ ...row })),
  }),
}
