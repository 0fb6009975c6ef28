import type { ComponentType } from 'react'
import type { Product } from './products'

/** What a panel of the stock card is told. It reads and saves by itself, apart from the card's "Save". */
export interface StockCardTabProps {
  product: Product
  /** The user may change no products, or head office keeps the menu to itself: the panel shows, and changes nothing. */
  readOnly: boolean
}

export interface StockCardTab {
  key: string
  label: string
  /** Loads the module whose default export is the panel. */
  load: () => Promise<{ default: ComponentType<StockCardTabProps> }>
}

/** What belongs to a product and stands in tables of its own, in the order of the card's tabs. */
export const STOCK_CARD_TABS: readonly StockCardTab[] = [
  { key: 'variants', label: 'Variants', load: () => import('./variants/VariantsCard') },
  { key: 'units', label: 'Sell Units', load: () => import('./units/UnitsCard') },
  { key: 'modifiers', label: 'Modifiers', load: () => import('./modifiers/ModifiersCard') },
  { key: 'bundles', label: 'Bundles', load: () => import('./bundles/BundlesCard') },
  { key: 'price-history', label: 'Price History', load: () => import('./history/PriceHistory') },
  { key: 'stock-history', label: 'Stock History', load: () => import('./history/StockHistoryTab') },
]
