import { useQuery } from '@tanstack/react-query'
import { ArrowLeft, Layers } from 'lucide-react'
import { useNavigate, useSearchParams } from 'react-router'
import { pathAt } from '@/core/portal/addressedPlace'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useMayManage } from '@/frame/permissions/useMayManage'
import { tabPath } from '@/frame/tabs/officePage'
import { Button } from '@/ui/Button'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { readProduct } from '../products'
import { useMenuLock } from '../useMenuLock'
import VariantsCard from './VariantsCard'

/** The sizes, colours and flavours of the product that was chosen in the list. */
export default function VariantsPage() {
  const { context } = usePortalContext()
  const { tenantId = '' } = context
  const productId = useSearchParams()[0].get('product')
  const navigate = useNavigate()
  const { locked } = useMenuLock(tenantId)
  const { mayManage } = useMayManage('manage_products', tenantId)
  const {
    data: product,
    error,
    refetch,
  } = useQuery({
    queryKey: ['products', tenantId, 'with variants', productId],
    queryFn: () => readProduct(productId!),
    enabled: productId !== null,
  })
  const toList = () => void navigate(pathAt(tabPath('products'), context))

  if (!productId || product === null) {
    return (
      <EmptyState
        icon={Layers}
        title="Select a product from the Products tab to manage its variants"
        action={{ label: 'Products', onClick: toList }}
      />
    )
  }
  return (
    <>
      <Button variant="ghost" className="self-start" onClick={toList}>
        <ArrowLeft /> Back to Product Selection
      </Button>
      {error ? (
        <LoadError what="This product" error={error} onRetry={refetch} />
      ) : product ? (
        <VariantsCard product={product} readOnly={locked || !mayManage} />
      ) : (
        <Skeleton className="h-64" />
      )}
    </>
  )
}
