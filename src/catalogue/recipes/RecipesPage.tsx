import { useQuery } from '@tanstack/react-query'
import { ChevronLeft } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useHqEditGuard } from '@/catalogue/governance/useHqEditGuard'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { money } from '@/shared/officeText'
import { resolveRetailPrice } from '@/shared/prices'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Choices } from '@/ui/fields/Choices'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { NotHere } from '@/ui/record/NotHere'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { Recipe } from './Recipe'
import { type RecipeBook, recipeBook, recipeLinesQuery, recipeProductsQuery } from './recipes'

/** What most kitchens want to keep of a price. */
const TARGET_PERCENT = 65

export default function RecipesPage() {
  const { tenantId } = usePortalContext().context
  return tenantId ? <RecipesOf tenantId={tenantId} /> : null
}

function RecipesOf({ tenantId }: { tenantId: string }) {
  const { banner, ...guard } = useHqEditGuard('Recipes')
  const products = useQuery(recipeProductsQuery(tenantId))
  const lines = useQuery(recipeLinesQuery(tenantId))
  const book = useMemo(
    () => products.data && lines.data && recipeBook(products.data, lines.data),
    [products.data, lines.data],
  )
  const [target, setTarget] = useState<number | null>(TARGET_PERCENT)
  const { id, open, close } = useOpenRecord()
  const product = id ? book?.products.get(id) : undefined
  const error = products.error ?? lines.error
  return (
    <>
      <PageHeader
        title="Recipe Management"
        subtitle={
          <span className="max-sm:hidden">
            Build complex products from components with costing, versioning & sub-recipes
          </span>
        }
      />
      {banner}
      {!book && error && (
        <LoadError
          what="The recipes"
          error={error}
          onRetry={() => Promise.all([products.refetch(), lines.refetch()])}
        />
      )}
      {!book && !error && <BookSkeleton />}
      {book && (
        <div
          data-noticed={banner ? '' : undefined}
          className="grid items-start gap-4 lg:grid-cols-[17rem_minmax(0,1fr)]"
        >
          <ProductList book={book} chosen={id} onChoose={open} className={cn(id && 'max-lg:hidden')} />
          <div className={cn('min-w-0', !id && 'max-lg:hidden')}>
            <Button variant="ghost" size="sm" className="-ml-3 mb-2 lg:hidden" onClick={close}>
              <ChevronLeft /> All products
            </Button>
            {product && (
              <Recipe
                key={product.id}
                tenantId={tenantId}
                product={product}
                book={book}
                target={target}
                onTarget={setTarget}
                {...guard}
              />
            )}
            {!id && (
              <EmptyState
                title="Select a Product"
                description="Select a product to view or edit its recipe"
              />
            )}
            {id && !product && <NotHere name="product" />}
          </div>
        </div>
      )}
    </>
  )
}

interface ProductListProps {
  book: RecipeBook
  chosen: string | null
  onChoose: (id: string) => void
  className?: string
}

function ProductList({ book, chosen, onChoose, className }: ProductListProps) {
  const options = useMemo(
    () =>
      [...book.products.values()]
        .filter(({ is_active }) => is_active)
        .map((product) => ({
          value: product.id,
          label: product.name,
          words: product.sku,
          under: `${product.sku} · ${money(resolveRetailPrice(product))}`,
          note: book.recipes.has(product.id) ? 'Recipe' : undefined,
        })),
    [book],
  )
  return (
    <Section title="Select Product" className={className}>
      <div className="-mx-1">
        <Choices
          options={options}
          isChosen={(id) => id === chosen}
          onChoose={({ value }) => value !== chosen && onChoose(value)}
          searchLabel="Search products..."
          nothingFound="No products found"
          // To the foot of the window, under the notice too.
          className="h-[calc(100dvh-15rem)] max-h-none min-h-60 in-data-noticed:h-[calc(100dvh-20rem)]"
        />
      </div>
    </Section>
  )
}

function BookSkeleton() {
  return (
    <div role="status" className="grid gap-4 lg:grid-cols-[17rem_minmax(0,1fr)]">
      <span className="sr-only">Loading recipe...</span>
      <Skeleton className="h-96" />
      <Skeleton className="h-96 max-lg:hidden" />
    </div>
  )
}
