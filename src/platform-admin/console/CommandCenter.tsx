import { useQuery } from '@tanstack/react-query'
import { Link } from 'react-router'
import { Overview } from '@/backoffice/frame/Overview'
import { useTabLink } from '@/backoffice/navigation/useNavigation'
import { Alert } from '@/ui/Alert'
import { Button } from '@/ui/Button'
import { CountFigure } from '@/ui/CountFigure'
import { FigureRow } from '@/ui/Figure'
import { PageHeader } from '@/ui/PageHeader'
import { Section } from '@/ui/Section'
import EmailGapMonitor from '../audits/EmailGapMonitor'
import { GlobalAnalytics } from '../insights/GlobalAnalytics'
import { SystemHealthSection } from '../insights/SystemHealthSection'
import { WhenInSight } from '../insights/WhenInSight'
import { loadPlatformCounts } from './platformCounts'

const MINUTE_MS = 60_000

const FIGURES = [
  { label: 'Clients', note: 'Active licenses', count: 'clients', tab: 'customers' },
  { label: 'Stores', note: 'All locations', count: 'stores', tab: 'branches' },
  { label: 'Users', note: 'Platform-wide', count: 'people', tab: 'users' },
  // Set up and not blocked; whether they have a line just now is another matter.
  { label: 'Terminals', note: 'In service', count: 'terminals_in_service', tab: 'terminals' },
] as const

const QUICK_ACTIONS = [
  { label: 'Add Client', tab: 'onboard-client' },
  { label: 'Add Store', tab: 'branches' },
  { label: 'Manage Users', tab: 'users' },
  { label: 'Billing', tab: 'billing' },
  { label: 'Approvals', tab: 'approvals' },
  { label: 'Analytics', tab: 'reports' },
  { label: 'Cloud Usage', tab: 'cloud-usage' },
]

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
      <PageHeader title="Command Center" subtitle="Platform-wide health, performance and operations" />
      <FigureRow>
        {FIGURES.map(({ count, tab, ...figure }) => (
          <CountFigure key={tab} {...figure} count={counts?.[count]} failed={isError} to={linkTo(tab)} />
        ))}
      </FigureRow>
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
    <Section title="Quick Actions">
      <div className="grid grid-cols-2 gap-2 sm:flex sm:flex-wrap">
        {QUICK_ACTIONS.map(({ label, tab }) => {
          const path = linkTo(tab)
          return (
            path && (
              <Button key={tab} variant="outline" asChild>
                <Link to={path}>{label}</Link>
              </Button>
            )
          )
        })}
      </div>
    </Section>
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
