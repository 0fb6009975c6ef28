import { useQuery } from '@tanstack/react-query'
import { backendClient } from '@/core/backendClient'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { BalanceHealthTile } from '@/dayend/audit/BalanceHealthTile'
import { Alert } from '@/ui/Alert'
import { Button } from '@/ui/Button'
import { CountFigure } from '@/ui/CountFigure'
import { FigureRow } from '@/ui/Figure'
import { PageHeader } from '@/ui/PageHeader'
import { Overview } from '../frame/Overview'
import { useTabLink, useTabOpener } from '../navigation/useNavigation'
import { OnboardingChecklistWidget } from '../onboarding/OnboardingChecklistWidget'

const REFRESH_MS = 30_000

async function countAvailableProducts(branchId: string): Promise<number> {
  const { count, error } = await backendClient
    .from('branch_products')
    .select('id', { count: 'exact', head: true })
    .eq('branch_id', branchId)
    .eq('is_available', true)
  if (!error) return count ?? 0
  console.error('Error fetching branch stats:', error)
  throw error
}

/** A branch's command centre. */
export function StoreOverview() {
  const { branchId, branchName } = usePortalContext().context
  const openProducts = useTabOpener()('products')
  const productsPage = useTabLink()('products')
  const { data: products, isError } = useQuery({
    queryKey: ['branch-available-products', branchId],
    queryFn: () => countAvailableProducts(branchId!),
    enabled: Boolean(branchId),
    refetchInterval: REFRESH_MS,
    refetchOnWindowFocus: 'always',
  })

  return (
    <Overview>
      <OnboardingChecklistWidget />
      <PageHeader title="Store Command Center" subtitle={branchName && `${branchName} — today's snapshot`} />
      {products === 0 && (
        <Alert
          variant="warning"
          title="No products loaded"
          actions={
            openProducts && (
              <Button variant="link" size="sm" onClick={openProducts}>
                Load Products
              </Button>
            )
          }
        >
          Load your product catalogue to start selling.
        </Alert>
      )}
      <FigureRow>
        <BalanceHealthTile />
        <CountFigure
          label="Products"
          note="On sale in this store"
          count={products}
          failed={isError || !branchId}
          to={productsPage}
        />
      </FigureRow>
    </Overview>
  )
}
