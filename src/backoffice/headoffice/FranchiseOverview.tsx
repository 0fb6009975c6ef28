import { useQuery } from '@tanstack/react-query'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { CompanyDayEnds } from '@/dayend/hub/CompanyDayEnds'
import { count as written } from '@/shared/officeText'
import { Alert } from '@/ui/Alert'
import { Button } from '@/ui/Button'
import { PageHeader } from '@/ui/PageHeader'
import { Section } from '@/ui/Section'
import { StoreInfrastructure } from '../branches/StoreInfrastructure'
import { FigureStrip } from '../frame/FigureStrip'
import { Overview } from '../frame/Overview'
import { useTabLink, useTabOpener } from '../navigation/useNavigation'
import { OnboardingChecklistWidget } from '../onboarding/OnboardingChecklistWidget'
import { CashUpHistory } from './CashUpHistory'
import { FranchisePerformance } from './FranchisePerformance'
import { loadFranchiseCounts } from './franchiseCounts'

const FIGURES = [
  { label: 'Stores', count: 'branches', tab: 'branches' },
  { label: 'Team', count: 'users', tab: 'users' },
  { label: 'Sales', count: 'sales', tab: 'reports' },
  { label: 'Products', count: 'products', tab: 'products' },
] as const

const QUICK_ACTIONS = [
  { label: 'Publish Menu', tab: 'menus', variant: 'default' },
  { label: 'Push Prices', tab: 'pricing', variant: 'outline' },
  { label: 'Review Requests', tab: 'requests', variant: 'outline' },
  { label: 'Health Scores', tab: 'compliance', variant: 'outline' },
] as const

/** The command centre of a company or a franchisee. */
export function FranchiseOverview() {
  const { type, tenantId, tenantName } = usePortalContext().context
  const opener = useTabOpener()
  const linkTo = useTabLink()
  const { data: counts, isError } = useQuery({
    queryKey: ['franchise-counts', tenantId],
    queryFn: () => loadFranchiseCounts(tenantId!),
    enabled: Boolean(tenantId),
    staleTime: Number.POSITIVE_INFINITY,
  })

  return (
    <Overview>
      <OnboardingChecklistWidget />
      <PageHeader
        title={type === 'franchisee' ? 'Franchisee Command Center' : 'Franchise Command Center'}
        subtitle={`${tenantName ?? 'Organisation'} — performance & control`}
      />
      <FigureStrip
        figures={FIGURES.map(({ label, count, tab }) => ({
          label,
          value: counts ? written(counts[count]) : isError ? '—' : '…',
          to: linkTo(tab),
        }))}
      />
      <QuickActions opener={opener} />
      {counts?.branches === 0 && <NoStores onAdd={opener('branches')} />}
      <FranchisePerformance />
      <CompanyDayEnds />
      {tenantId && <StoreInfrastructure tenantId={tenantId} />}
      {tenantId && <CashUpHistory tenantId={tenantId} limit={10} />}
    </Overview>
  )
}

function QuickActions({ opener }: { opener: ReturnType<typeof useTabOpener> }) {
  const actions = QUICK_ACTIONS.flatMap((action) => {
    const open = opener(action.tab)
    return open ? { ...action, open } : []
  })
  if (actions.length === 0) return null
  return (
    <div data-tour="demo-quick-actions">
      <Section title="Quick Actions">
        <div className="flex flex-wrap gap-2">
          {actions.map(({ open, tab, label, variant }) => (
            <Button key={tab} variant={variant} onClick={open}>
              {label}
            </Button>
          ))}
        </div>
      </Section>
    </div>
  )
}

function NoStores({ onAdd }: { onAdd: (() => void) | undefined }) {
  return (
    <Alert
      variant="warning"
      title="No stores configured"
      actions={
        onAdd && (
          <Button variant="link" size="sm" onClick={onAdd}>
            Add Store
          </Button>
        )
      }
    >
      Add your first store to start managing your franchise network.
    </Alert>
  )
}
