import { useQuery } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import { useFormState, useWatch } from 'react-hook-form'
import { FormField } from '@/ui/Form'
import { Input } from '@/ui/Input'
import type { ProductControl } from './ProductFields'
import { findSkuOwner } from './products'

const TYPING_MS = 400

/** Says while it is typed whether the code is free. The backend has the last word when the product is saved. */
export function SkuField({ control, tenantId }: { control: ProductControl; tenantId: string }) {
  const sku = useWatch({ control, name: 'sku' }).trim()
  const [asked, setAsked] = useState('')
  useEffect(() => {
    const timer = setTimeout(setAsked, TYPING_MS, sku)
    return () => clearTimeout(timer)
  }, [sku])
  const { data: owner, isError } = useQuery({
    queryKey: ['products', tenantId, 'sku-owner', asked],
    queryFn: () => findSkuOwner(tenantId, asked),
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
function hintOf(owner: string | null | undefined) {
  if (owner === undefined) return 'Checking availability…'
  if (owner === null) return <span className="text-success">✓ SKU is available</span>
  return (
    <span className="text-destructive">
      Already used by "{owner}". Edit that product instead, or pick a different SKU.
    </span>
  )
}
