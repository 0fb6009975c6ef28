import { usePortalContext } from '@/core/portal/PortalProvider'
import { RecordDialog } from '@/ui/record/OpenedRecord'
import { readProduct } from './products'
import { StockCard } from './StockCard'
import { useMenuLock } from './useMenuLock'

export default function ProductsPage() {
  const { tenantId } = usePortalContext().context
  const { locked } = useMenuLock(tenantId)
  return (
    <RecordDialog
      name="product"
      queryKey={['products', tenantId]}
      read={readProduct}
      className="h-[calc(100dvh-2rem)] sm:max-w-5xl"
    >
      {(product) => product && <StockCard product={product} readOnly={locked} />}
    </RecordDialog>
  )
}
