import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { type ProductListRow, readProductList } from '@/catalogue/products/products'
import { activeBranchesOf } from '@/core/companyBranches'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { money } from '@/shared/officeText'
import { resolveRetailPrice } from '@/shared/prices'
import { Choices } from '@/ui/fields/Choices'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { askToDiscard } from '@/ui/record/useLeaveGuard'
import { useMediaQuery } from '@/ui/useMediaQuery'
import { ForDistributors } from './ForDistributors'
import { ListingsOfProduct } from './ListingsOfProduct'

export default function ProductDistribution() {
  const { tenantId } = usePortalContext().context
  if (!tenantId) return null
  return (
    <ForDistributors
      tenantId={tenantId}
      whenOff="Centralised control of products, prices and POS layouts across every branch. This console is only active when your customer is in franchisor-controlled mode. Switch the toggle in Settings → Menu Control to enable centralised distribution."
    >
      <Products tenantId={tenantId} />
    </ForDistributors>
  )
}

function Products({ tenantId }: { tenantId: string }) {
  // The products page reads the same list, so that who comes from there finds it.
  const products = useQuery({
    queryKey: ['products', tenantId, undefined, 'list'],
    queryFn: () => readProductList({ tenantId }),
  })
  const branches = useQuery(activeBranchesOf(tenantId))
  const onSale = useMemo(
    () =>
      products.data
        ?.filter(({ is_active }) => is_active)
        .sort((one, other) => one.name.localeCompare(other.name)),
    [products.data],
  )
  const [chosenId, setChosenId] = useState<string>()
  const [isDirty, setIsDirty] = useState(false)
  const failed = [products, branches].find(({ data, error }) => error && !data)
  if (failed) return <LoadError what="The menu" error={failed.error} onRetry={failed.refetch} />
  if (!onSale || !branches.data) return <Skeleton className="h-96" aria-label="Loading…" />

  const product = onSale.find(({ id }) => id === chosenId) ?? onSale[0]

  async function choose(id: string) {
    if (id === product?.id || (isDirty && !(await askToDiscard()))) return
    setChosenId(id)
  }

  return (
    <>
      <h2 className="font-semibold">Menu Distribution</h2>
      <p className="text-muted-foreground">
        Push availability, prices and POS layouts to {branches.data.length}{' '}
        {branches.data.length === 1 ? 'branch' : 'branches'}.
      </p>
      <div className="grid min-w-0 grid-cols-1 gap-x-8 gap-y-3 lg:grid-cols-[20rem_minmax(0,1fr)]">
        <ProductChoice products={onSale} chosen={product?.id} onChoose={(id) => void choose(id)} />
        {product ? (
          <ListingsOfProduct key={product.id} product={product} stores={branches.data} onDirty={setIsDirty} />
        ) : (
          <EmptyState title="Select a product to begin." />
        )}
      </div>
    </>
  )
}

interface ProductChoiceProps {
  products: readonly ProductListRow[]
  chosen: string | undefined
  onChoose: (id: string) => void
}

function ProductChoice({ products, chosen, onChoose }: ProductChoiceProps) {
  const isNarrow = useMediaQuery('(width < 64rem)')
  const options = useMemo(
    () =>
      products.map((product) => ({
        value: product.id,
        label: product.name,
        detail: product.sku,
        note: money(resolveRetailPrice(product)),
        words: product.category ?? '',
      })),
    [products],
  )
  if (isNarrow) {
    return <SearchSelect aria-label="Product" options={options} value={chosen} onValueChange={onChoose} />
  }
  return (
    <div className="self-start rounded-md border focus-within:border-ring">
      <Choices
        options={options}
        isChosen={(id) => id === chosen}
        searchLabel="Search products…"
        nothingFound="No products"
        className="h-[60dvh] max-h-none"
        onChoose={({ value }) => onChoose(value)}
      />
    </div>
  )
}
