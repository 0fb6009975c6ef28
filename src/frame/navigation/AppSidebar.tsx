import { Package, Search } from 'lucide-react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import type { PortalScope } from '@/core/portal/portalScope'
import { useAuth } from '@/core/session/AuthProvider'
import { usePermissions } from '@/frame/permissions/usePermissions'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { COMMAND_KEY } from '@/ui/layers/commandKey'
import { Sidebar, useSidebar } from '@/ui/page/Sidebar'
import { SidebarLink, SidebarSection } from '@/ui/page/SidebarMenu'
import { useEntryOfPage } from './currentPage'
import { openModulePalette } from './modulePaletteState'
import { iconInMenu, resolvePortalKind } from './navigation'
import { PinStar } from './PinStar'
import { SidebarEntry } from './SidebarEntry'
import { rightsIn, sidebarEntries } from './sidebarEntries'
import { useExpiringIdentifiers } from './useExpiringIdentifiers'
import { useNavigation } from './useNavigation'
import { usePinnedModules } from './usePinnedModules'

const MODES: Record<PortalScope['type'], string> = {
  global: 'Platform Admin',
  branch: 'Store Mode',
  franchisee: 'Franchisee',
  customer: 'Franchise HQ',
}

/** The way to every page of the back office that the user is in. */
export function AppSidebar() {
  const { context } = usePortalContext()
  const portal = resolvePortalKind(context.type, useAuth().userRole)
  const { collapsed } = useSidebar()
  const { entries, canOpen } = useNavigation()
  const rights = usePermissions(rightsIn(entries), context.tenantId, context.branchId)
  const expiring = useExpiringIdentifiers()
  const pinned = usePinnedModules()
  const currentIn = useEntryOfPage()
  const pins = pinned.pins.filter(({ path }) => canOpen(path))
  const shown = sidebarEntries(entries, rights.mayHold, expiring)
  const current = currentIn(shown.flatMap((entry) => entry.children ?? entry))
  const currentPin = current ? undefined : currentIn(pins)

  return (
    <Sidebar
      label="Main menu"
      header={<SidebarTop />}
      footer={
        !collapsed && <p className="px-2.5 py-1 text-muted-foreground text-xs">{MODES[context.type]}</p>
      }
    >
      {pins.length > 0 && (
        <SidebarSection label="Pinned">
          {pins.map((pin) => (
            <SidebarLink
              key={pin.path}
              icon={iconInMenu(portal, pin.path) ?? Package}
              label={pin.title}
              to={pin.path}
              current={pin === currentPin}
              action={<PinStar title={pin.title} pressed onToggle={() => pinned.togglePin(pin)} />}
            />
          ))}
        </SidebarSection>
      )}
      <SidebarSection data-tour="demo-sidebar">
        {shown.map((entry) => (
          <SidebarEntry key={entry.title} entry={entry} current={current} pinned={pinned} />
        ))}
      </SidebarSection>
    </Sidebar>
  )
}

function SidebarTop() {
  const { context } = usePortalContext()
  const { collapsed, setDrawerOpen } = useSidebar()

  function search() {
    setDrawerOpen(false)
    openModulePalette().open()
  }

  return (
    <>
      <div className="flex h-8 items-center gap-2.5 px-1.5">
        <img src="/icons/icon.svg" alt="Tillora" className="size-5 shrink-0 rounded-sm" />
        {!collapsed && (
          <div className="min-w-0 leading-tight">
            <p className="font-semibold tracking-[-0.01em]">Tillora</p>
            <p className="truncate text-muted-foreground text-xs">
              {context.branchName ?? context.tenantName ?? 'Platform'}
            </p>
          </div>
        )}
      </div>
      <Button
        variant="ghost"
        size="sm"
        aria-label={collapsed ? 'Search...' : undefined}
        className={cn(
          'mt-2 w-full gap-2.5 px-2 font-normal text-muted-foreground hover:text-foreground',
          !collapsed && 'justify-start',
        )}
        onClick={search}
      >
        <Search />
        {!collapsed && (
          <>
            Search...
            <kbd aria-hidden className="ml-auto hidden font-sans text-xs xl:inline">
              {COMMAND_KEY} K
            </kbd>
          </>
        )}
      </Button>
    </>
  )
}
