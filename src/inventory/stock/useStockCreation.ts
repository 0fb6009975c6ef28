import { logBusinessError } from '@/core/errors/errorReporter'
import { useAuth } from '@/core/session/AuthProvider'
import { markOnboardingStep } from '@/frame/onboarding/checklist'
import { causeOf } from '@/shared/failures/failures'
import { count } from '@/shared/officeText'
import { useSave } from '@/ui/record/useSave'
import { initialiseMissingStock, type StockScope } from './stock'

/** Gives the products on sale the stock records that they lack. */
export function useStockCreation(scope: StockScope) {
  const { user } = useAuth()
  return useSave(() => initialiseMissingStock(scope), {
    success: ({ records, branches }) =>
      records === 0
        ? { title: 'Already in sync', description: 'No missing stock records to create.' }
        : {
            title: 'Success',
            description: `Created ${count(records)} stock record(s) across ${count(branches)} branch(es).`,
          },
    failure: { title: 'Error', description: 'Failed to initialize stock' },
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
}
