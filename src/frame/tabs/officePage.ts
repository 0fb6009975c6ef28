import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import type { CompanyOptionKey } from '@/device/options/companyOptionsRegistry'
import type { PermissionKey } from '../permissions/permissionCatalogue'
import type { Rights } from '../permissions/rightsWatch'

/** A branch, a company's or franchisee's head office, or the platform's operator: each has a back office of its own. */
export type PortalKind = 'branch' | 'customer' | 'admin'

export const tabPath = (key: string): string => `/dashboard?tab=${key}`

/** What a page can be told about where it was opened. */
export interface TabPlace {
  tab: string
  tenantId?: string
  branchId?: string
  /** The rest of the address. */
  query: URLSearchParams
  openTab: (key: string) => void
}

/** What the header's search finds beside companies and branches. */
export type FoundRecord = 'product' | 'user'

/** A part of a page, as menus list it by itself. */
export interface PagePart {
  title: string
  icon: LucideIcon
  /** The rest of the address: `hr=employees`. */
  query: string
  /** As those of the page. */
  words?: string
  /** For whoever has one of them there, by his role as a manager or by a grant. */
  rights: readonly PermissionKey[]
  /** It covers all branches, and takes the right for the whole company. */
  companyWide?: true
}

/** Who looks at a menu, and where. */
export interface Visitor {
  rights: Rights
  tenantId?: string
  branchId?: string
}

interface PageRow {
  /** The page is at `/dashboard?tab=<key>`. */
  key: string
  title: string
  icon: LucideIcon
  /** One line under the page's heading: what it is for. */
  about?: string
  portals: readonly PortalKind[]
  /** What people call it beside its title, the likeliest first: the palette finds it by these words too. */
  words?: string
  parts?: readonly PagePart[]
  /** The search leads here with what it found, named in the address by `&id=`. */
  opens?: FoundRecord
  /** Without this feature menus leave the page out, and a notice stands in its place. */
  option?: CompanyOptionKey
  /** Without this feature menus leave the page out; its address opens it all the same. */
  menuOption?: CompanyOptionKey
  /** Who lacks it finds no entry in the menu, and a notice in place of the page. */
  right?: PermissionKey
  /** Whether the page has more for somebody than a notice that it isn't for him. Else menus leave it out. */
  serves?: (visitor: Visitor) => boolean | Promise<boolean>
  /** Without a branch there is nothing to show. */
  needsBranch?: true
  /** Franchisees have no such page. */
  headOfficeOnly?: true
  /** For a page that is reached from another one and has no entry of its own: menus mark that one while it is open. */
  under?: string
}

/** Loads the module whose default export is the page. */
type Load<Props> = () => Promise<{ default: (props: Props) => ReactNode }>

interface Elsewhere {
  /** An address elsewhere in the application that stands for the page. */
  redirectTo: string
  load?: undefined
  props?: undefined
}

export type OfficeTab = PageRow &
  (
    | { load: Load<object>; props?: undefined; redirectTo?: undefined }
    | { load: Load<never>; props: (place: TabPlace) => object; redirectTo?: undefined }
    | Elsewhere
  )

/**
 * A page of the back office, as the file beside it describes it. What it is told is checked against what it asks for.
 * Keys that share one `load` function keep their page open when the user goes from one to the other.
 */
export function officePage<Props extends object>(
  row: PageRow & { props: (place: TabPlace) => Props; load: Load<Props> },
): OfficeTab
export function officePage(row: PageRow & ({ props?: undefined; load: Load<object> } | Elsewhere)): OfficeTab
export function officePage(row: OfficeTab): OfficeTab {
  return row
}
