import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { categoryChoices, departmentChoices } from '@/catalogue/products/productLookups'
import { useMenuLock } from '@/catalogue/products/useMenuLock'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { count } from '@/shared/officeText'
import { SearchField } from '@/ui/dataTable/DataTableToolbar'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { Alert } from '@/ui/page/Alert'
import { DidYouKnowTip } from '@/ui/page/DidYouKnowTip'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Skeleton } from '@/ui/page/Skeleton'
import { Tabs, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { useLeaveGuard } from '@/ui/record/useLeaveGuard'
import { StoreMatrix } from './StoreMatrix'
import { StorePicker } from './StorePicker'
import { type Distribution, distributionQuery } from './stockDistribution'
import { UnsavedBar } from './UnsavedBar'
import { useTicks } from './useTicks'

export default function StockDistributionPage() {
  const { tenantId } = usePortalContext().context
  if (!tenantId) {
    return <Alert title="No client context">Switch into a client portal to manage stock distribution.</Alert>
  }
  return <DistributionOf tenantId={tenantId} />
}

function DistributionOf({ tenantId }: { tenantId: string }) {
  const { data, error, refetch } = useQuery(distributionQuery(tenantId))
  const { locked, isLoading } = useMenuLock(tenantId)
  const [view, setView] = useState('matrix')
  return (
    <div data-fills-page className="flex min-h-0 grow flex-col gap-3">
      <PageHeader
        title="Stock Distribution"
        subtitle={
          <span className="max-sm:hidden">
            Pick which stock items each branch carries. Stock-on-hand quantities remain per-branch.
          </span>
        }
        actions={
          data &&
          data.stores.length > 0 && (
            <Tabs value={view} onValueChange={setView}>
              <TabsList>
                <TabsTrigger value="matrix">Per-product matrix</TabsTrigger>
                <TabsTrigger value="picker">Per-branch picker</TabsTrigger>
              </TabsList>
            </Tabs>
          )
        }
      />
      {locked && (
        <Alert title="Menu locked by Head Office">
          Head office decides which products your tills sell. This view is read-only.
        </Alert>
      )}
      {error && !data && <LoadError what="The distribution" error={error} onRetry={refetch} />}
      {!error && (!data || isLoading) && <Waiting />}
      {data &&
        !isLoading &&
        (data.stores.length > 0 ? (
          <Views view={view} tenantId={tenantId} distribution={data} closed={locked} />
        ) : (
          <EmptyState
            title="No branch whose products you may change"
            description="An administrator can give you the right to manage products."
          />
        ))}
    </div>
  )
}

const Waiting = () => (
  <div role="status" className="grid grow content-start gap-3">
    <span className="sr-only">Loading the distribution...</span>
    <Skeleton className="h-control-sm max-w-xl" />
    <Skeleton className="h-96" />
  </div>
)

interface ViewsProps {
  view: string
  tenantId: string
  distribution: Distribution
  closed: boolean
}

function Views({ view, tenantId, distribution, closed }: ViewsProps) {
  const { stores, products } = distribution
  const [search, setSearch] = useState('')
  const [departmentId, setDepartmentId] = useState('')
  const [categoryId, setCategoryId] = useState('')
  const { data: departments = [] } = useQuery(departmentChoices(tenantId))
  const { data: categories = [] } = useQuery(categoryChoices(tenantId))
  // What is ticked in one view waits there while the other is looked at.
  const matrix = useTicks(distribution)
  const picker = useTicks(distribution)
  useLeaveGuard(matrix.count + picker.count > 0)

  const found = useMemo(() => {
    const text = search.trim().toLowerCase()
    return products.filter(
      (product) =>
        (!departmentId || product.department_group_id === departmentId) &&
        (!categoryId || product.category_id === categoryId) &&
        (product.name.toLowerCase().includes(text) || product.sku.toLowerCase().includes(text)),
    )
  }, [products, search, departmentId, categoryId])

  const open = view === 'matrix' ? matrix : picker
  return (
    <>
      {!closed && (
        <div className="empty:hidden max-sm:hidden">
          <DidYouKnowTip storageId="stock-distribution" title="How it works">
            Tick a branch for an item to make it available there (master record from HQ, quantities stay
            per-branch). Untick to hide it from that branch entirely. Use the <b>Per-product matrix</b> when
            deciding distribution one item at a time, or <b>Per-branch picker</b> when setting up a single
            store's catalogue.
          </DidYouKnowTip>
        </div>
      )}
      <div className="flex flex-wrap items-center gap-2">
        <div className="flex min-w-0 grow basis-56 max-sm:basis-full sm:max-w-64">
          <SearchField text={search} onType={setSearch} placeholder="Search by name or SKU…" />
        </div>
        <Narrow name="departments" choices={departments} value={departmentId} onChange={setDepartmentId} />
        <Narrow name="categories" choices={categories} value={categoryId} onChange={setCategoryId} />
        <p role="status" className="ml-auto text-muted-foreground text-xs tabular-nums max-sm:sr-only">
          {count(found.length)} item(s) · {stores.length} branch(es)
        </p>
      </div>
      {view === 'matrix' ? (
        <StoreMatrix
          stores={stores}
          products={found}
          ticks={matrix.ticks}
          onTick={matrix.tick}
          disabled={closed || matrix.isSaving}
        />
      ) : (
        <StorePicker
          stores={stores}
          products={found}
          everyProduct={products}
          picker={picker}
          closed={closed}
        />
      )}
      <UnsavedBar
        changes={open.count}
        saved={open.saved}
        saveLabel={view === 'matrix' ? 'Save changes' : `Save (${count(open.count)})`}
        isSaving={open.isSaving}
        onDiscard={open.discard}
        onSave={open.save}
      />
    </>
  )
}

interface NarrowProps {
  name: 'departments' | 'categories'
  choices: readonly { id: string; name: string }[]
  value: string
  onChange: (id: string) => void
}

function Narrow({ name, choices, value, onChange }: NarrowProps) {
  const all = { value: '', label: `All ${name}` }
  return (
    <SearchSelect
      aria-label={name === 'departments' ? 'Department' : 'Category'}
      className="h-control-sm w-44 max-sm:w-0 max-sm:grow"
      options={[all, ...choices.map(({ id, name: label }) => ({ value: id, label }))]}
      value={value}
      onValueChange={onChange}
    />
  )
}
