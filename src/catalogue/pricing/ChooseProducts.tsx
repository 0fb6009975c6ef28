/*
 * Opens a dialog in which products are ticked, and hands the ticked ones to the caller through
 * `onChosen`. It stores nothing itself. The dialog's content exists only while it is open, so each
 * opening starts without ticks.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { money } from '@/shared/officeText'
import { resolveRetailPrice } from '@/shared/prices'
import { z } from '@/shared/zod'
import { Button } from '@/ui/Button'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { ProductTicks } from './ProductTicks'
import { type ProductToChoose, productsToChoose } from './productSets'

interface ChooseProductsProps {
  tenantId: string
  /** What the document has already. */
  has: (productId: string) => boolean
  /**
   * Gets whole products, in the order of the loaded list and not of the ticking, without those the
   * document had when they were ticked.
   */
  onChosen: (products: ProductToChoose[]) => void
}

/** Adds many products to a document at once; its open line takes one by name or code. */
export function ChooseProducts(props: ChooseProductsProps) {
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <Button size="sm" variant="outline" className="in-disabled:hidden" onClick={() => setOpen(true)}>
        <Plus /> Add products
      </Button>
      <FormDialog open={isOpen} onClose={() => setOpen(false)}>
        {isOpen && <ChoiceOfProducts {...props} />}
      </FormDialog>
    </>
  )
}

const schema = z.object({ ids: z.array(z.string()) })
const NONE = { ids: [] }

function ChoiceOfProducts({ tenantId, has, onChosen }: ChooseProductsProps) {
  const { data: products = [] } = useQuery(productsToChoose(tenantId))
  const form = useRecordForm({
    schema,
    record: NONE,
    // The form holds ids alone, so they are looked up in the loaded products. An id that isn't
    // among them is dropped.
    async save({ values }) {
      const chosen = new Set(values.ids)
      onChosen(products.filter(({ id }) => chosen.has(id)))
    },
    success: '',
  })
  const ticked = new Set(form.watch('ids'))
  return (
    <RecordForm
      form={form}
      title="Add products"
      saveLabel={`Add ${ticked.size || ''}`}
      incomplete={ticked.size === 0}
    >
      <ProductTicks
        tenantId={tenantId}
        isTicked={({ id }) => ticked.has(id) || has(id)}
        noteOf={(product) =>
          has(product.id) ? 'is here' : product.is_active ? money(resolveRetailPrice(product)) : 'off'
        }
        onTick={(toggled, isTicked) => {
          // Products of the document look ticked but never enter `ids`. If it has A, ticking A and
          // B adds just B, and unticking both removes B while A stays ticked.
          const next = new Set(ticked)
          for (const { id } of toggled) {
            if (isTicked && !has(id)) next.add(id)
            else next.delete(id)
          }
          form.setValue('ids', [...next], { shouldDirty: true })
        }}
      />
    </RecordForm>
  )
}
