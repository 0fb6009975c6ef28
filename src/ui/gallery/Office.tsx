import {
  BarChart3,
  Building2,
  ClipboardList,
  LayoutDashboard,
  Package,
  Search,
  Settings,
  ShoppingCart,
  Star,
  Store,
  Truck,
  Users,
} from 'lucide-react'
import { useEffect, useState } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { OfficePages } from '@/ui/gallery/OfficePages'
import { CommandGroup, CommandItem, CommandPalette } from '@/ui/layers/CommandPalette'
import { Sidebar, SidebarFrame, SidebarTrigger, useSidebar } from '@/ui/page/Sidebar'
import { SidebarAction, SidebarGroup, SidebarLink, SidebarSection } from '@/ui/page/SidebarMenu'

const SECTIONS = [
  { icon: Package, title: 'Products', path: '/' },
  { icon: LayoutDashboard, title: 'Widgets', path: '/widgets' },
  { icon: ClipboardList, title: 'States', path: '/states' },
  { icon: Truck, title: 'Loading', path: '/loading' },
  { icon: Store, title: 'Failed', path: '/failed' },
]

function Brand() {
  const { collapsed } = useSidebar()
  return (
    <div className="flex items-center gap-2.5 p-1.5">
      <span className="flex size-7 shrink-0 items-center justify-center rounded-md bg-primary font-bold text-primary-foreground">
        T
      </span>
      {!collapsed && (
        <div className="min-w-0 leading-tight">
          <p className="font-semibold">Tillora</p>
          <p className="truncate text-muted-foreground text-xs">Long Street, Cape Town</p>
        </div>
      )}
    </div>
  )
}

function Menu({ onSearch }: { onSearch: () => void }) {
  const { pathname } = useLocation()
  const { collapsed } = useSidebar()
  const [stockOpen, setStockOpen] = useState(true)
  const [pinned, setPinned] = useState(['/'])
  const star = (path: string) => (
    <SidebarAction
      aria-label="Pin"
      aria-pressed={pinned.includes(path)}
      onClick={() =>
        setPinned((now) => (now.includes(path) ? now.filter((each) => each !== path) : [...now, path]))
      }
    >
      <Star className={pinned.includes(path) ? 'fill-current' : undefined} />
    </SidebarAction>
  )
  return (
    <Sidebar
      label="Main menu"
      header={
        <>
          <Brand />
          <Button
            variant="outline"
            size="sm"
            className={cn('mt-2 w-full text-muted-foreground', collapsed ? 'px-0' : 'justify-start')}
            onClick={onSearch}
          >
            <Search />
            {!collapsed && 'Search...'}
          </Button>
        </>
      }
      footer={!collapsed && <p className="px-2.5 text-muted-foreground text-xs">Store Mode</p>}
    >
      <SidebarSection>
        <SidebarLink icon={BarChart3} label="Command Center" to="/overview" />
        <SidebarLink icon={ShoppingCart} label="Sell" to="/sell" badge={4} />
        <SidebarGroup
          icon={Package}
          label="Stock"
          current={SECTIONS.some(({ path }) => path === pathname)}
          open={stockOpen}
          onOpenChange={setStockOpen}
        >
          {SECTIONS.map(({ icon, title, path }) => (
            <SidebarLink
              key={path}
              icon={icon}
              label={title}
              to={path}
              current={path === pathname}
              action={star(path)}
            />
          ))}
        </SidebarGroup>
        <SidebarLink icon={Users} label="Clients" to="/clients" badge={2} badgeVariant="destructive" />
        <SidebarLink icon={Building2} label="Branches" to="/branches" />
        <SidebarLink icon={Settings} label="Settings" to="/settings" />
      </SidebarSection>
    </Sidebar>
  )
}

/** Sidebar, heading, figures and a long list together, as a page of the back office has them. */
export function Office() {
  const navigate = useNavigate()
  const [searching, setSearching] = useState(false)
  useEffect(() => {
    function onKeyDown(event: KeyboardEvent) {
      if (event.key !== 'k' || !(event.ctrlKey || event.metaKey)) return
      event.preventDefault()
      setSearching((open) => !open)
    }
    window.addEventListener('keydown', onKeyDown)
    return () => window.removeEventListener('keydown', onKeyDown)
  }, [])
  return (
    <SidebarFrame>
      <CommandPalette
        open={searching}
        onOpenChange={setSearching}
        title="Command Menu"
        placeholder="Search modules... (e.g. Products, GRV, Cash Up)"
        empty="No modules found."
      >
        <CommandGroup heading="Stock">
          {SECTIONS.map(({ icon, title, path }) => (
            <CommandItem
              key={path}
              icon={icon}
              match={`${title} Stock`}
              hint="Stock"
              onSelect={() => {
                setSearching(false)
                navigate(path)
              }}
            >
              {title}
            </CommandItem>
          ))}
        </CommandGroup>
      </CommandPalette>
      <Menu onSearch={() => setSearching(true)} />
      <div className="flex min-w-0 grow flex-col">
        <div className="sticky top-0 z-30 flex h-14 items-center gap-2 border-b bg-card px-3">
          <SidebarTrigger />
          <p className="text-muted-foreground">Long Street</p>
        </div>
        <main className="space-y-4 p-4 lg:p-6">
          <OfficePages />
        </main>
      </div>
    </SidebarFrame>
  )
}
