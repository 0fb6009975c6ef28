/*
 * Shows one of three sections for the branch chosen in the portal: readiness, collection times or
 * the app menu. The open section is kept in the address under `sub`, so a reload comes back to it.
 * One permission check sets the read-only state for the form and the menu editor; readiness has
 * nothing to edit and doesn't get it.
 */
import { useQueryClient } from '@tanstack/react-query'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { usePermission } from '@/frame/permissions/usePermissions'
import { EmptyState } from '@/ui/page/EmptyState'
import { PageHeader } from '@/ui/page/PageHeader'
import { Tabs, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { LEADS_AWAY, useAddress } from '@/ui/useAddress'
import { AppMenuEditor } from './AppMenuEditor'
import { AppReadiness } from './AppReadiness'
import { OnlineOrderingForm } from './OnlineOrderingForm'

/**
 * The keys are the values that `sub` may take, and their order is the order of the tabs.
 */
const SECTIONS = { readiness: 'Readiness', collection: 'Collection times', menu: 'App menu' }
type SectionKey = keyof typeof SECTIONS

/**
 * Asks for own keys only: with `in`, an inherited name such as "toString" would pass as a section.
 */
const isSection = (key: string | null): key is SectionKey => key !== null && Object.hasOwn(SECTIONS, key)

/** Where a branch gets ready for the orders of its members' app. */
export default function BranchAppSettings() {
  const { tenantId, branchId, branchName = 'Branch' } = usePortalContext().context
  // While this loads, readOnly is 'said', which locks the editors without showing the alert about
  // a missing permission.
  const right = usePermission('manage_branches', tenantId, branchId)
  // Until it is known, nobody is told that he lacks it.
  const readOnly = right.isLoading ? 'said' : !right.hasPermission
  // After a save the page invalidates 'branch_online_order_settings'; the form itself refreshes
  // another key, 'branch-online-ordering'.
  const client = useQueryClient()
  const [address, change] = useAddress()
  const asked = address.get('sub')
  // An absent or unknown `sub` opens readiness, and the address is left as it is.
  const open = isSection(asked) ? asked : 'readiness'
  // Has to stay below the hooks, which must run in the same order on every render.
  if (!tenantId || !branchId) {
    return <EmptyState title="App Settings" description="Select a branch to manage its app settings." />
  }
  return (
    <>
      <PageHeader
        title="App Settings"
        subtitle={`${branchName} — mobile app ordering, collection times and catalogue`}
      />
      <Tabs
        value={open}
        onValueChange={(sub) => change((now) => now.set('sub', sub), LEADS_AWAY)}
        className="shrink-0 print:hidden"
      >
        <TabsList>
          {Object.entries(SECTIONS).map(([key, label]) => (
            <TabsTrigger key={key} value={key}>
              {label}
            </TabsTrigger>
          ))}
        </TabsList>
      </Tabs>
      {open === 'readiness' && <AppReadiness tenantId={tenantId} branchId={branchId} />}
      {open === 'collection' && (
        <OnlineOrderingForm
          branchId={branchId}
          readOnly={readOnly}
          onSaved={() => client.invalidateQueries({ queryKey: ['branch_online_order_settings'] })}
        />
      )}
      {open === 'menu' && <AppMenuEditor branchId={branchId} readOnly={readOnly} />}
    </>
  )
}
