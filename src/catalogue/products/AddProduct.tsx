import { useQuery, useQueryClient } from '@tanstack/react-query'
import { Banknote, type LucideIcon, Package, Palette, Tag, Utensils } from 'lucide-react'
import { useState } from 'react'
import { activeBranchesOf } from '@/core/companyBranches'
import { logBusinessError } from '@/core/errors/errorReporter'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { markOnboardingStep } from '@/frame/onboarding/checklist'
import { causeOf, failureText } from '@/shared/failures/failures'
import { Accordion, AccordionContent, AccordionItem, AccordionTrigger } from '@/ui/page/Accordion'
import { RecordForm } from '@/ui/record/RecordForm'
import { useFaultInSight } from '@/ui/record/useFaultInSight'
import { type RecordChange, useRecordForm } from '@/ui/record/useRecordForm'
import { BranchTicks } from './BranchTicks'
import { PricingFields, type ProductControl, ProductFields } from './ProductFields'
import {
  type AddSection,
  fieldsOfAdd,
  NEW_PRODUCT,
  type NewProductValues,
  newProductSchema,
} from './productForm'
import { createProduct, PRODUCT_QUERIES } from './products'
import { RefusedValueError } from './RefusedValueError'
import { SkuField, type SkuOwner, skuOwnerQuery, takenText } from './SkuField'

interface AddedSection {
  key: AddSection
  title: string
  icon: LucideIcon
  Fields: typeof ProductFields
}

const SECTIONS: readonly AddedSection[] = [
  { key: 'pricing', title: 'Pricing & Margins', icon: Banknote, Fields: PricingFields },
  { key: 'codes', title: 'Identifiers & Codes', icon: Tag, Fields: ProductFields },
  { key: 'kitchen', title: 'POS & Kitchen', icon: Utensils, Fields: ProductFields },
  { key: 'stock', title: 'Stock & Pack', icon: Package, Fields: ProductFields },
  { key: 'attributes', title: 'Attributes', icon: Palette, Fields: ProductFields },
]

export function AddProduct({ tenantId }: { tenantId: string }) {
  const { branchId, branchName } = usePortalContext().context
  const { user } = useAuth()
  const client = useQueryClient()
  const { data: branches = [] } = useQuery({ ...activeBranchesOf(tenantId), enabled: !branchId })
  const [leftOut, setLeftOut] = useState<ReadonlySet<string>>(new Set())
  /** Once it was sent it may be there, although no answer has come. */
  const [sentId, setSentId] = useState<string>()
  const [openSections, setOpenSections] = useState<string[]>([])

  const listedAt = branchId ? [branchId] : branches.map(({ id }) => id).filter((id) => !leftOut.has(id))

  async function create(change: RecordChange<NewProductValues>) {
    const sku = change.values.sku.trim()
    const owner = client.getQueryData<SkuOwner | null>(skuOwnerQuery(tenantId, sku, sentId).queryKey)
    if (owner) throw new RefusedValueError('sku', takenText(owner.name))
    setSentId(change.id)
    try {
      return await createProduct(tenantId, listedAt)(change)
    } catch (error) {
      // A code that another product has, or a line that is gone, is nobody's fault.
      if (!['taken', 'line'].includes(causeOf(error))) {
        void logBusinessError('PRODUCT_CREATE', error, { customerId: tenantId })
      }
      const winner = /is already used by product "(.+)"/.exec(failureText(error))?.[1]
      if (!winner) throw error
      throw new RefusedValueError(
        'sku',
        `SKU "${sku}" is already used by "${winner}". Edit that product instead, or choose a different SKU.`,
      )
    }
  }

  const form = useRecordForm({
    schema: newProductSchema,
    record: NEW_PRODUCT,
    save: create,
    success: 'Product created successfully',
    failure: 'Failed to create product',
    refresh: PRODUCT_QUERIES,
    onSaved: () => {
      if (user) void markOnboardingStep(user.id, 'add_product')
    },
  })
  const control = form.control as unknown as ProductControl

  useFaultInSight(form.control, (names) =>
    setOpenSections((open) => [
      ...new Set([
        ...open,
        ...SECTIONS.filter(({ key }) => fieldsOfAdd(key).some(({ name }) => names.has(name))).map(
          ({ key }) => key,
        ),
      ]),
    ]),
  )

  return (
    <RecordForm
      form={form}
      title="Add New Product"
      subtitle="Create a new stock card. Expand sections below for advanced fields."
      saveLabel="Create Product"
      savingLabel="Creating..."
    >
      <div className="grid grid-cols-1 gap-4 sm:grid-cols-6">
        <SkuField control={control} tenantId={tenantId} ownId={sentId} />
        <ProductFields
          control={control}
          tenantId={tenantId}
          fields={fieldsOfAdd('top').filter(({ name }) => name !== 'sku')}
        />
      </div>
      {branchId ? (
        <p className="text-muted-foreground">
          This product will be assigned to <b>{branchName ?? 'current branch'}</b>
        </p>
      ) : (
        <BranchTicks branches={branches} leftOut={leftOut} onChange={setLeftOut} />
      )}
      <Accordion type="multiple" value={openSections} onValueChange={setOpenSections} className="border-t">
        {SECTIONS.map(({ key, title, icon: Icon, Fields }) => (
          <AccordionItem key={key} value={key}>
            <AccordionTrigger>
              <span className="flex items-center gap-2">
                <Icon aria-hidden className="size-4 text-muted-foreground" />
                {title}
              </span>
            </AccordionTrigger>
            <AccordionContent>
              <div className="grid grid-cols-1 gap-4 px-0.5 sm:grid-cols-6">
                <Fields control={control} tenantId={tenantId} fields={fieldsOfAdd(key)} />
              </div>
            </AccordionContent>
          </AccordionItem>
        ))}
      </Accordion>
    </RecordForm>
  )
}
