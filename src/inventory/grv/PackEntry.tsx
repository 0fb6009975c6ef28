/*
 * Turns packs as a supplier counts them into one voucher line in single units. The chosen product
 * lives with the caller, which gets each choice through onProduct, while unit, packs and pack cost
 * are kept here and go back to their defaults with each new choice. Quantity and unit cost are
 * worked out afresh on each render from these values, so the line handed to onLine carries the
 * figures shown below the fields. A product made in the quick-add dialog goes through the same
 * choose step as one picked from the list.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { ProductSelect } from '@/catalogue/ProductSelect'
import type { ProductChoice } from '@/catalogue/productChoices'
import { backendClient } from '@/core/backendClient'
import { newId } from '@/shared/ids'
import { figure, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { State } from '@/ui/figures/State'
import { FormDialog } from '@/ui/record/FormDialog'
import { QuickProduct } from './QuickProduct'
import { EMPTY_LINE, type VoucherLine } from './vouchers'

/**
 * The choice for single units. It stands for no row of product_units, so the lookup of the unit
 * finds nothing and the factor becomes 1.
 */
const EACH = 'each'
/**
 * Keeps four decimals: a pack of 24 at 100 gives 4.1667 a unit, where two decimals would give 4.17
 * and add up to 100.08 for the pack.
 */
const rounded = (value: number) => Math.round(value * 10_000) / 10_000

/** The units in which a product is bought or sold, such as a case of 24. */
const unitsQuery = (productId: string | undefined) => ({
  queryKey: ['product_units', productId, 'purchase'],
  enabled: productId !== undefined,
  // The assertion on productId holds because enabled keeps the query from running by itself while
  // no product is chosen.
  async queryFn() {
    const { data } = await backendClient
      .from('product_units')
      .select('id, unit_name, quantity_per_unit')
      .eq('product_id', productId!)
      .eq('is_active', true)
      .order('quantity_per_unit')
      .throwOnError()
    return data
  },
})

interface PackEntryProps {
  /** Chosen, and not on the voucher yet. */
  product: ProductChoice | null
  /**
   * Null clears the choice, also after a line was added.
   */
  onProduct: (product: ProductChoice | null) => void
  onLine: (line: VoucherLine) => void
}

/** Suppliers write packs and their price; the voucher holds single units and theirs. */
export function PackEntry({ product, onProduct, onLine }: PackEntryProps) {
  // Empty until the units are loaded, and then "Each" is the one option on offer.
  const { data: units = [] } = useQuery(unitsQuery(product?.id))
  const [unitId, setUnitId] = useState(EACH)
  // Null while the field is empty, which counts as no packs.
  const [packs, setPacks] = useState<number | null>(1)
  const [packCost, setPackCost] = useState<number | null>(null)

  /** Of a product that is made on the spot. Null while nobody makes one. */
  const [newName, setNewName] = useState<string | null>(null)
  // Falls back to 1 for "Each" and for a unit whose quantity is null or 0, so the division for the
  // unit cost can't be by zero.
  const factor = units.find(({ id }) => id === unitId)?.quantity_per_unit || 1
  // 3 packs of 24 make 72 units, and 1.5 packs make 36.
  const quantity = rounded((packs ?? 0) * factor)
  // Without a pack cost, or with 0, the product's own cost stands, or 0 if it has none. 120 for a
  // pack of 24 gives 5.
  const unitCost = packCost ? rounded(packCost / factor) : (product?.cost_excl ?? 0)

  // Unit ids belong to one product, so a unit kept from the last product would not be found among
  // those of the next.
  function choose(chosen: ProductChoice | null) {
    onProduct(chosen)
    setUnitId(EACH)
    setPacks(1)
    setPackCost(null)
  }

  const isWaiting = product !== null && quantity !== 0

  // The new line starts from EMPTY_LINE and takes its own id. The factor goes along as
  // pack_quantity, because quantity and cost are already in single units by then.
  function add() {
    if (!product || quantity === 0) return
    onLine({
      ...EMPTY_LINE,
      id: newId(),
      product_id: product.id,
      product_name: product.name,
      quantity_received: quantity,
      unit_cost: unitCost,
      pack_quantity: factor,
    })
    choose(null)
  }

  return (
    <fieldset className="flex flex-wrap items-end gap-3">
      <legend className="mb-2 font-semibold">Add Line Item</legend>
      <Field label="Product" className="min-w-60 grow">
        {(aria) => (
          <ProductSelect
            {...aria}
            placeholder="Search or select product..."
            costed
            nothingFound="No products found"
            onQuickAdd={setNewName}
            value={product?.id}
            onValueChange={(id) => id || choose(null)}
            onProduct={choose}
          />
        )}
      </Field>
      <Field label="Packs Received" className="w-32">
        {(aria) => <NumberField {...aria} decimals={3} trimZeros value={packs} onValueChange={setPacks} />}
      </Field>
      <Field label="Pack / Unit" className="w-44">
        {(aria) => (
          <Select
            {...aria}
            options={[
              { value: EACH, label: 'Each (×1)' },
              ...units.map(({ id, unit_name, quantity_per_unit }) => ({
                value: id,
                label: `${unit_name} (×${quantity_per_unit ?? 1})`,
              })),
            ]}
            value={unitId}
            onValueChange={setUnitId}
          />
        )}
      </Field>
      <Field label="Cost per Pack (optional)" className="w-44">
        {(aria) => <NumberField {...aria} min={0} value={packCost} onValueChange={setPackCost} />}
      </Field>
      {/* The form isn't saved past goods that are still here: they would be missing on the voucher. */}
      <Button variant="outline" data-unchosen={isWaiting || undefined} disabled={!isWaiting} onClick={add}>
        Add
      </Button>
      <Button variant="ghost" onClick={() => setNewName('')}>
        Quick add product
      </Button>
      <FormDialog open={newName !== null} onClose={() => setNewName(null)}>
        <QuickProduct name={newName ?? ''} onCreated={choose} />
      </FormDialog>
      {product && (
        <p className="flex w-full flex-wrap gap-x-4 text-muted-foreground text-xs">
          {`= ${figure(quantity)} base unit${quantity === 1 ? '' : 's'} @ ${money(unitCost)} ea`}
          {isWaiting && <State needs="soon">Not on the voucher until you press Add</State>}
        </p>
      )}
    </fieldset>
  )
}
