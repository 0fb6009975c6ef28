/*
 * Lists a product's units on its stock card and lets them be added, edited and deleted. `OwnRows`
 * gets the query, the columns and the delete action, and opens `UnitForm` for a row or for a new
 * unit.
 */
import { deleteRow } from '@/core/writes'
import { money } from '@/shared/officeText'
import type { DataColumn } from '@/ui/dataTable/DataTable'
import { useSave } from '@/ui/record/useSave'
import { OwnRows } from '../OwnRows'
import type { StockCardTabProps } from '../stockCardTabs'
import { type ProductUnit, unitsQuery } from './productUnits'
import { UnitForm } from './UnitForm'

/**
 * Flags that are off drop out: a base unit that is sold but not purchased gives "Base · Sell", and
 * one with no flag gives an empty text.
 */
const usesOf = (unit: ProductUnit) =>
  [unit.is_base_unit && 'Base', unit.is_sell_unit && 'Sell', unit.is_purchase_unit && 'Purchase']
    .filter(Boolean)
    .join(' · ')

const COLUMNS: DataColumn<ProductUnit>[] = [
  { key: 'unit_name', header: 'Unit' },
  {
    key: 'quantity_per_unit',
    header: 'Qty/Unit',
    numeric: true,
    width: 90,
    hideOnPhone: true,
    // A missing quantity counts as 1, as it does in the hint of `UnitForm`.
    cell: ({ quantity_per_unit }) => `${quantity_per_unit ?? 1}x`,
  },
  { key: 'barcode', header: 'Barcode', width: 150, hideOnPhone: true },
  { key: 'use', header: 'Type', width: 170, value: usesOf, hideOnPhone: 'entirely' },
  {
    key: 'sell_price',
    header: 'Price',
    numeric: true,
    width: 110,
    // This is the unit's own price, not one worked out from its quantity.
    cell: ({ sell_price }) => money(sell_price),
  },
]

/** The packs in which a product is sold and bought. */
export default function UnitsCard(props: StockCardTabProps) {
  const { product } = props
  const removal = useSave(({ id }: ProductUnit) => deleteRow('product_units', id), {
    success: 'Unit deleted',
    failure: 'Failed to delete',
    refresh: ['product_units', 'products'],
  })
  return (
    <OwnRows
      {...props}
      label="Sell / Purchase Units"
      query={unitsQuery(product.id)}
      columns={COLUMNS}
      empty="No units configured. Product sells as single unit only."
      addLabel="Add Unit"
      onDelete={removal.mutate}
    >
      {(unit) => <UnitForm product={product} unit={unit} />}
    </OwnRows>
  )
}
