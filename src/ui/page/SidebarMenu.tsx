import { ChevronRight, type LucideIcon } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import { Link } from 'react-router'
import { cn } from '@/ui/cn'
import { Badge, type BadgeVariant } from '@/ui/figures/Badge'
import { Tooltip } from '@/ui/layers/Tooltip'
import { useSidebar } from '@/ui/page/Sidebar'

type EntryProps = {
  icon: LucideIcon
  label: string
  badge?: string | number
  badgeVariant?: BadgeVariant
  /** This is where the user is, or, of a group, one of its links is. */
  current?: boolean
}

const entryClasses = cn(
  'focus-ring flex min-h-8 w-full select-none items-center gap-2.5 rounded-sm px-2 py-1 text-left text-muted-foreground',
  'hover:bg-foreground/5 hover:text-foreground max-lg:min-h-11',
)

function EntryContent({ icon: Icon, label, badge, badgeVariant = 'secondary' }: EntryProps) {
  const { collapsed } = useSidebar()
  return (
    <>
      <span data-entry-icon className="relative shrink-0">
        <Icon aria-hidden="true" className="size-4" strokeWidth={1.75} />
        {collapsed && badge !== undefined && (
          <span
            aria-hidden="true"
            className={cn(
              'absolute -top-1 -right-1 size-2 rounded-full',
              badgeVariant === 'destructive' ? 'bg-destructive' : 'bg-primary',
            )}
          />
        )}
      </span>
      <span className={cn('grow truncate', collapsed && 'sr-only')}>{label}</span>
      {badge !== undefined && (
        <Badge variant={badgeVariant} className={cn('tabular-nums', collapsed && 'sr-only')}>
          {badge}
        </Badge>
      )}
    </>
  )
}

/** With icons only, the name of an entry stands in a tooltip. */
function NamedWhenCollapsed({ label, children }: { label: string; children: ReactNode }) {
  const { collapsed } = useSidebar()
  return collapsed ? (
    <Tooltip content={label} side="right">
      {children}
    </Tooltip>
  ) : (
    children
  )
}

type SidebarSectionProps = ComponentProps<'section'> & { label?: string }

/** A list of links and groups, under a heading where it has one. */
export function SidebarSection({ label, children, ...props }: SidebarSectionProps) {
  const { collapsed } = useSidebar()
  return (
    <section aria-label={label} {...props}>
      {label && !collapsed && (
        <h2 className="px-2.5 pb-1 font-medium text-muted-foreground text-xs">{label}</h2>
      )}
      <ul>{children}</ul>
    </section>
  )
}

type SidebarLinkProps = EntryProps & {
  to: string
  /** A `SidebarAction` at the right end. */
  action?: ReactNode
}

export function SidebarLink({ to, action, ...entry }: SidebarLinkProps) {
  const { collapsed, setDrawerOpen } = useSidebar()
  return (
    <li className="group/entry relative">
      <NamedWhenCollapsed label={entry.label}>
        <Link
          to={to}
          aria-current={entry.current ? 'page' : undefined}
          onClick={() => setDrawerOpen(false)}
          className={cn(
            entryClasses,
            entry.current && 'bg-foreground/7 font-medium text-foreground hover:bg-foreground/7',
            action && !collapsed && 'pr-9',
          )}
        >
          <EntryContent {...entry} />
        </Link>
      </NamedWhenCollapsed>
      {!collapsed && action}
    </li>
  )
}

/** A small switch on a link, such as a star. It shows when it is on, under the pointer and on the keyboard's way. */
export function SidebarAction({ className, ...props }: ComponentProps<'button'>) {
  return (
    <button
      type="button"
      className={cn(
        'focus-ring absolute inset-y-0 right-0 flex w-9 items-center justify-center rounded-md text-muted-foreground',
        'opacity-0 hover:text-foreground focus-visible:opacity-100 aria-pressed:opacity-100 group-hover/entry:opacity-100',
        '[@media(hover:none)]:opacity-60 [&_svg]:size-3.5',
        className,
      )}
      {...props}
    />
  )
}

type SidebarGroupProps = EntryProps &
  Omit<ComponentProps<'li'>, keyof EntryProps> & {
    open: boolean
    onOpenChange: (open: boolean) => void
  }

export function SidebarGroup(props: SidebarGroupProps) {
  const { icon, label, badge, badgeVariant, current, open, onOpenChange, children, ...rest } = props
  const { collapsed, toggle } = useSidebar()

  function onClick() {
    // With icons only there is no room for the links: the sidebar opens, and the group in it.
    if (collapsed) toggle()
    onOpenChange(collapsed || !open)
  }

  return (
    <li {...rest}>
      <NamedWhenCollapsed label={label}>
        <button
          type="button"
          aria-expanded={open && !collapsed}
          onClick={onClick}
          className={cn(
            entryClasses,
            current && 'font-medium text-foreground',
            collapsed && current && 'bg-foreground/7',
          )}
        >
          <EntryContent icon={icon} label={label} badge={badge} badgeVariant={badgeVariant} />
          {!collapsed && (
            <ChevronRight
              aria-hidden="true"
              className={cn(
                'size-3.5 shrink-0 opacity-60 transition-transform duration-100',
                open && 'rotate-90',
              )}
            />
          )}
        </button>
      </NamedWhenCollapsed>
      {open && !collapsed && (
        // Words are enough here: an icon for each of 300 pages tells nothing.
        <ul className="mb-2 ml-6.5 **:data-entry-icon:hidden">{children}</ul>
      )}
    </li>
  )
}
