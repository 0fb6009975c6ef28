import { useQuery } from '@tanstack/react-query'
import {
  HeartPulse,
  Inbox,
  type LucideIcon,
  Megaphone,
  Package,
  Receipt,
  Store,
  Tags,
  Users,
} from 'lucide-react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { ActionTile } from '@/ui/ActionTile'
import { Alert } from '@/ui/Alert'
import { Button } from '@/ui/Button'
import { CountCard } from '@/ui/CountCard'
import { PageHeader } from '@/ui/PageHeader'
import { useTabOpener } from '../navigation/useNavigation'
import { type FranchiseCounts, loadFranchiseCounts } from './franchiseCounts'

interface Figure {
  label: string
  sub: string
  icon: LucideIcon
  color: 'primary' | 'info' | 'success' | 'warning'
  count: keyof FranchiseCounts
  tab: string
}

const FIGURES: Figure[] = [
  {
    label: 'Stores',
    sub: 'Active locations',
    icon: Store,
    color: 'primary',
    count: 'branches',
    tab: 'branches',
  },
  { label: 'Team', sub: 'Staff members', icon: Users, color: 'info', count: 'users', tab: 'users' },
  {
    label: 'Sales',
    sub: 'Total transactions',
    icon: Receipt,
    color: 'success',
    count: 'sales',
    tab: 'reports',
  },
  {
    label: 'Products',
    sub: 'Catalogue items',
    icon: Package,
    color: 'warning',
    count: 'products',
    tab: 'products',
  },
]

const QUICK_ACTIONS = [
  { label: 'Publish Menu', icon: Megaphone, tab: 'menus', variant: 'primary' },
  { label: 'Push Prices', icon: Tags, tab: 'pricing' },
  { label: 'Review Requests', icon: Inbox, tab: 'requests' },
  { label: 'Health Scores', icon: HeartPulse, tab: 'compliance' },
] as const

/** The command centre of a company or a franchisee. */
export function FranchiseOverview() {
  const { type, tenantId, tenantName } = usePortalContext().context
  const opener = useTabOpener()
  const { data: counts, isError } = useQuery({
    queryKey: ['franchise-counts', tenantId],
    queryFn: () => loadFranchiseCounts(tenantId!),
    enabled: Boolean(tenantId),
    staleTime: Number.POSITIVE_INFINITY,
  })

  return (
    <>
      <PageHeader
        title={type === 'franchisee' ? 'Franchisee Command Center' : 'Franchise Command Center'}
        subtitle={`${tenantName ?? 'Organisation'} — performance & control`}
      />
      <div className="grid grid-cols-2 gap-3 xl:grid-cols-4">
        {FIGURES.map(({ count, tab, ...card }) => (
          <CountCard
            key={tab}
            {...card}
            count={counts?.[count]}
            failed={isError || !tenantId}
            onClick={opener(tab)}
          />
        ))}
      </div>
      <QuickActions opener={opener} />
      {counts?.branches === 0 && <NoStores onAdd={opener('branches')} />}
    </>
  )
}

function QuickActions({ opener }: { opener: ReturnType<typeof useTabOpener> }) {
  const actions = QUICK_ACTIONS.flatMap((action) => {
    const open = opener(action.tab)
    return open ? { ...action, open } : []
  })
  if (actions.length === 0) return null
  return (
    <section data-tour="demo-quick-actions" aria-labelledby="quick-actions" className="space-y-2">
      <h2 id="quick-actions" className="font-semibold text-base">
        Quick Actions
      </h2>
      <div className="grid grid-cols-4 gap-2 sm:grid-cols-[repeat(4,7rem)] sm:gap-3">
        {actions.map(({ open, tab, ...tile }) => (
          <ActionTile key={tab} {...tile} onClick={open} className="max-sm:min-h-0" />
        ))}
      </div>
    </section>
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
