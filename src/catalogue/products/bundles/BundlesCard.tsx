/*
 * Lists the products linked as children of the one on the card, with a form to add a link and a
 * way to remove one. OwnRows gets the query, the columns and the delete action, and both adding
 * and removing name the key that bundlesQuery starts with for refreshing.
 */
import { deleteRow } from '@/core/writes'
import type { DataColumn } from '@/ui/dataTable/DataTable'
import { useSave } from '@/ui/record/useSave'
import { OwnRows } from '../OwnRows'
import type { StockCardTabProps } from '../stockCardTabs'
import { BundleForm } from './BundleForm'
import { bundlesQuery, type ProductBundle } from './productBundles'

/**
 * A switch that is off leaves a falsy entry, which the filter drops before joining. Both on gives
 * "Auto-deduct · Breakdown", none gives an empty text.
 */
const settingsOf = (link: ProductBundle) =>
  [link.auto_deduct_child && 'Auto-deduct', link.auto_break_down && 'Breakdown'].filter(Boolean).join(' · ')

const COLUMNS: DataColumn<ProductBundle>[] = [
  { key: 'child', header: 'Child Product', value: ({ child }) => child?.name ?? 'Unknown' },
  { key: 'settings', header: 'Settings', width: 200, value: settingsOf, hideOnPhone: true },
  {
    key: 'child_quantity',
    header: 'Qty per Parent',
    numeric: true,
    width: 130,
    // A link stored without a quantity counts as one.
    cell: ({ child_quantity }) => `${child_quantity ?? 1}x`,
  },
]

/** What a case holds: with it, a sold case takes its single items from the shelf. */
export default function BundlesCard(props: StockCardTabProps) {
  const { product } = props
  // Deletes the row of the link by its own id, not by that of the child product.
  const removal = useSave(({ id }: ProductBundle) => deleteRow('product_bundles', id), {
    success: 'Bundle link removed',
    failure: 'Failed to delete',
    refresh: ['product_bundles'],
  })
  return (
    <OwnRows
      {...props}
      label="Bundle / Parent-Child Links"
      query={bundlesQuery(product.id)}
      columns={COLUMNS}
      empty="No child products linked. Use bundles to cascade stock (e.g. Case → Singles)."
      addLabel="Link Child Product"
      onDelete={removal.mutate}
      fixed
    >
      {() => <BundleForm product={product} />}
    </OwnRows>
  )
}
