import { useQuery, useQueryClient } from '@tanstack/react-query'
import type { ComponentProps } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { money } from '@/shared/officeText'
import { resolveRetailPrice } from '@/shared/prices'
import { LookupField } from '@/ui/fields/LookupField'
import { firstProducts, type ProductChoice, readProductChoice, searchProducts } from './productChoices'

interface ProductSelectProps
  extends Omit<ComponentProps<'input'>, 'value' | 'defaultValue' | 'onChange' | 'type'> {
  /** The product's id. None is an empty text, as in a `Select`. */
  value: string | null | undefined
  onValueChange: (id: string) => void
  /** For what else the product brings along, such as its cost. */
  onProduct?: (product: ProductChoice) => void
  /** Shows what tills ask for each, in place of its code. */
  priced?: boolean
  /** For whoever buys: opens with the first products, and says what each has cost. */
  costed?: boolean
  /** Offers to add what was typed and isn't there. */
  onQuickAdd?: (name: string) => void
  nothingFound?: string
  /** Isn't offered: nothing takes its own place. */
  except?: string
}

const choiceKey = (id: string | null | undefined) => ['products', 'choice', id]

const tillPrice = (product: ProductChoice) => money(resolveRetailPrice(product))

const codeAndCost = ({ sku, cost_excl }: ProductChoice) =>
  [sku && `(${sku})`, cost_excl !== null && money(cost_excl)].filter(Boolean).join(' ')

const nameOf = (product: ProductChoice, priced?: boolean) =>
  priced ? `${product.name} — ${tillPrice(product)}` : product.name

/** One of the company's products, found by name, code or barcode. */
export function ProductSelect(given: ProductSelectProps) {
  const { value, onValueChange, onProduct, priced, costed, onQuickAdd, except, ...props } = given
  const { tenantId = '' } = usePortalContext().context
  const client = useQueryClient()
  const { data: chosen } = useQuery({
    queryKey: choiceKey(value),
    queryFn: () => readProductChoice(value!),
    enabled: Boolean(value),
    staleTime: Number.POSITIVE_INFINITY,
  })
  const optionOf = (product: ProductChoice) => ({
    value: product.id,
    label: product.name,
    detail: priced ? tillPrice(product) : costed ? codeAndCost(product) : product.sku,
    product,
  })
  return (
    <LookupField
      placeholder="Name, code or barcode"
      {...props}
      shown={value ? (chosen ? nameOf(chosen, priced) : '…') : ''}
      queryKey={['products', 'search', tenantId, except]}
      search={async (text) =>
        (await searchProducts(tenantId, text)).filter(({ id }) => id !== except).map(optionOf)
      }
      first={costed ? async () => (await firstProducts(tenantId)).map(optionOf) : undefined}
      onCreate={onQuickAdd}
      createLabel="Quick add"
      onChoose={(option) => {
        if (option) client.setQueryData(choiceKey(option.value), option.product)
        onValueChange(option?.value ?? '')
        if (option) onProduct?.(option.product)
      }}
    />
  )
}
