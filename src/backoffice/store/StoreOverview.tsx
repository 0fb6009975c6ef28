import { useQuery } from '@tanstack/react-query'
import { ClipboardList, LayoutDashboard, Lock, Trash2, Truck } from 'lucide-react'
import { Link } from 'react-router'
import { backendClient } from '@/core/backendClient'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useCanOpen, useTabLink, useTabOpener } from '@/frame/navigation/useNavigation'
import { count } from '@/shared/officeText'
import { DeviceJournal } from '@/terminal/localJournal/DeviceJournal'
import { Button } from '@/ui/Button'
import { State } from '@/ui/figures/State'
import { ActionTile } from '@/ui/page/ActionTile'
import { Alert } from '@/ui/page/Alert'
import { Card } from '@/ui/page/Card'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Group, Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { StoreInfrastructure } from '../branches/StoreInfrastructure'
import { FigureStrip } from '../frame/FigureStrip'
import { Freshness, RefreshButton } from '../frame/Freshness'
import { Overview } from '../frame/Overview'
import { TakingsChart } from '../frame/TakingsChart'
import { useWallScreen } from '../frame/useWallScreen'
import { CashUpHistory } from '../headoffice/CashUpHistory'
import { OnboardingChecklistWidget } from '../onboarding/OnboardingChecklistWidget'
import { ActionItems } from './ActionItems'
import { type BranchFigures, hoursOf, peakHour, readBranchFigures } from './branchFigures'
import { DownloadSection } from './DownloadSection'
import { TodayFigures } from './TodayFigures'
import { TopSellers } from './TopSellers'

const REFRESH_MS = 60_000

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

/** A branch's command centre: today, and what has to be seen to. */
export function StoreOverview() {
  useWallScreen()
  const { tenantId, branchId, branchName } = usePortalContext().context
  const today = useQuery({
    queryKey: ['sales', 'branch-figures', branchId],
    queryFn: () => readBranchFigures(branchId!),
    enabled: Boolean(branchId),
    refetchInterval: REFRESH_MS,
  })

  return (
    <Overview>
      <OnboardingChecklistWidget />
      <PageHeader
        icon={<LayoutDashboard />}
        title="Store Command Center"
        subtitle={branchName && `${branchName} — today's snapshot`}
        state={
          <>
            {!today.isError && <State tone="success">Live</State>}
            <Freshness updatedAt={today.dataUpdatedAt} failed={today.isError} />
          </>
        }
        actions={<RefreshButton isFetching={today.isFetching} onRefresh={today.refetch} />}
      />
      {branchId && <NoProducts branchId={branchId} />}
      {today.isError && !today.data ? (
        <LoadError what="Today’s figures" error={today.error} onRetry={today.refetch} />
      ) : (
        <Today figures={today.data} />
      )}
      {branchId && <CashUpHistory branchId={branchId} />}
      {tenantId && branchId && <StoreInfrastructure tenantId={tenantId} branchId={branchId} />}
      <DownloadSection />
    </Overview>
  )
}

function NoProducts({ branchId }: { branchId: string }) {
  const openProducts = useTabOpener()('products')
  const { data: products } = useQuery({
    queryKey: ['branch-available-products', branchId],
    queryFn: () => countAvailableProducts(branchId),
    refetchInterval: REFRESH_MS,
    refetchOnWindowFocus: 'always',
  })
  if (products !== 0) return null
  return (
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
  )
}

function Today({ figures }: { figures: BranchFigures | undefined }) {
  return (
    <>
      <TodayFigures figures={figures} />
      <AtWork figures={figures} />
      <DeviceJournal />
      <DayEndReports />
      <div className="grid grid-cols-1 gap-4 lg:grid-cols-[minmax(0,1fr)_20rem]">
        <div className="flex min-w-0 flex-col gap-4 max-lg:order-last">
          <Section
            title="Hourly Sales Today"
            action={
              <p className="flex items-center gap-1.5 text-muted-foreground text-xs">
                <span aria-hidden className="size-2 rounded-[2px] bg-drawn" /> Today
                <span aria-hidden className="ml-2 size-2 rounded-[2px] bg-foreground/12" /> Yesterday
              </p>
            }
          >
            {figures ? <TakingsChart takings={hoursOf(figures)} /> : <Skeleton className="h-48 sm:h-56" />}
          </Section>
          <TopSellers figures={figures} />
        </div>
        <div className="flex min-w-0 flex-col gap-4">
          <ActionItems figures={figures} />
          <QuickActions />
        </div>
      </div>
    </>
  )
}

function AtWork({ figures }: { figures: BranchFigures | undefined }) {
  const linkTo = useTabLink()
  const canOpen = useCanOpen()
  const written = (number: number | undefined) => (number === undefined ? '…' : count(number))
  return (
    <FigureStrip
      figures={[
        { label: 'Open Registers', value: written(figures?.open_registers), to: linkTo('cashup') },
        { label: 'Staff on Shift', value: written(figures?.staff_on_shift), to: linkTo('attendance') },
        {
          label: 'Active Tabs',
          value: written(figures?.open_tabs),
          to: canOpen('/kitchen') ? '/kitchen' : undefined,
        },
        { label: 'Peak Hour', value: figures ? peakHour(figures) : '…' },
      ]}
    />
  )
}

function DayEndReports() {
  const path = useTabLink()('cashup')
  if (!path) return null
  return (
    <Card className="relative flex items-center gap-4 p-3 hover:border-mark">
      <div className="mr-auto min-w-0">
        <h2 className="font-semibold">Day-End Reports</h2>
        <p className="text-pretty text-muted-foreground text-xs">
          Completed cash-ups, Z-reads and branch day-end reports will appear here for quick reference.
        </p>
      </div>
      <Button asChild variant="outline" size="sm">
        {/* All of the card leads there. */}
        <Link to={path} aria-label="Open Day-End Reports" className="after:absolute after:inset-0">
          Open
        </Link>
      </Button>
    </Card>
  )
}

const QUICK_ACTIONS = [
  { label: 'Receive Stock', tab: 'grv', icon: Truck },
  { label: 'Start Count', tab: 'stocktakes', icon: ClipboardList },
  { label: 'Record Waste', tab: 'waste', icon: Trash2 },
  { label: 'Close Shift', tab: 'cashup', icon: Lock },
]

function QuickActions() {
  const linkTo = useTabLink()
  const actions = QUICK_ACTIONS.flatMap(({ tab, ...tile }) => {
    const path = linkTo(tab)
    return path ? { ...tile, path } : []
  })
  if (actions.length === 0) return null
  return (
    <Group title="Quick Actions">
      <div className="grid grid-cols-2 gap-2">
        {actions.map(({ path, ...tile }) => (
          <ActionTile key={path} {...tile} to={path} />
        ))}
      </div>
    </Group>
  )
}
