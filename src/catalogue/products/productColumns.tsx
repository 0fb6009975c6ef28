import { Package } from 'lucide-react'
import { useState } from 'react'
import { count, money } from '@/shared/officeText'
import { isOwnPrice, resolveRetailPrice } from '@/shared/prices'
import { getThumbUrl } from '@/terminal/catalogue/productImageCache'
import type { DataColumn } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import type { ProductListRow } from './products'

const priceOf = (product: ProductListRow) => resolveRetailPrice(product, product.branch_price)

/** In a branch the price is what its tills ask, and says where head office's is another one. */
export const productColumns = (isBranch: boolean): readonly DataColumn<ProductListRow>[] => [
  {
    key: 'name',
    header: 'Name',
    searchable: ({ name, description, barcode }) => [name, description, barcode].filter(Boolean).join(' '),
    picture: ({ image_url: url }) => <Thumbnail key={url} url={url} />,
    cell: ({ name, description }) => (
      <>
        <span className="font-medium">{name}</span>
        {description && <span className="ml-2 text-muted-foreground">{description}</span>}
      </>
    ),
    csv: ({ name }) => name,
  },
  { key: 'sku', header: 'SKU', width: 98, searchable: true, hideOnPhone: true },
  {
    key: 'category',
    header: 'Category',
    width: 106,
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
    width: isBranch ? 156 : 110,
    numeric: true,
    value: priceOf,
    cell: (product) => (
      <span className="grid justify-items-end leading-4">
        {money(priceOf(product))}
        {isOwnPrice(product, product.branch_price) && <Override hqPrice={resolveRetailPrice(product)} />}
      </span>
    ),
    csv: (product) => priceOf(product),
  },
  {
    key: 'variant_count',
    header: 'Variants',
    width: 80,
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
    width: 80,
    hideOnPhone: true,
    cell: ({ is_active: isActive }) => <State>{isActive ? 'Active' : 'Inactive'}</State>,
  },
]

const Override = ({ hqPrice }: { hqPrice: number }) => (
  <span
    title={`HQ price ${money(hqPrice)}`}
    className="max-w-full truncate text-muted-foreground text-xs leading-3.5 max-sm:hidden"
  >
    Override · HQ {money(hqPrice)}
  </span>
)

const THUMB_PX = 28

/** The small picture, else the one that was stored, else a mark in its place. */
function Thumbnail({ url }: { url: string | null }) {
  const [failures, setFailures] = useState(0)
  const address = url && [getThumbUrl(url, 2 * THUMB_PX), url][failures]
  return address ? (
    <img
      key={address}
      src={address}
      alt=""
      width={THUMB_PX}
      height={THUMB_PX}
      loading="lazy"
      decoding="async"
      className="size-7 shrink-0 rounded-sm object-cover"
      onError={() => setFailures(failures + 1)}
    />
  ) : (
    <Package aria-hidden className="size-7 shrink-0 rounded-sm bg-muted p-1.5 text-muted-foreground" />
  )
}
