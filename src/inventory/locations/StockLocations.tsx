/*
 * Puts the stock locations of the chosen branch on one page, with tabs for the locations, what
 * they hold and the transfers between them. Tenant and branch are read here from the portal
 * context and handed down to the tabs.
 */
import { usePortalContext } from '@/core/portal/PortalProvider'
import { EmptyState } from '@/ui/page/EmptyState'
import { PageHeader } from '@/ui/page/PageHeader'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { LocationList } from './LocationList'
import { LocationStock } from './LocationStock'
import { LocationTransfers } from './LocationTransfers'

export default function StockLocationsPage() {
  const { tenantId, branchId } = usePortalContext().context
  // Past this check both ids are set, as the props of the tabs require.
  if (!tenantId || !branchId) return <EmptyState title="Select a branch to manage stock locations." />
  const place = { tenantId, branchId }
  return (
    <>
      <PageHeader title="Stock Locations" />
      <TabbedSections
        tabs={[
          { value: 'locations', label: 'Locations', content: <LocationList place={place} /> },
          { value: 'stock', label: 'Stock on Hand', content: <LocationStock branchId={branchId} /> },
          { value: 'transfers', label: 'Transfers', content: <LocationTransfers place={place} /> },
        ]}
      />
    </>
  )
}
