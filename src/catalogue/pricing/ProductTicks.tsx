import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { CheckList } from '@/ui/fields/CheckList'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { categoryChoices, departmentChoices } from '../products/productLookups'
import { type ProductToChoose, productsIn, productsToChoose, setOptions } from './productSets'
import { stockGroupsQuery } from './stockGroups'

interface ProductTicksProps {
  tenantId: string
  isTicked: (product: ProductToChoose) => boolean
  onTick: (products: readonly ProductToChoose[], isTicked: boolean) => void
  /** Stands beside a product. */
  noteOf: (product: ProductToChoose) => string | undefined
}

/** Any number of the company's products, found by department, category or stock group, and by name. */
export function ProductTicks({ tenantId, isTicked, onTick, noteOf }: ProductTicksProps) {
  const { data: products, error, refetch } = useQuery(productsToChoose(tenantId))
  const { data: departments = [] } = useQuery(departmentChoices(tenantId))
  const { data: categories = [] } = useQuery(categoryChoices(tenantId))
  const { data: groups = [] } = useQuery(stockGroupsQuery(tenantId))
  const [chosen, setChosen] = useState('')
  if (error && !products) return <LoadError what="The products" error={error} onRetry={refetch} />
  if (!products) return <Skeleton className="h-80" />
  const shown = productsIn(products, chosen, { departments })
  const byId = new Map(products.map((product) => [product.id, product]))
  const areAllTicked = shown.length > 0 && shown.every(isTicked)
  return (
    <div className="grid gap-2">
      <div className="flex gap-2">
        <SearchSelect
          aria-label="Department, category or stock group"
          options={setOptions({ departments, categories, groups })}
          value={chosen}
          onValueChange={setChosen}
        />
        {chosen && (
          <Button
            variant="outline"
            disabled={shown.length === 0}
            onClick={() => onTick(shown, !areAllTicked)}
          >
            {areAllTicked ? 'Untick' : 'Tick'} all {count(shown.length)}
          </Button>
        )}
      </div>
      <CheckList
        options={shown.map((product) => ({
          value: product.id,
          label: product.name,
          detail: product.sku,
          note: noteOf(product),
          product,
        }))}
        isTicked={(id) => isTicked(byId.get(id)!)}
        onToggle={({ product }) => onTick([product], !isTicked(product))}
        searchLabel="Search products..."
        nothingFound="No products found."
      />
    </div>
  )
}
