import { useQuery } from '@tanstack/react-query'
import {
  BarChart3,
  Building2,
  ClipboardCheck,
  Cloud,
  CreditCard,
  LayoutDashboard,
  Monitor,
  Plus,
  Store,
  Users,
} from 'lucide-react'
import { Link } from 'react-router'
import { Overview } from '@/backoffice/frame/Overview'
import { useTabLink } from '@/frame/navigation/useNavigation'
import { Button } from '@/ui/Button'
import { CountCard } from '@/ui/figures/CountCard'
import { StatRow } from '@/ui/figures/StatCard'
import { ActionTile } from '@/ui/page/ActionTile'
import { Alert } from '@/ui/page/Alert'
import { PageHeader } from '@/ui/page/PageHeader'
import { Group } from '@/ui/page/Section'
import EmailGapMonitor from '../audits/EmailGapMonitor'
import { GlobalAnalytics } from '../insights/GlobalAnalytics'
import { SystemHealthSection } from '../insights/SystemHealthSection'
import { WhenInSight } from '../insights/WhenInSight'
import { loadPlatformCounts } from './platformCounts'

const MINUTE_MS = 60_000

const FIGURES = [
  {
    label: 'Clients',
    sub: 'Active licenses',
    count: 'clients',
    tab: 'customers',
    icon: Building2,
    color: 'primary',
  },
  { label: 'Stores', sub: 'All locations', count: 'stores', tab: 'branches', icon: Store, color: 'success' },
  { label: 'Users', sub: 'Platform-wide', count: 'people', tab: 'users', icon: Users, color: 'info' },
  {
    label: 'Terminals',
    // Set up and not blocked; whether they have a line just now is another matter.
    sub: 'In service',
    count: 'terminals_in_service',
    tab: 'terminals',
    icon: Monitor,
    color: 'warning',
  },
] as const

const QUICK_ACTIONS = [
  { label: 'Add Client', tab: 'onboard-client', icon: Plus },
  { label: 'Add Store', tab: 'branches', icon: Store },
  { label: 'Manage Users', tab: 'users', icon: Users },
  { label: 'Billing', tab: 'billing', icon: CreditCard, variant: 'primary' },
  { label: 'Approvals', tab: 'approvals', icon: ClipboardCheck },
  { label: 'Analytics', tab: 'reports', icon: BarChart3 },
  { label: 'Cloud Usage', tab: 'cloud-usage', icon: Cloud },
] as const

/** What an operator sees first. */
export function CommandCenter() {
  const linkTo = useTabLink()
  const { data: counts, isError } = useQuery({
    queryKey: ['platform-counts'],
    queryFn: loadPlatformCounts,
    refetchInterval: MINUTE_MS,
  })
  return (
    <Overview>
      <PageHeader
        icon={<LayoutDashboard />}
        title="Command Center"
        subtitle="Platform-wide health, performance and operations"
      />
      <StatRow>
        {FIGURES.map(({ count, tab, ...figure }) => (
          <CountCard key={tab} {...figure} count={counts?.[count]} failed={isError} to={linkTo(tab)} />
        ))}
      </StatRow>
      <QuickActions />
      {counts?.terminals_in_service === 0 && <NoTerminals />}
      <GlobalAnalytics />
      <WhenInSight className="min-h-96">
        <EmailGapMonitor embedded />
      </WhenInSight>
      <SystemHealthSection />
    </Overview>
  )
}

function QuickActions() {
  const linkTo = useTabLink()
  return (
    <Group title="Quick Actions">
      <div className="grid grid-cols-2 gap-2 sm:grid-cols-3 sm:gap-3 lg:grid-cols-7">
        {QUICK_ACTIONS.map(({ tab, ...tile }) => {
          const path = linkTo(tab)
          return path && <ActionTile key={tab} {...tile} to={path} />
        })}
      </div>
    </Group>
  )
}

function NoTerminals() {
  const path = useTabLink()('terminals')
  return (
    <Alert
      variant="warning"
      title="No active terminals detected"
      actions={
        path && (
          <Button variant="link" size="sm" asChild>
            <Link to={path}>Add Terminal</Link>
          </Button>
        )
      }
    >
      Register a terminal to start processing sales across your stores.
    </Alert>
  )
}
