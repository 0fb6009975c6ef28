/*
 * Shows the current branch in the header and, for somebody with two or more places in the company,
 * a menu to move between them. The places come from the user's rights and the company's active
 * branches, read together and cached per user and company. Picking an entry looks its scope up
 * again by id and hands it to the scope switch.
 */
import { useQuery } from '@tanstack/react-query'
import { ChevronsUpDown } from 'lucide-react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import type { PortalScope } from '@/core/portal/portalScope'
import { useAuth } from '@/core/session/AuthProvider'
import { useScopeSwitch } from '@/frame/navigation/useNavigation'
import { readRights, worksAt } from '@/frame/permissions/rightsWatch'
import { Button } from '@/ui/Button'
import { Menu, MenuContent, MenuRadioGroup, MenuRadioItem, MenuTrigger } from '@/ui/layers/Menu'
import { portalFor } from '../dashboard/portalFor'
import { readBranches } from './portalChoices'

/** A branch's id is never this. */
const HEAD_OFFICE = 'head-office'

/** Where in the company somebody works: its head office first, for who runs it. */
async function readPlaces(userId: string, company: PortalScope): Promise<PortalScope[]> {
  // Both are needed before anything can be decided, so they run side by side; if either fails, the
  // whole list fails.
  const [rights, branches] = await Promise.all([readRights(userId), readBranches(company.tenantId)])
  if (!rights?.role) return []
  // Working at company level isn't enough for the head office entry: the role must also lead to
  // the customer portal there.
  const runsIt = worksAt(rights, company) && portalFor(company, rights.role) === 'customer'
  return [
    ...(runsIt ? [company] : []),
    ...branches
      .map(({ id, name }): PortalScope => ({ ...company, type: 'branch', branchId: id, branchName: name }))
      .filter((place) => worksAt(rights, place)),
  ]
}

/** In the header: the branch, and the way to the others for everybody who has more than one. */
export function BranchSwitcher() {
  const { context } = usePortalContext()
  const { tenantId, tenantName, branchId, branchName } = context
  const userId = useAuth().user?.id
  const switchTo = useScopeSwitch()
  const { data: places = [] } = useQuery({
    queryKey: ['own-places', userId, tenantId],
    // The assertion on the user id holds because the query stays disabled until user and company
    // are known.
    queryFn: () => readPlaces(userId!, { type: 'customer', tenantId, tenantName }),
    enabled: userId !== undefined && tenantId !== undefined,
  })
  const name = branchName ?? 'Head office'
  // This also covers the time before the places are read, when the list is empty: a branch shows
  // as plain text, the head office as nothing.
  if (places.length < 2) return branchName ? <p className="truncate px-2 font-medium">{branchName}</p> : null
  return (
    <Menu>
      <MenuTrigger asChild>
        <Button
          variant="ghost"
          size="sm"
          className="min-w-0 shrink px-2"
          aria-label={`${name}: switch store`}
        >
          <span className="truncate">{name}</span>
          <ChevronsUpDown className="text-muted-foreground" />
        </Button>
      </MenuTrigger>
      <MenuContent align="start">
        <MenuRadioGroup
          value={branchId ?? HEAD_OFFICE}
          onValueChange={(id) => {
            // The head office has no branch id, so the same substitute that labels its entry must
            // be used to find it.
            const place = places.find((place) => (place.branchId ?? HEAD_OFFICE) === id)
            if (place) switchTo(place)
          }}
        >
          {places.map((place) => (
            <MenuRadioItem key={place.branchId ?? HEAD_OFFICE} value={place.branchId ?? HEAD_OFFICE}>
              {place.branchName ?? 'Head office'}
            </MenuRadioItem>
          ))}
        </MenuRadioGroup>
      </MenuContent>
    </Menu>
  )
}
