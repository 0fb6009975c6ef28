import { Suspense } from 'react'
import { useNavigate, useSearchParams } from 'react-router'
import { pathAt } from '@/core/portal/addressedPlace'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { loadedOnDemand } from '@/core/routes/loadedOnDemand'
import { PageSkeleton } from '@/core/routes/PageSkeleton'
import { useMayManage } from '@/frame/permissions/useMayManage'
import { tabPath } from '@/frame/tabs/officePage'
import { Alert } from '@/ui/page/Alert'
import { Tabs, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { RecordDialog } from '@/ui/record/OpenedRecord'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { AddProduct } from './AddProduct'
import { ProductList } from './ProductList'
import { readProduct } from './products'
import { PRODUCTS_TABS } from './productsTabs'
import { StockCard } from './StockCard'
import { useMenuLock } from './useMenuLock'

const LIST = 'products'

const TABS = PRODUCTS_TABS.map(({ load, ...tab }) => ({ ...tab, Content: loadedOnDemand(load) }))

export default function ProductsPage() {
  const { context } = usePortalContext()
  const navigate = useNavigate()
  const view = useSearchParams()[0].get('view')
  const open = TABS.find(({ key }) => key === view)
  const { locked } = useMenuLock(context.tenantId)
  const { mayManage, isAsking } = useMayManage('manage_products', context.tenantId ?? '')

  /** Nothing else of the address goes along: search, filters and records are those of one tab. */
  function go(key: string, more = '') {
    void navigate(pathAt(tabPath(LIST) + (key === LIST ? '' : `&view=${key}${more}`), context))
  }

  return (
    <>
      {locked && (
        <Alert title="Menu locked by Head Office">
          Products, prices and availability are managed centrally by your franchisor. This view is read-only.
        </Alert>
      )}
      <Tabs value={open?.key ?? LIST} onValueChange={(key) => go(key)} className="shrink-0 print:hidden">
        <TabsList className="max-sm:flex-nowrap max-sm:overflow-x-auto">
          {[{ key: LIST, label: 'Products' }, ...TABS].map(({ key, label }) => (
            <TabsTrigger key={key} value={key}>
              {label}
            </TabsTrigger>
          ))}
        </TabsList>
      </Tabs>
      {open ? (
        <Suspense fallback={<PageSkeleton />}>
          <open.Content />
        </Suspense>
      ) : (
        <Products
          closed={locked || !(mayManage || isAsking)}
          onVariants={(productId) => go('variants', `&product=${productId}`)}
        />
      )}
    </>
  )
}

/** `closed` for whoever may look at the products and change none. */
function Products({ closed, onVariants }: { closed: boolean; onVariants: (productId: string) => void }) {
  const { tenantId = '' } = usePortalContext().context
  const { open, openNew } = useOpenRecord()

  return (
    <>
      <ProductList closed={closed} onOpen={open} onVariants={onVariants} onAdd={openNew} />
      <RecordDialog
        name="product"
        queryKey={['products', tenantId]}
        read={readProduct}
        className="h-[calc(100dvh-2rem)] sm:max-w-[1200px]"
      >
        {(product) =>
          product ? <StockCard product={product} readOnly={closed} /> : <AddProduct tenantId={tenantId} />
        }
      </RecordDialog>
    </>
  )
}
