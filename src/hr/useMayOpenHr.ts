/*
 * Builds a check that finds the staff section named in a link's query and compares its rights with
 * the user's own. One right held at one fitting place is enough.
 */
import { useCallback } from 'react'
import { useOwnRights } from '@/backoffice/permissions/useOwnRights'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { holdsHrRight } from './hrRights'
import { HR_SECTIONS } from './hrSections'

/** Whether a menu's link, where it leads to a section about staff, leads the user to anything. */
export function useMayOpenHr(): (path: string) => boolean {
  const { tenantId = '', branchId } = usePortalContext().context
  const { data: rights } = useOwnRights()
  return useCallback(
    (path) => {
      const params = new URLSearchParams(path.split('?')[1])
      const section = params.get('tab') === 'hr' && HR_SECTIONS.find(({ hr }) => hr === params.get('hr'))
      // Other links stay open, and so does a section while the rights are not yet loaded.
      if (!section || !rights) return true
      const stores = branchId ? [branchId] : rights.assignments.map(({ branch_id }) => branch_id)
      // Without a chosen branch, a section that is not company-wide tries null and the branches of
      // the user's assignments.
      const places = section.companyWide ? [null] : [branchId ?? null, ...stores]
      return section.rights.some((right) =>
        places.some((place) => holdsHrRight(rights, right, tenantId, place)),
      )
    },
    [tenantId, branchId, rights],
  )
}
