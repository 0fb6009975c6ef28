import {
  BarChart3,
  ChefHat,
  ChevronsUpDown,
  Heart,
  House,
  LayoutDashboard,
  LifeBuoy,
  Menu as MenuIcon,
  Package,
  Search,
  Settings,
  ShoppingBag,
  ShoppingCart,
  Users,
  Wallet,
  Zap,
} from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { Link, useLocation } from 'react-router'
import { Avatar } from '@/ui/Avatar'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Menu, MenuContent, MenuItem, MenuRadioGroup, MenuRadioItem, MenuTrigger } from '@/ui/Menu'
import { Sidebar, SidebarFrame, useSidebar } from '@/ui/Sidebar'
import { SidebarGroup, SidebarLink, SidebarSection } from '@/ui/SidebarMenu'

const GROUPS = [
  {
    icon: ShoppingCart,
    label: 'Sell',
    pages: ['Quotes', 'Sales Orders', 'Invoices', 'Credit Notes', 'Debtors'],
  },
  {
    icon: ShoppingBag,
    label: 'Buy',
    pages: ['Purchase Orders', 'Deliveries', 'Supplier Returns', 'Creditors'],
  },
  {
    icon: Package,
    label: 'Stock',
    pages: [
      'Products',
      'Transfers',
      'Stocktakes',
      'Stock Issues',
      'Departments',
      'Price Levels',
      'Modifiers',
      'Labels',
    ],
  },
  { icon: ChefHat, label: 'Production', pages: [] },
  { icon: Heart, label: 'Patrons & Loyalty', pages: [] },
  { icon: Zap, label: 'Operations', pages: [] },
  { icon: Users, label: 'HR & Payroll', pages: [] },
]
const PATHS: Record<string, string> = {
  Products: '/products',
  Deliveries: '/deliveries/4127',
  Reports: '/reports',
}

function MainMenu() {
  const { pathname } = useLocation()
  const place = Object.keys(PATHS).find((page) => pathname.startsWith(PATHS[page]!)) ?? 'Overview'
  const home = GROUPS.find(({ pages }) => pages.includes(place))?.label
  const [open, setOpen] = useState(home)
  return (
    <Sidebar
      label="Main menu"
      header={
        <p className="flex h-8 items-center px-2 font-semibold tracking-[-0.01em] max-lg:h-11">Tillora</p>
      }
    >
      <SidebarSection>
        <SidebarLink icon={LayoutDashboard} label="Overview" to="/" current={place === 'Overview'} />
        {GROUPS.map(({ icon, label, pages }) => (
          <SidebarGroup
            key={label}
            icon={icon}
            label={label}
            current={label === home}
            open={label === open}
            onOpenChange={(next) => setOpen(next ? label : undefined)}
          >
            {pages.map((page) => (
              <SidebarLink
                key={page}
                icon={icon}
                label={page}
                to={PATHS[page] ?? '/'}
                current={page === place}
              />
            ))}
          </SidebarGroup>
        ))}
        <SidebarLink icon={Wallet} label="Finance" to="/" />
        <SidebarLink icon={BarChart3} label="Reports" to="/reports" current={place === 'Reports'} />
        <SidebarLink icon={Settings} label="Setup" to="/" />
        <SidebarLink icon={LifeBuoy} label="Help" to="/" />
      </SidebarSection>
    </Sidebar>
  )
}

function BranchSwitcher() {
  const [branch, setBranch] = useState('Sea Point')
  return (
    <Menu>
      <MenuTrigger asChild>
        <Button variant="ghost" size="sm" className="px-2">
          {branch}
          <ChevronsUpDown className="text-muted-foreground" />
        </Button>
      </MenuTrigger>
      <MenuContent align="start">
        <MenuRadioGroup value={branch} onValueChange={setBranch}>
          {['Head office', 'Claremont', 'Sea Point', 'Stellenbosch'].map((name) => (
            <MenuRadioItem key={name} value={name}>
              {name}
            </MenuRadioItem>
          ))}
        </MenuRadioGroup>
      </MenuContent>
    </Menu>
  )
}

function Header() {
  return (
    <header className="sticky top-0 z-30 flex h-12 shrink-0 items-center gap-1 border-b bg-card px-2 lg:px-6">
      <p className="text-control max-sm:hidden">Kloof Street Grocers</p>
      <span aria-hidden className="ml-1 text-mark max-sm:hidden">
        /
      </span>
      <BranchSwitcher />
      <button
        type="button"
        className="focus-ring ml-auto flex h-control-sm w-72 items-center gap-2 rounded-md border px-2.5 text-muted-foreground hover:border-mark max-sm:hidden"
      >
        <Search aria-hidden className="size-4" />
        Search
        <kbd className="ml-auto font-sans text-xs">Ctrl K</kbd>
      </button>
      <Menu>
        <MenuTrigger className="focus-ring ml-2 rounded-full max-sm:ml-auto" aria-label="Thandi Mokoena">
          <Avatar name="Thandi Mokoena" className="size-7 bg-foreground/7 text-foreground" />
        </MenuTrigger>
        <MenuContent align="end">
          <MenuItem>Sign out</MenuItem>
        </MenuContent>
      </Menu>
    </header>
  )
}

function Shortcuts() {
  const { toggle } = useSidebar()
  const item =
    'focus-ring flex flex-col items-center justify-center gap-0.5 rounded-md text-muted-foreground text-xs [&_svg]:size-5'
  return (
    <nav
      aria-label="Shortcuts"
      data-thumb-bar
      className="fixed inset-x-0 bottom-0 z-30 grid h-(--foot) grid-cols-3 border-t bg-card p-1 sm:hidden"
    >
      <button type="button" className={item} onClick={toggle}>
        <MenuIcon aria-hidden strokeWidth={1.75} />
        Menu
      </button>
      <Link to="/" className={cn(item, useLocation().pathname === '/' && 'text-foreground')}>
        <House aria-hidden strokeWidth={1.75} />
        Home
      </Link>
      <button type="button" className={item}>
        <Search aria-hidden strokeWidth={1.75} />
        Search
      </button>
    </nav>
  )
}

export function Frame({ children }: { children: ReactNode }) {
  return (
    <SidebarFrame>
      <MainMenu />
      <div className="flex min-w-0 grow flex-col bg-card pb-(--foot) text-card-foreground has-[[data-fills-page]]:h-dvh">
        <Header />
        {children}
      </div>
      <Shortcuts />
    </SidebarFrame>
  )
}

/** The page's own part: its width, and the space around it. */
export function Page({ className, ...props }: { className?: string; children: ReactNode }) {
  return (
    <main
      className={cn(
        'mx-auto flex w-full max-w-[90rem] grow flex-col gap-3 px-4 py-3 has-[[data-foot-bar]]:pb-0! lg:px-6',
        'has-[[data-fills-page]]:min-h-0 has-[[data-fills-page]]:pb-0',
        className,
      )}
      {...props}
    />
  )
}
