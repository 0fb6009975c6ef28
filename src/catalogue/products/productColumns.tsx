import { Package } from 'lucide-react'
import { useState } from 'react'
import { count, money } from '@/shared/officeText'
import { isOwnPrice, resolveRetailPrice } from '@/shared/prices'
import type { DataColumn } from '@/ui/DataTable'
import { State } from '@/ui/State'
import type { ProductListRow } from './products'

const priceOf = (product: ProductListRow) => resolveRetailPrice(product, product.branch_price)

/** In a branch the price is what its tills ask, and says where head office's is another one. */
export const productColumns = (isBranch: boolean): readonly DataColumn<ProductListRow>[] => [
  {
    key: 'name',
    header: 'Name',
    searchable: ({ name, description, barcode }) => [name, description, barcode].filter(Boolean).join(' '),
    cell: ({ name, description, image_url: url }) => (
      <span className="flex min-w-0 items-center gap-2.5">
        <Thumbnail key={url} url={url} />
        <span className="truncate">
          <span className="font-medium">{name}</span>
          {description && <span className="ml-2 text-muted-foreground">{description}</span>}
        </span>
      </span>
    ),
    csv: ({ name }) => name,
  },
  { key: 'sku', header: 'SKU', width: 120, searchable: true, hideOnPhone: true },
  {
    key: 'category',
    header: 'Category',
    width: 140,
    searchable: true,
    hideOnPhone: 'entirely',
    cell: ({ category }) => category || '-',
  },
  {
    key: 'cost_excl',
    header: 'Cost',
    width: 90,
    numeric: true,
    hideOnPhone: 'entirely',
    cell: ({ cost_excl: cost }) => money(cost),
  },
  {
    key: 'price',
    header: 'Sell Price',
    width: isBranch ? 190 : 110,
    numeric: true,
    value: priceOf,
    cell: (product) => (
      <>
        {isOwnPrice(product, product.branch_price) && (
          <span className="mr-2 text-muted-foreground text-xs max-sm:hidden">
            Override · HQ {money(resolveRetailPrice(product))}
          </span>
        )}
        {money(priceOf(product))}
      </>
    ),
    csv: (product) => priceOf(product),
  },
  {
    key: 'variant_count',
    header: 'Variants',
    width: 90,
    numeric: true,
    hideOnPhone: 'entirely',
    cell: ({ variant_count: variants }) => (variants ? count(variants) : '—'),
  },
  {
    key: 'modifier_count',
    header: 'Modifiers',
    width: 100,
    numeric: true,
    hideOnPhone: 'entirely',
    cell: ({ modifier_count: modifiers }) => (modifiers ? count(modifiers) : '—'),
  },
  {
    key: 'is_active',
    header: 'Status',
    width: 90,
    hideOnPhone: true,
    cell: ({ is_active: isActive }) => <State>{isActive ? 'Active' : 'Inactive'}</State>,
  },
]

function Thumbnail({ url }: { url: string | null }) {
  const [isBroken, setIsBroken] = useState(false)
  return url && !isBroken ? (
    <img
      src={url}
      alt=""
      loading="lazy"
      decoding="async"
      className="size-7 shrink-0 rounded-sm object-cover"
      onError={() => setIsBroken(true)}
    />
  ) : (
    <Package aria-hidden className="size-7 shrink-0 rounded-sm bg-muted p-1.5 text-muted-foreground" />
  )
}
