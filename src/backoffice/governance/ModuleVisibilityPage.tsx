import { useQuery } from '@tanstack/react-query'
import { Lock } from 'lucide-react'
import { useState } from 'react'
import { branchesOf } from '@/core/companyBranches'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import {
  canBeHidden,
  listNavigationModules,
  type ModuleScope,
  readModuleSettings,
  settingAt,
} from '@/frame/navigation/moduleVisibility'
import { getMenuForPortal } from '@/frame/navigation/navigation'
import { isAdministratorRole } from '@/frame/permissions/rightsWatch'
import { useMayDecide } from '@/frame/permissions/useMayDecide'
import { NoticeCard } from '@/frame/tabs/NoticeCard'
import { type PortalKind, tabPath } from '@/frame/tabs/officePage'
import { hasOfficePage } from '@/frame/tabs/officeTabs'
import { groupBy } from '@/shared/groupBy'
import { Field } from '@/ui/fields/Field'
import { Select } from '@/ui/fields/Select'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { ModuleLine } from './ModuleLine'

const MENU_OF: Record<ModuleScope, PortalKind> = { hq: 'customer', branch: 'branch' }

export default function ModuleVisibilityPage() {
  const { tenantId } = usePortalContext().context
  const { userRole } = useAuth()
  if (!tenantId) {
    return (
      <NoticeCard icon={Lock} title="Module Visibility" text="Pick a tenant to manage module visibility." />
    )
  }
  if (!isAdministratorRole(userRole)) {
    return (
      <NoticeCard
        icon={Lock}
        title="Restricted"
        text="Module visibility is managed by tenant administrators."
      />
    )
  }
  return (
    <>
      <PageHeader
        title="Module Visibility"
        subtitle="Control which sidebar modules appear in the HQ portal and in each branch portal. Anything not explicitly hidden here stays visible. Administrators always see every module."
      />
      <TabbedSections
        tabs={[
          { value: 'hq', label: 'HQ Portal', content: <Modules tenantId={tenantId} scope="hq" /> },
          { value: 'branch', label: 'Branch Portal', content: <BranchModules tenantId={tenantId} /> },
        ]}
      />
    </>
  )
}

function BranchModules({ tenantId }: { tenantId: string }) {
  const { data: branches = [], error, refetch } = useQuery(branchesOf(tenantId))
  const [branchId, setBranchId] = useState('')
  return (
    <div className="grid gap-4">
      <Field label="Apply to:" className="max-w-80">
        {(aria) => (
          <Select
            {...aria}
            options={[
              { value: '', label: 'All branches (default)' },
              ...branches.map(({ id, name }) => ({ value: id, label: `${name} (override)` })),
            ]}
            value={branchId}
            onValueChange={setBranchId}
          />
        )}
      </Field>
      {error && <LoadError what="The branches" error={error} onRetry={refetch} />}
      <Modules key={branchId} tenantId={tenantId} scope="branch" branchId={branchId || null} />
    </div>
  )
}

interface ModulesProps {
  tenantId: string
  scope: ModuleScope
  branchId?: string | null
}

function Modules({ tenantId, scope, branchId = null }: ModulesProps) {
  const { forCompany, atBranch, isAsking } = useMayDecide(tenantId)
  const settings = useQuery({
    queryKey: ['module_visibility_settings', tenantId],
    queryFn: () => readModuleSettings(tenantId),
  })
  if (settings.error && !settings.data) {
    return <LoadError what="The settings" error={settings.error} onRetry={settings.refetch} />
  }
  if (!settings.data || isAsking) {
    return (
      <div role="status" className="grid gap-2">
        <span className="sr-only">Loading…</span>
        {['first', 'second', 'third', 'fourth'].map((place) => (
          <Skeleton key={place} className="h-12" />
        ))}
      </div>
    )
  }
  const mayChange = branchId ? atBranch(branchId) : forCompany
  const portal = MENU_OF[scope]
  const modules = listNavigationModules(getMenuForPortal(portal)).filter(
    ({ moduleKey }) => canBeHidden(moduleKey) && hasOfficePage(portal, tabPath(moduleKey)),
  )
  return (
    <div className="grid max-w-4xl gap-4">
      {!mayChange && (
        <p className="text-muted-foreground">
          Administrators of the whole company decide this. What your own branch shows, you choose under
          “Branch Portal”.
        </p>
      )}
      {[...groupBy(modules, ({ groupLabel }) => groupLabel)].map(([label, ofGroup]) => (
        <Section key={label} title={label}>
          <ul className="divide-y divide-hairline border-t">
            {ofGroup.map((module) => (
              <ModuleLine
                key={module.moduleKey}
                module={module}
                place={{ tenantId, scope, branchId }}
                setting={settingAt(settings.data, module.moduleKey, scope, branchId)}
                mayChange={mayChange}
              />
            ))}
          </ul>
        </Section>
      ))}
    </div>
  )
}
