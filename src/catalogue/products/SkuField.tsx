import { useQuery } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import { useFormState, useWatch } from 'react-hook-form'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { Button } from '@/ui/Button'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { useSave } from '@/ui/record/useSave'
import type { ProductControl } from './ProductFields'
import { findSkuOwner, listProducts, PRODUCT_QUERIES } from './products'

const TYPING_MS = 400

interface SkuFieldProps {
  control: ProductControl
  tenantId: string
  /** The product itself, which may have its code. */
  ownId?: string
}

export const skuOwnerQuery = (tenantId: string, sku: string, ownId?: string) => ({
  queryKey: ['products', tenantId, 'sku-owner', sku, ownId],
  queryFn: () => findSkuOwner(tenantId, sku, ownId),
})

export const takenText = (name: string) =>
  `SKU already used by "${name}". Pick a different SKU or edit that product.`

/** Says while it is typed whether the code is free. The backend has the last word when the product is saved. */
export function SkuField({ control, tenantId, ownId }: SkuFieldProps) {
  const sku = useWatch({ control, name: 'sku' }).trim()
  const [asked, setAsked] = useState('')
  useEffect(() => {
    const timer = setTimeout(setAsked, TYPING_MS, sku)
    return () => clearTimeout(timer)
  }, [sku])
  const { data: owner, isError } = useQuery({
    ...skuOwnerQuery(tenantId, asked, ownId),
    enabled: asked !== '',
    retry: false,
  })
  const { errors } = useFormState({ control, name: 'sku' })
  const isKnown = asked === sku && owner !== undefined
  return (
    <FormField
      control={control}
      name="sku"
      label="SKU"
      required
      className="sm:col-span-2"
      hint={sku && !isError && !errors.sku && hintOf(isKnown ? owner : undefined)}
    >
      {(field) => (
        <Input
          {...field}
          placeholder="PROD-001"
          autoComplete="off"
          data-form-type="other"
          data-lpignore="true"
          data-1p-ignore
        />
      )}
    </FormField>
  )
}

/** Undefined until it is known, and null for a code that nobody has. */
function hintOf(owner: SkuOwner | null | undefined) {
  if (owner === undefined) return 'Checking availability…'
  if (owner === null) return <span className="text-success">✓ SKU is available</span>
  return <TakenSku owner={owner} />
}

export type SkuOwner = { id: string; name: string }

/** A branch that once took the product off its list sees it nowhere, and could never sell it again. */
function TakenSku({ owner: { id, name } }: { owner: SkuOwner }) {
  const { branchId } = usePortalContext().context
  const listing = useSave(() => listProducts([id], [branchId!]), {
    success: (added) =>
      added > 0 ? `${name} is sold at this branch now` : `${name} is on this branch's list`,
    refresh: PRODUCT_QUERIES,
  })
  return (
    <span className="text-destructive">
      {takenText(name)}{' '}
      {branchId && (
        <Button
          variant="link"
          className="h-auto p-0"
          disabled={listing.isPending}
          onClick={() => listing.mutate()}
        >
          Sell "{name}" at this branch
        </Button>
      )}
    </span>
  )
}
