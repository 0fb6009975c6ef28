import { useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'
import { logEmptyResult } from '@/core/errors/errorReporter'
import { counted } from '@/shared/counted'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Alert } from '@/ui/page/Alert'
import { missingStock, type StockScope } from './stock'
import type { useStockCreation } from './useStockCreation'

interface MissingStockProps {
  scope: StockScope
  /** Null for who may not change stock: he could do nothing about it. */
  creation: ReturnType<typeof useStockCreation> | null
}

/** Products on sale whose stock nobody can set yet, for want of a record. */
export function MissingStock({ scope, creation }: MissingStockProps) {
  const { data } = useQuery(missingStock(scope))
  const { products = 0, missing = 0 } = data ?? {}
  const { branchId, tenantId } = scope
  // The list below says so itself, and offers to begin.
  const hasNone = Boolean(branchId) && products > 0 && missing === products
  useEffect(() => {
    if (hasNone) void logEmptyResult('STOCK_FETCH', { customerId: tenantId, branchId })
  }, [hasNone, tenantId, branchId])
  if (missing === 0 || hasNone || !creation) return null
  return (
    <Alert
      variant="warning"
      title={
        branchId
          ? `Showing ${count(products - missing)} of ${count(products)} products`
          : `${counted(missing, 'stock record')} missing`
      }
      actions={
        <Button size="sm" variant="outline" disabled={creation.isPending} onClick={() => creation.mutate()}>
          {creation.isPending ? 'Syncing...' : 'Sync missing stock'}
        </Button>
      }
    >
      {branchId
        ? `${count(missing)} product(s) have no stock record for this branch yet. Initialise to create them with a quantity of 0.`
        : 'Some products have no stock record at some of the branches. Initialise to create them with a quantity of 0.'}
    </Alert>
  )
}
