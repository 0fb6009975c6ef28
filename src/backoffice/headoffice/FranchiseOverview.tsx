import { useQuery } from '@tanstack/react-query'
import {
  BookOpen,
  HeartPulse,
  Inbox,
  LayoutDashboard,
  Package,
  Receipt,
  Store,
  Tag,
  Users,
} from 'lucide-react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { CompanyDayEnds } from '@/dayend/hub/CompanyDayEnds'
import { useTabLink, useTabOpener } from '@/frame/navigation/useNavigation'
import { Button } from '@/ui/Button'
import { CountCard } from '@/ui/figures/CountCard'
import { StatRow } from '@/ui/figures/StatCard'
import { ActionTile } from '@/ui/page/ActionTile'
import { Alert } from '@/ui/page/Alert'
import { PageHeader } from '@/ui/page/PageHeader'
import { Group } from '@/ui/page/Section'
import { StoreInfrastructure } from '../branches/StoreInfrastructure'
import { Overview } from '../frame/Overview'
import { useWallScreen } from '../frame/useWallScreen'
import { OnboardingChecklistWidget } from '../onboarding/OnboardingChecklistWidget'
import { CashUpHistory } from './CashUpHistory'
import { FranchisePerformance } from './FranchisePerformance'
import { loadFranchiseCounts } from './franchiseCounts'

const FIGURES = [
  {
    label: 'Stores',
    sub: 'Active locations',
    count: 'branches',
    tab: 'branches',
    icon: Store,
    color: 'primary',
  },
  { label: 'Team', sub: 'Staff members', count: 'users', tab: 'users', icon: Users, color: 'info' },
  {
    label: 'Sales',
    sub: 'Total transactions',
    count: 'sales',
    tab: 'reports',
    icon: Receipt,
    color: 'success',
  },
  {
    label: 'Products',
    sub: 'Catalogue items',
    count: 'products',
    tab: 'products',
    icon: Package,
    color: 'warning',
  },
] as const

const QUICK_ACTIONS = [
  { label: 'Publish Menu', tab: 'menus', icon: BookOpen, variant: 'primary' },
  { label: 'Push Prices', tab: 'pricing', icon: Tag },
  { label: 'Review Requests', tab: 'requests', icon: Inbox },
  { label: 'Health Scores', tab: 'compliance', icon: HeartPulse },
] as const

/** The command centre of a company or a franchisee. */
export function FranchiseOverview() {
  useWallScreen()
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
        icon={<LayoutDashboard />}
        title={type === 'franchisee' ? 'Franchisee Command Center' : 'Franchise Command Center'}
        subtitle={`${tenantName ?? 'Organisation'} — performance & control`}
      />
      <StatRow>
        {FIGURES.map(({ count, tab, ...figure }) => (
          <CountCard key={tab} {...figure} count={counts?.[count]} failed={isError} to={linkTo(tab)} />
        ))}
      </StatRow>
      <QuickActions />
      {counts?.branches === 0 && <NoStores onAdd={opener('branches')} />}
      <FranchisePerformance />
      <CompanyDayEnds />
      {tenantId && <StoreInfrastructure tenantId={tenantId} />}
      {tenantId && <CashUpHistory tenantId={tenantId} limit={10} />}
    </Overview>
  )
}

function QuickActions() {
  const linkTo = useTabLink()
  const actions = QUICK_ACTIONS.flatMap(({ tab, ...tile }) => {
    const path = linkTo(tab)
    return path ? { ...tile, path } : []
  })
  if (actions.length === 0) return null
  return (
    <div data-tour="demo-quick-actions">
      <Group title="Quick Actions">
        <div className="grid grid-cols-2 gap-2 sm:grid-cols-4 sm:gap-3">
          {actions.map(({ path, ...tile }) => (
            <ActionTile key={path} {...tile} to={path} />
          ))}
        </div>
      </Group>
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
