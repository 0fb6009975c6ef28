import { useQuery } from '@tanstack/react-query'
import { Lock } from 'lucide-react'
import { branchesOf } from '@/core/companyBranches'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { useMayDecide } from '@/frame/permissions/useMayDecide'
import { isManagerRole } from '@/frame/permissions/useMayManage'
import { NoticeCard } from '@/frame/tabs/NoticeCard'
import { Switch } from '@/ui/fields/Switch'
import { Alert } from '@/ui/page/Alert'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { useSave } from '@/ui/record/useSave'
import { StoreSharing } from './StoreSharing'
import { defaultModeOf, readSharing, SHARING_SCOPES, type SharingMode, saveDefaultMode } from './sharing'

export default function SharingGovernancePage() {
  const { tenantId } = usePortalContext().context
  const { userRole } = useAuth()
  if (!tenantId) {
    return (
      <NoticeCard
        icon={Lock}
        title="No client context"
        text="Switch into a client portal to manage sharing rules."
      />
    )
  }
  // The backend tells staff nothing of the rules, and a page without them would say that all is shared.
  if (!isManagerRole(userRole)) {
    return <NoticeCard icon={Lock} title="Restricted" text="Managers see here what head office shares." />
  }
  return (
    <>
      <PageHeader
        title="Governance"
        subtitle={
          <span className="max-sm:hidden">
            Decide what is shared across the store tree and where each thing is managed.
          </span>
        }
      />
      <Alert title="How it works">
        For each entity, set the HQ default to Shared (everyone uses the central master) or Local (every store
        keeps its own). Individual stores can opt out below.
      </Alert>
      <Alert variant="warning" title="Stock quantities are always per-branch">
        These rules govern master data (catalogue, suppliers, patrons, promotions). Actual stock-on-hand
        quantities live in branch_stock and are already isolated per branch — toggling Products & Recipes here
        does not affect them. To hide a product from the POS menu of every store, use Setup & Help → POS Menu
        Visibility; to remove it from a store's available catalogue, deactivate the matching branch_products
        row.
      </Alert>
      <SharingRules tenantId={tenantId} />
    </>
  )
}

function SharingRules({ tenantId }: { tenantId: string }) {
  const { forCompany, atBranch, isAsking } = useMayDecide(tenantId)
  const branches = useQuery(branchesOf(tenantId))
  const sharing = useQuery({ queryKey: ['sharing_rules', tenantId], queryFn: () => readSharing(tenantId) })
  const failed = [branches, sharing].find(({ error, data }) => error && !data)
  if (failed) return <LoadError what="The sharing rules" error={failed.error} onRetry={failed.refetch} />
  if (!branches.data || !sharing.data || isAsking) {
    return (
      <div role="status" className="grid gap-4">
        <span className="sr-only">Loading…</span>
        {['first', 'second', 'third', 'fourth'].map((place) => (
          <Skeleton key={place} className="h-32" />
        ))}
      </div>
    )
  }
  const scopes = SHARING_SCOPES.map((scope) => {
    const defaultMode = defaultModeOf(sharing.data, scope.key)
    return (
      <Section
        key={scope.key}
        title={scope.title}
        note={scope.description}
        action={
          <DefaultMode
            tenantId={tenantId}
            entity={scope.key}
            title={scope.title}
            mode={defaultMode}
            mayChange={forCompany}
          />
        }
      >
        <p className="mb-1 text-muted-foreground text-xs">
          HQ default: {defaultMode === 'shared' ? 'Shared by HQ' : 'Local per store'}
          {scope.always && ` · ${scope.always}`}
        </p>
        {branches.data.length === 0 ? (
          <p className="border-t py-3 text-muted-foreground">No stores yet.</p>
        ) : (
          <ul
            aria-label={`Per-store overrides of ${scope.title}`}
            className="grid grid-cols-1 gap-x-12 border-t md:grid-cols-2 [&>li]:border-hairline [&>li]:border-b"
          >
            {branches.data.map((branch) => (
              <StoreSharing
                key={branch.id}
                tenantId={tenantId}
                branch={branch}
                entity={scope.key}
                defaultMode={defaultMode}
                sharing={sharing.data}
                mayChange={atBranch(branch.id)}
              />
            ))}
          </ul>
        )}
      </Section>
    )
  })
  return <div className="grid gap-4">{scopes}</div>
}

interface DefaultModeProps {
  tenantId: string
  entity: string
  title: string
  mode: SharingMode
  mayChange: boolean
}

function DefaultMode({ tenantId, entity, title, mode, mayChange }: DefaultModeProps) {
  const { mutate, isPending, variables } = useSave(
    (chosen: SharingMode) => saveDefaultMode(tenantId, entity, chosen),
    {
      success: (_, chosen) => ({
        title: 'Default updated',
        description: `${entity.replaceAll('_', ' ')} → ${chosen}`,
      }),
      failure: 'Save failed',
      refresh: ['sharing_rules'],
    },
  )
  const shown = isPending ? variables : mode
  return (
    <div className="flex shrink-0 items-center gap-2 text-muted-foreground">
      <span aria-hidden>Local</span>
      <Switch
        aria-label={`${title} shared by default`}
        checked={shown === 'shared'}
        disabled={!mayChange || isPending}
        onCheckedChange={(shared) => mutate(shared ? 'shared' : 'local')}
      />
      <span aria-hidden>Shared</span>
    </div>
  )
}
