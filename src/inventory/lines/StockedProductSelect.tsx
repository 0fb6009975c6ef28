import { useState } from 'react'
import { type ProductChoice, searchProducts } from '@/catalogue/productChoices'
import { backendClient } from '@/core/backendClient'
import { figure } from '@/shared/officeText'
import { LookupField, type LookupFieldProps, type LookupOption } from '@/ui/fields/LookupField'

export interface StockedProduct extends ProductChoice {
  /** What the branch has of it. Null where its stock is others' to see. */
  onHand: number | null
}

interface Stock {
  tenantId: string
  branchId: string
  /** Whoever works at another branch is told nothing about this one's shelves, not that they are empty. */
  seesStock: boolean
}

async function searchStockedProducts(
  { tenantId, branchId, seesStock }: Stock,
  text: string,
): Promise<StockedProduct[]> {
  const products = await searchProducts(tenantId, text)
  if (!seesStock) return products.map((product) => ({ ...product, onHand: null }))
  const { data } = await backendClient
    .from('branch_stock')
    .select('product_id, quantity')
    .eq('branch_id', branchId)
    .in(
      'product_id',
      products.map(({ id }) => id),
    )
    .throwOnError()
  const onHand = new Map(data.map((stock) => [stock.product_id, stock.quantity]))
  return products.map((product) => ({ ...product, onHand: onHand.get(product.id) ?? 0 }))
}

interface StockedProductSelectProps
  extends Omit<LookupFieldProps<LookupOption>, 'shown' | 'onChoose' | 'queryKey' | 'search' | 'first'> {
  stock: Stock
  chosen: StockedProduct | null
  onProduct: (product: StockedProduct | null) => void
}

/** A product with what a branch has of it, for documents that take goods from there. */
export function StockedProductSelect(props: StockedProductSelectProps) {
  const { stock, chosen, onProduct, ...rest } = props
  // A new search begins with what is on the shelf now.
  const [opened] = useState(Date.now)
  return (
    <LookupField
      placeholder="Name, code or barcode"
      {...rest}
      shown={chosen?.name ?? ''}
      queryKey={['branch_stock', 'search', stock.branchId, stock.seesStock, opened]}
      search={async (text) => {
        const products = await searchStockedProducts(stock, text)
        return products.map((product) => ({
          value: product.id,
          label: product.name,
          detail: [product.sku, product.onHand !== null && `${figure(product.onHand)} on hand`]
            .filter(Boolean)
            .join(' — '),
          product,
        }))
      }}
      onChoose={(option) => onProduct(option?.product ?? null)}
    />
  )
}
