import { useQuery } from '@tanstack/react-query'
import { markOnboardingStep } from '@/backoffice/onboarding/checklist'
import { logBusinessError } from '@/core/errors/errorReporter'
import { useAuth } from '@/core/session/AuthProvider'
import { counted } from '@/shared/counted'
import { causeOf } from '@/shared/failures/failures'
import { count } from '@/shared/officeText'
import { Alert } from '@/ui/Alert'
import { Button } from '@/ui/Button'
import { useSave } from '@/ui/record/useSave'
import { initialiseMissingStock, missingStock, type StockScope } from './stock'

/** Products on sale whose stock nobody can set yet, for want of a record. */
export function MissingStock({ scope, mayManage }: { scope: StockScope; mayManage: boolean }) {
  const { user } = useAuth()
  const { data } = useQuery(missingStock(scope))
  const creation = useSave(() => initialiseMissingStock(scope), {
    success: ({ records, branches }) =>
      records === 0
        ? 'No missing stock records to create.'
        : `Created ${count(records)} stock record(s) across ${count(branches)} branch(es).`,
    failure: 'Failed to initialize stock',
    refresh: ['stock_list', 'missing_stock', 'inventory-analytics'],
    onSaved: () => {
      if (user) void markOnboardingStep(user.id, 'add_stock')
    },
    onFailed(error) {
      if (causeOf(error) !== 'line') {
        void logBusinessError('STOCK_INITIALIZE', error, { customerId: scope.tenantId })
      }
      return false
    },
  })
  if (!data?.missing) return null
  const { products, missing } = data
  return (
    <Alert
      variant="warning"
      title={
        scope.branchId
          ? `Showing ${count(products - missing)} of ${count(products)} products`
          : `${counted(missing, 'stock record')} missing`
      }
      actions={
        mayManage && (
          <Button size="sm" variant="outline" disabled={creation.isPending} onClick={() => creation.mutate()}>
            {creation.isPending ? 'Syncing...' : 'Sync missing stock'}
          </Button>
        )
      }
    >
      {scope.branchId
        ? `${count(missing)} product(s) have no stock record for this branch yet. Initialise to create them with a quantity of 0.`
        : 'Some products have no stock record at some of the branches. Initialise to create them with a quantity of 0.'}
    </Alert>
  )
}
