/*
 * Puts together the page for arranging a branch's tills: it asks for the rights, the departments
 * and the product counts, and gives them to two tabs, one for the hierarchy and one for the
 * buttons. Both tabs get the same data and the same mayChange, so what may be edited is decided
 * once, here. The page also listens for changes to the branch's catalogue and marks its queries as
 * out of date when one comes.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { followCatalogue } from '@/terminal/catalogue/catalogueNews'
import { State } from '@/ui/figures/State'
import { Alert } from '@/ui/page/Alert'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Skeleton } from '@/ui/page/Skeleton'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { ButtonLayout } from './ButtonLayout'
import { countsQuery, DEPARTMENT_QUERIES, departmentsQuery, TILE_QUERIES } from './posLayout'
import { ScreenHierarchy } from './ScreenHierarchy'
import { isArranging } from './useArranging'
import { useLayoutRights } from './useLayoutRights'

export default function PosLayoutDesigner({ branchId }: { branchId: string }) {
  const { tenantId } = usePortalContext().context
  // The page itself is a component of its own, so its hooks run only once there is a tenant id to
  // ask with.
  return tenantId ? <LayoutOf tenantId={tenantId} branchId={branchId} /> : null
}

function LayoutOf({ tenantId, branchId }: { tenantId: string; branchId: string }) {
  // While isAsking is true the rights are not known yet. The tabs wait for them, and the "View
  // only" mark is held back so that it does not flash up for someone who may edit.
  const { isLocked, mayChange, isAsking } = useLayoutRights(tenantId, branchId)
  const departments = useQuery(departmentsQuery(tenantId))
  const counts = useQuery(countsQuery(branchId))
  useOthersChanges(branchId)
  const error = departments.error ?? counts.error
  const place = { tenantId, branchId }
  // Data goes before errors: once both answers are here, a later reading that fails leaves the
  // tabs standing. An error is shown only while the tabs cannot be, and trying again repeats both
  // queries, whichever failed.
  return (
    <>
      <PageHeader
        title="POS Touchscreen Layout"
        state={!isAsking && !isLocked && !mayChange && <State>View only</State>}
      />
      {isLocked && (
        <Alert variant="warning" title="POS layout locked by Head Office">
          Your franchisor controls the POS button layout. Changes made here will be ignored — view only.
        </Alert>
      )}
      {departments.data && counts.data && !isAsking ? (
        <TabbedSections
          tabs={[
            {
              value: 'hierarchy',
              label: 'Screen Hierarchy',
              content: (
                <ScreenHierarchy
                  {...place}
                  departments={departments.data}
                  counts={counts.data}
                  mayChange={mayChange}
                />
              ),
            },
            {
              value: 'buttons',
              label: 'Button Layout',
              content: (
                <ButtonLayout
                  {...place}
                  departments={departments.data}
                  counts={counts.data}
                  mayChange={mayChange}
                />
              ),
            },
          ]}
        />
      ) : error ? (
        <LoadError
          what="The layout"
          error={error}
          onRetry={() => Promise.all([departments.refetch(), counts.refetch()])}
        />
      ) : (
        <Skeleton role="status" aria-label="Loading the layout" className="h-96 rounded-md" />
      )}
    </>
  )
}

/** Two people may arrange one store's tills. Each sees what the other does, as the tills do. */
function useOthersChanges(branchId: string): void {
  const client = useQueryClient()
  // What followCatalogue returns is handed to React as the clean-up, so following one branch ends
  // before another is followed and when the page closes.
  useEffect(
    () =>
      followCatalogue(branchId, async () => {
        // What is being moved here is read once it is saved.
        if (isArranging(client)) return
        // A key of one name matches every query whose key begins with it, so lists of other
        // departments are marked as well. Those on screen are read again at once, the rest when
        // they are next used.
        await Promise.all(
          [...TILE_QUERIES, ...DEPARTMENT_QUERIES].map((key) =>
            client.invalidateQueries({ queryKey: [key] }),
          ),
        )
      }),
    [client, branchId],
  )
}
