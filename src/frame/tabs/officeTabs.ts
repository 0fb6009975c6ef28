import { hasPage } from '@/core/routes/routes'
import type { FoundRecord, OfficeTab, PortalKind, Visitor } from './officePage'

/** Whatever file is called so has a row, or several. They stand in no list that two people would have to edit. */
const PAGE_FILES = import.meta.glob<OfficeTab | OfficeTab[]>('../../**/*.page.ts', {
  eager: true,
  import: 'default',
})

/** Every page of the back office. */
export const OFFICE_TABS: readonly OfficeTab[] = Object.values(PAGE_FILES).flat()

/** The keys at which a portal shows its command centre. */
const COMMAND_CENTRES: Record<PortalKind, readonly string[]> = {
  branch: ['overview'],
  customer: ['overview', 'analytics'],
  admin: ['analytics', 'overview'],
}

const byPortal = (portal: PortalKind) =>
  new Map(OFFICE_TABS.filter(({ portals }) => portals.includes(portal)).map((tab) => [tab.key, tab]))

const TABS_OF: Record<PortalKind, ReadonlyMap<string, OfficeTab>> = {
  branch: byPortal('branch'),
  customer: byPortal('customer'),
  admin: byPortal('admin'),
}

export const findTab = (portal: PortalKind, key: string): OfficeTab | undefined => TABS_OF[portal].get(key)

/** The page that opens a record of this kind. */
export const findPageOf = (portal: PortalKind, record: FoundRecord): OfficeTab | undefined =>
  [...TABS_OF[portal].values()].find(({ opens }) => opens === record)

export const isCommandCentre = (portal: PortalKind, key: string): boolean =>
  COMMAND_CENTRES[portal].includes(key)

/** Whether a link of the back office leads to a page. */
export function hasOfficePage(portal: PortalKind, path: string, isFranchisee = false): boolean {
  const [pathname, query] = path.split('?')
  if (pathname !== '/dashboard') return hasPage(pathname!)
  const key = new URLSearchParams(query).get('tab')
  if (!key || isCommandCentre(portal, key)) return true
  const tab = findTab(portal, key)
  return tab !== undefined && !(isFranchisee && tab.headOfficeOnly)
}

/** The keys of pages that could only tell somebody that they aren't for him. Where nobody answers, he may look for himself. */
export async function pagesWithoutUse(visitor: Visitor): Promise<string[]> {
  const keys = OFFICE_TABS.map(async ({ key, serves }) => {
    const isOfUse = !serves || (await Promise.resolve(serves(visitor)).catch(() => true))
    return isOfUse ? [] : [key]
  })
  return (await Promise.all(keys)).flat()
}
