/*
 * Offers changes to all branches on the current page at once: switching the product on or off,
 * setting one price, or copying what another branch has. Each of them ends in the same onChange
 * with a list of branch ids and the fields to alter, and none saves anything itself. The price is
 * asked for in a dialog, whose form checks it before passing it on.
 */
import { useState } from 'react'
import { type PricedProduct, resolveRetailPrice } from '@/shared/prices'
import { z } from '@/shared/zod'
import { Button } from '@/ui/Button'
import { FormField } from '@/ui/fields/Form'
import { NumberField } from '@/ui/fields/NumberField'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { notify } from '@/ui/layers/toast'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import type { ListedStore } from './ListingsOfProduct'
import type { Listing } from './storeListings'

interface BulkChangesProps {
  product: PricedProduct
  stores: readonly ListedStore[]
  /** The branches on this page: all that stands here changes these alone. */
  visible: readonly string[]
  /**
   * What a branch shows now, unsaved edits included, so a copy takes those along too.
   */
  shownAt: (branchId: string) => Listing
  onChange: (branchIds: readonly string[], change: Partial<Listing>) => void
  disabled: boolean
}

export function BulkChanges({ product, stores, visible, shownAt, onChange, disabled }: BulkChangesProps) {
  const [sourceId, setSourceId] = useState('')
  const [asksPrice, setAsksPrice] = useState(false)
  // Looked up among all stores and not just the visible ones, so a branch on another page can
  // serve as the source. Without a match the copy button is disabled.
  const source = stores.find(({ id }) => id === sourceId)

  function copy() {
    if (!source) return
    // The source is left out of its own targets, as copying onto itself would only mark it as
    // edited. The others receive its whole listing, not just the fields in which they differ. With
    // A, B and C visible and A as source, B and C are changed.
    onChange(
      visible.filter((id) => id !== source.id),
      shownAt(source.id),
    )
    notify.success(`Copied from ${source.name}`)
  }

  return (
    <div className="flex flex-wrap items-center gap-2">
      {[true, false].map((isAvailable) => (
        <Button
          key={String(isAvailable)}
          size="sm"
          variant="outline"
          disabled={disabled}
          onClick={() => onChange(visible, { is_available: isAvailable })}
        >
          {isAvailable ? 'Enable visible' : 'Disable visible'}
        </Button>
      ))}
      <Button size="sm" variant="outline" disabled={disabled} onClick={() => setAsksPrice(true)}>
        Push price to visible
      </Button>
      <SearchSelect
        aria-label="Copy from"
        placeholder="Copy from…"
        className="h-control-sm w-36"
        options={stores.map(({ id, name, code }) => ({ value: id, label: name, detail: code ?? '' }))}
        value={sourceId}
        disabled={disabled}
        onValueChange={setSourceId}
      />
      <Button size="sm" variant="outline" disabled={disabled || !source} onClick={copy}>
        Apply to visible
      </Button>
      <FormDialog open={asksPrice} onClose={() => setAsksPrice(false)}>
        <PushPrice
          price={resolveRetailPrice(product)}
          onPush={(price) => onChange(visible, { price, is_available: true })}
        />
      </FormDialog>
    </div>
  )
}

/**
 * Zero is allowed, a negative or missing price is not.
 */
const schema = z.object({ price: z.number('Invalid price').check(z.minimum(0, 'Invalid price')) })

function PushPrice({ price, onPush }: { price: number; onPush: (price: number) => void }) {
  const form = useRecordForm({
    schema,
    record: { price },
    // Nothing is sent here: the price joins the unsaved edits of the page, and the message
    // therefore speaks of a queue. The same step makes the product available at those branches.
    save: async ({ values }) => onPush(values.price),
    success: 'Price queued for save',
  })
  return (
    <RecordForm
      form={form}
      title="Push price to all visible branches (R):"
      subtitle="They sell the product at this price once you have saved."
      saveLabel="Push price"
    >
      <FormField control={form.control} name="price" label="Price with VAT">
        {(field) => <NumberField {...field} prefix="R" min={0} />}
      </FormField>
    </RecordForm>
  )
}
